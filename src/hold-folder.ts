import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";

/**
 * Keeps other backends out of a data folder, since two would undo each other's work. False when one
 * is at work there. An open database serves as the lock: the system frees it however the process ends.
 */
export function holdFolder(folder: string): boolean {
  mkdirSync(folder, { recursive: true });
  const lock = new DatabaseSync(join(folder, "lock"));
  try {
    lock.exec("BEGIN EXCLUSIVE");
  } catch (error) {
    if (error instanceof Error && "errcode" in error && error.errcode === SQLITE_BUSY) return false;
    throw error;
  }
  // One that nothing refers to would be closed, and the folder with it be free.
  process.on("exit", () => lock.close());
  return true;
}

const SQLITE_BUSY = 5;
