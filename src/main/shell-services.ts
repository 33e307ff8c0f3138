/*
 * Creates the long-lived services that the shell holds, choosing their variants by platform. One
 * encryption serves both the user data and the shell, and one power blocker serves both ways of
 * keeping the computer awake. The services are only built and returned here; quitApp later stops
 * awake and closes speech.
 */
import { join } from "node:path";
import { systemClock } from "@velmora/core/clock";
import { localConfigDir } from "../backend/data-dir.ts";
import type { AppPaths } from "../runtime/app-paths.ts";
import { keyEncryption } from "../runtime/key-encryption.ts";
import type { LoginItems } from "../runtime/login-items.ts";
import { runProgram } from "../runtime/run-program.ts";
import { secretKey } from "../runtime/secret-key.ts";
import type { StringEncryption } from "../runtime/string-encryption.ts";
import { systemLoginItems } from "../runtime/system-login-items.ts";
import { startHolder, systemPowerBlocker } from "../runtime/system-power-blocker.ts";
import { MacSpeech } from "../speech/mac-speech.ts";
import { speechHelper } from "../speech/speech-helper.ts";
import { KeepAwake } from "./awake/keep-awake.ts";
import { WindowsSystemAwake } from "./awake/windows-system-awake.ts";
import { autostartEntry } from "./system/login-item.ts";
import { UserData } from "./user-data/user-data.ts";

/** What the shell has from its first moment to its last, whatever the person chose. */
export interface ShellServices {
  /** With the key that the start without a window uses too. */
  readonly encryption: StringEncryption;
  readonly userData: UserData;
  readonly loginItem: LoginItems;
  readonly awake: KeepAwake;
  readonly speech: MacSpeech;
}

/** `command` is what starts the app, with its arguments. */
export function shellServices(
  paths: AppPaths,
  command: readonly string[],
  env: NodeJS.ProcessEnv,
): ShellServices {
  const { platform } = process;
  const keyFile = join(localConfigDir(env), "secret-key");
  // The key is handed over as a function, so keyEncryption decides when secretKey runs.
  const encryption = keyEncryption(() => secretKey(keyFile, runProgram));
  const blocker = systemPowerBlocker(platform);
  // Built on every platform but passed to KeepAwake only on Windows, so constructing it must have
  // no effect elsewhere.
  const windowsAwake = new WindowsSystemAwake(blocker, startHolder, systemClock);
  // Linux gets an autostart entry, which needs the environment as well as the command; the other
  // platforms go through systemLoginItems.
  return {
    encryption,
    userData: new UserData(paths.userData, encryption, runProgram),
    loginItem:
      platform === "linux" ? autostartEntry(command, env) : systemLoginItems(platform, command),
    awake: new KeepAwake(blocker, platform === "win32" ? windowsAwake : undefined),
    speech: new MacSpeech({
      helper: speechHelper(paths, env, platform),
      platform,
      run: runProgram,
      clock: systemClock,
    }),
  };
}
