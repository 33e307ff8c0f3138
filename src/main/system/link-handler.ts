import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { APP } from "@velmora/protocol/app";
import type { RunProgram } from "../../runtime/run-program.ts";
import { desktopEntry, OPENED_LINK } from "./desktop-entry.ts";

export interface LinkHandlerNeeds {
  readonly platform: string;
  /** What starts the app, with its arguments. */
  readonly command: readonly string[];
  readonly env: NodeJS.ProcessEnv;
  readonly home: string;
  readonly run: RunProgram;
}

/**
 * Lets the system open the app's links with it. On macOS only an installed app can do that, since its
 * bundle says it.
 */
export async function handleLinks(needs: LinkHandlerNeeds): Promise<void> {
  if (needs.platform === "win32") await handleOnWindows(needs);
  else if (needs.platform === "linux") await handleOnLinux(needs);
}

async function handleOnLinux({ command, env, home, run }: LinkHandlerNeeds): Promise<void> {
  const folder = join(env.XDG_DATA_HOME || join(home, ".local/share"), "applications");
  const name = `${APP.id}.desktop`;
  const type = `x-scheme-handler/${APP.scheme}`;
  const entry = desktopEntry([...command, OPENED_LINK], "NoDisplay=true", `MimeType=${type};`);
  const file = join(folder, name);
  if ((await readFile(file, "utf8").catch(() => "")) === entry) return;
  await mkdir(folder, { recursive: true });
  await writeFile(file, entry);
  await run("xdg-mime", ["default", name, type], { env });
}

async function handleOnWindows({ command, run }: LinkHandlerNeeds): Promise<void> {
  const key = `HKCU\\Software\\Classes\\${APP.scheme}`;
  // No path on Windows holds a quotation mark.
  const line = [...command, "%1"].map((part) => `"${part}"`).join(" ");
  const set = (place: string, ...value: readonly string[]) =>
    run("reg", ["add", place, ...value, "/f"]);
  await set(key, "/ve", "/d", `URL:${APP.name}`);
  await set(key, "/v", "URL Protocol", "/d", "");
  await set(String.raw`${key}\shell\open\command`, "/ve", "/d", line);
}
