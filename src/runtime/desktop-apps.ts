/*
 * Opens links and files in the person's other programs, and shows files in the file manager, by
 * running each system's own command. The platform is chosen once, and the returned functions share
 * the given runner. Where the exit code tells something, a failure becomes an error with the
 * command's own words.
 */
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import type { ProgramResult, RunProgram } from "./run-program.ts";
import type { SystemApps } from "./system-apps.ts";

/** The person's other programs, through the commands that each system has for this. */
export function desktopApps(platform: string, run: RunProgram): SystemApps {
  const start = async (file: string, args: readonly string[]) => {
    const { code, stderr } = await run(file, args);
    // When the command printed nothing, the message names the command and its code instead.
    if (code !== 0) throw new Error(stderr.trim() || `${file} ended with ${code}.`);
  };
  switch (platform) {
    case "darwin":
      return {
        openExternal: (url) => start("/usr/bin/open", [url]),
        openPath: (path) => start("/usr/bin/open", [path]),
        reveal: (path) => start("/usr/bin/open", ["-R", path]),
      };
    case "win32":
      return {
        openExternal: (url) => start("rundll32.exe", ["url.dll,FileProtocolHandler", url]),
        // It says that it failed even when it didn't.
        openPath: async (path) => void (await run("explorer.exe", [path])),
        reveal: async (path) => void (await run("explorer.exe", [`/select,${path}`])),
      };
    default:
      return {
        openExternal: (url) => start("xdg-open", [url]),
        openPath: (path) => start("xdg-open", [path]),
        reveal: async (path) => {
          const shown = await showInFileManager(path, run);
          // Without a file manager that answers the call, whether it failed or couldn't be run,
          // the folder around the file is opened, with nothing selected.
          if (shown?.code !== 0) await start("xdg-open", [dirname(path)]);
        },
      };
  }
}

/** File managers on Linux share this call; it selects the file. */
function showInFileManager(path: string, run: RunProgram): Promise<ProgramResult | null> {
  // dbus-send splits an array at its commas, and file URLs keep them: "a,b.txt" has to become
  // "a%2Cb.txt" to stay one address.
  const address = pathToFileURL(path).href.replaceAll(",", "%2C");
  return run("dbus-send", [
    "--session",
    "--print-reply",
    "--dest=org.freedesktop.FileManager1",
    "/org/freedesktop/FileManager1",
    "org.freedesktop.FileManager1.ShowItems",
    `array:string:${address}`,
    "string:",
  ]).catch(() => null);
}
