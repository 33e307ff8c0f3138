/*
 * Works out the app's folders from the environment, the platform and the home folder. It neither
 * creates them nor checks that they are there. Logs lie inside the folder for the app's data.
 */
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { APP } from "@velmora/protocol/app";
import type { AppPaths } from "./app-paths.ts";

/** Where this copy, which runs from its sources, has its files. */
export function systemAppPaths(env: NodeJS.ProcessEnv): AppPaths {
  const home = homedir();
  return {
    userData: join(settingsFolder(env, home), APP.name),
    systemLogs: join(settingsFolder(env, home), APP.name, "logs"),
    home,
    downloads: join(home, "Downloads"),
    desktop: join(home, "Desktop"),
    resources: resolve(import.meta.dirname, "../.."),
    executable: process.execPath,
    isPackaged: false,
  };
}

function settingsFolder(env: NodeJS.ProcessEnv, home: string): string {
  switch (process.platform) {
    case "darwin":
      return join(home, "Library/Application Support");
    case "win32":
      return env.APPDATA || join(home, "AppData/Roaming");
    default:
      // An empty variable counts as unset: the home /home/ada then gives /home/ada/.config.
      return env.XDG_CONFIG_HOME || join(home, ".config");
  }
}
