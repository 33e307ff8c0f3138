import { readdir, readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join, relative } from "node:path";

/** An installed app, as its desktop entry describes it. */
export interface DesktopEntry {
  readonly id: string;
  readonly name: string;
  /** What starts it, with its arguments. */
  readonly command: readonly string[];
  /** By this class its windows say whose they are. */
  readonly windowClass: string;
}

/** The person's own entries count before the system's. */
export async function desktopEntries(env: NodeJS.ProcessEnv): Promise<DesktopEntry[]> {
  const own = env.XDG_DATA_HOME || join(homedir(), ".local/share");
  const shared = (env.XDG_DATA_DIRS || "/usr/local/share:/usr/share").split(":");
  const flatpak = ["/var/lib/flatpak/exports/share", join(own, "flatpak/exports/share")];
  const snap = ["/var/lib/snapd/desktop"];
  const entries = new Map<string, DesktopEntry | null>();
  for (const folder of new Set([own, ...shared, ...flatpak, ...snap])) {
    const applications = join(folder, "applications");
    const files = await readdir(applications, { recursive: true }).catch(() => []);
    for (const file of files) {
      const id = relative(".", file)
        .replaceAll("/", "-")
        .replace(/\.desktop$/, "");
      if (!file.endsWith(".desktop") || entries.has(id)) continue;
      const text = await readFile(join(applications, file), "utf8").catch(() => "");
      entries.set(id, parseEntry(id, text));
    }
  }
  return [...entries.values()].filter((entry) => entry !== null);
}

/** Null for what isn't an app that people see. */
export function parseEntry(id: string, text: string): DesktopEntry | null {
  const [, section = ""] = /^\[Desktop Entry\]$([\s\S]*?)(?=^\[|$(?![\s\S]))/m.exec(text) ?? [];
  const value = (key: string) => new RegExp(`^${key}\\s*=\\s*(.*)$`, "m").exec(section)?.[1] ?? "";
  const isShown = value("NoDisplay") !== "true" && value("Hidden") !== "true";
  if (value("Type") !== "Application" || !isShown) return null;
  const command = commandOf(value("Exec"));
  if (command.length === 0) return null;
  const started =
    value("Terminal") === "true" ? ["x-terminal-emulator", "-e", ...command] : command;
  return {
    id,
    name: value("Name") || id,
    command: started,
    windowClass: value("StartupWMClass"),
  };
}

/** Words may stand in quotation marks, and "%f" and the like would be files to open. */
function commandOf(exec: string): string[] {
  // Backslashes are escaped once more in an entry's values.
  const words = exec.replaceAll("\\\\", "\\").match(/"(?:\\.|[^"\\])*"|\S+/g) ?? [];
  return words
    .filter((word) => !/^%[a-zA-Z]$/.test(word))
    .map((word) => (word.startsWith('"') ? word.slice(1, -1).replace(/\\(.)/g, "$1") : word))
    .map((word) => word.replaceAll("%%", "%"));
}
