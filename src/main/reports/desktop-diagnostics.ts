import { arch, homedir, hostname, userInfo } from "node:os";
import type { DesktopDiagnostics } from "@velmora/protocol/desktop-bridge";
import { z } from "zod";
import type { MainLog } from "../user-data/main-log.ts";
import { computerName } from "../user-data/user-data.ts";

export const DiagnosticsRequest = z
  .object({ lines: z.int().min(1).max(500).default(100) })
  .default({ lines: 100 });

/** What the shell runs on. Empty when unknown. */
export interface ShellVersions {
  readonly runtime: string;
  /** Of the browser that shows the windows. */
  readonly engine: string;
}

/** What only the desktop app knows when something goes wrong, and what to hide of it. */
export function desktopDiagnostics(options: {
  readonly lines: number;
  readonly versions: ShellVersions;
  readonly isPackaged: boolean;
  readonly log: Pick<MainLog, "tail">;
  readonly appFolders: readonly string[];
}): DesktopDiagnostics {
  const { lines, versions, isPackaged, log, appFolders } = options;
  const names = [homedir, () => userInfo().username, () => computerName(hostname())].map(textOf);
  return {
    arch: arch(),
    shellVersion: versions.runtime,
    engineVersion: versions.engine,
    packaged: isPackaged,
    log: log.tail(lines),
    // Shorter ones would blank out parts of ordinary words.
    privateStrings: names.filter((name) => name.length >= 3),
    appFolders: appFolders.filter((folder) => folder.length > 3),
  };
}

/** Systems without an entry for the user fail to name them. */
function textOf(read: () => string): string {
  try {
    return read();
  } catch {
    return "";
  }
}
