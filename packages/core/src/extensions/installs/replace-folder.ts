import { randomUUID } from "node:crypto";
import { cp, mkdir, rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";

/** Copies a folder to where another may be, which stays until the copy is whole. */
export async function replaceFolder(source: string, target: string): Promise<void> {
  const parent = dirname(target);
  await mkdir(parent, { recursive: true });
  // Definitions aren't looked for in folders with such a name.
  const copy = join(parent, `.${randomUUID()}`);
  try {
    await cp(source, copy, { recursive: true });
    await rm(target, { recursive: true, force: true });
    await rename(copy, target);
  } catch (error) {
    await rm(copy, { recursive: true, force: true });
    throw error;
  }
}
