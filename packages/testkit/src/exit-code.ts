import type { ChildProcess } from "node:child_process";
import { once } from "node:events";

/** Waits until the process has ended; null when a signal ended it. */
export async function exitCode(process: ChildProcess): Promise<number | null> {
  if (process.exitCode === null && process.signalCode === null) await once(process, "exit");
  return process.exitCode;
}
