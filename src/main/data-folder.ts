import type { Connection } from "@velmora/protocol/connection";
import { localDataDir } from "../backend/data-dir.ts";

/** Where this computer keeps what people have in the app: the backend's files, or just the app's own. */
export function dataFolder(
  connection: Connection | null,
  env: Readonly<Record<string, string | undefined>>,
  userData: string,
): string {
  return connection?.mode === "local" ? localDataDir(env) : userData;
}
