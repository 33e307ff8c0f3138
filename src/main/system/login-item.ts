import { existsSync } from "node:fs";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { APP } from "@velmora/protocol/app";
import type { LoginItems } from "../../runtime/login-items.ts";
import { desktopEntry } from "./desktop-entry.ts";

type Environment = Readonly<Record<string, string | undefined>>;

/**
 * On Linux the app opens at login by an entry in the person's autostart folder. `command` is the
 * program with its arguments.
 */
export function autostartEntry(command: readonly string[], env: Environment): LoginItems {
  const folder = join(env.XDG_CONFIG_HOME || join(env.HOME || homedir(), ".config"), "autostart");
  const file = join(folder, `${APP.id}.desktop`);
  // An AppImage runs from a folder that is another one at each start.
  const started = env.APPIMAGE ? [env.APPIMAGE] : command;
  return {
    isOn: async () => existsSync(file),
    async set(on) {
      if (!on) return await rm(file, { force: true });
      await mkdir(folder, { recursive: true });
      await writeFile(file, desktopEntry(started));
    },
  };
}
