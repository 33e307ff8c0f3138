import { realpath } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { pathOps } from "@velmora/core/fs/path-ops";

const LONGEST_PATH = 4096;

/**
 * The real place of a path, when that lies in a folder that the person opened on this computer. Null
 * otherwise, as for a link that leads out of such a folder.
 */
export async function revealablePath(
  path: string,
  trusted: readonly string[],
  scratchFolder: string,
): Promise<string | null> {
  if (path.length > LONGEST_PATH || !isAbsolute(path)) return null;
  const real = await realpath(path).catch(() => null);
  const scratch = await realpath(scratchFolder).catch(() => null);
  const folders = scratch ? [...trusted, scratch] : trusted;
  return real !== null && folders.some((folder) => pathOps().within(real, folder)) ? real : null;
}
