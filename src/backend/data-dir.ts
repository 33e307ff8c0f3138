/** Where the backend of this computer keeps its files. */
import { homedir } from "node:os";
import { join } from "node:path";
import { APP } from "@velmora/protocol/app";

type Environment = Readonly<Record<string, string | undefined>>;

export function localConfigDir(env: Environment): string {
  return env.VELMORA_CONFIG_DIR || join(homedir(), APP.dirName);
}

export function localDataDir(env: Environment): string {
  return env.VELMORA_DATA_DIR || join(localConfigDir(env), "data");
}
