/*
 * Looks for an installed Chromium-like browser by building the paths where one usually lies on the
 * given system and taking the first that passes the test. The order of the candidates is therefore
 * the order of preference. The platform, the environment and the test are all parameters, so a
 * search can run without touching the disk.
 */
import { accessSync, constants } from "node:fs";
import { posix, win32 } from "node:path";

/** The programs whose windows the app can use, the most likely first. */
const names = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "microsoft-edge",
  "microsoft-edge-stable",
  "brave-browser",
];

const macPrograms = ["Google Chrome", "Chromium", "Microsoft Edge", "Brave Browser"];

const windowsPrograms = [
  "Google\\Chrome\\Application\\chrome.exe",
  "Microsoft\\Edge\\Application\\msedge.exe",
  "BraveSoftware\\Brave-Browser\\Application\\brave.exe",
  "Chromium\\Application\\chrome.exe",
];

/** The path of an installed browser that can show the app's windows, or null. */
export function findBrowser(
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
  isProgram: (path: string) => boolean = canRun,
): string | null {
  return candidates(platform, env).find(isProgram) ?? null;
}

function candidates(platform: NodeJS.Platform, env: NodeJS.ProcessEnv): string[] {
  if (platform === "win32") {
    const folders = [env.ProgramFiles, env["ProgramFiles(x86)"], env.LOCALAPPDATA];
    // Folders count before programs here: Edge in the first folder wins over Chrome in the second.
    // Variables that aren't set are skipped.
    return folders.flatMap((folder) =>
      folder ? windowsPrograms.map((program) => win32.join(folder, program)) : [],
    );
  }
  if (platform === "darwin") {
    return ["/Applications", posix.join(env.HOME ?? "/", "Applications")].flatMap((folder) =>
      macPrograms.map((name) => posix.join(folder, `${name}.app/Contents/MacOS/${name}`)),
    );
  }
  // Relative and empty entries are left out, so the result doesn't depend on the working folder.
  const folders = (env.PATH ?? "").split(":").filter((folder) => folder.startsWith("/"));
  // Here the name counts before the folder: chromium in the last folder wins over google-chrome in
  // the first.
  return names.flatMap((name) => folders.map((folder) => posix.join(folder, name)));
}

function canRun(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
