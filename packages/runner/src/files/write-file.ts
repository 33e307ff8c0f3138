import { randomUUID } from "node:crypto";
import { constants } from "node:fs";
import { access, chmod, chown, rename, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { ioError, isMissing } from "../errors.ts";

/** The file's present state, or null when there is none. */
export async function regularFile(path: string) {
  const stats = await stat(path).catch((error: unknown) => {
    if (isMissing(error)) return null;
    throw error;
  });
  if (stats?.isDirectory()) throw ioError("EISDIR", `'${path}' is a folder`);
  if (stats && !stats.isFile()) throw ioError("EINVAL", `'${path}' is not a regular file`);
  return stats;
}

/**
 * Puts a new file in the old one's place, with its mode and owner, so that nobody ever reads half
 * of it. `before` is the old file's state.
 */
export async function replaceFile(
  path: string,
  content: Buffer,
  before: Awaited<ReturnType<typeof regularFile>>,
): Promise<void> {
  // Only the folder decides whether a new file may take the place of one that is read-only.
  if (before) await access(path, constants.W_OK);
  const temporary = join(dirname(path), `.velmora-${randomUUID()}.tmp`);
  try {
    // Until it has the old file's mode and owner, a secret's new text is for nobody else.
    await writeFile(temporary, content, { flag: "wx", mode: before ? 0o600 : 0o666 });
    if (before) {
      // Only an administrator may give a file away; for others it becomes their own.
      await chown(temporary, before.uid, before.gid).catch(() => {});
      await chmod(temporary, before.mode & 0o7777);
    }
    await rename(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true });
    if (!before || !isFolderClosed(error)) throw error;
    await writeFile(path, content);
  }
}

/** The folder takes no new file, or the file is mounted by itself; it can still be written to. */
function isFolderClosed(error: unknown): boolean {
  const code = error instanceof Error && "code" in error ? error.code : null;
  return code === "EACCES" || code === "EPERM" || code === "EBUSY" || code === "EROFS";
}
