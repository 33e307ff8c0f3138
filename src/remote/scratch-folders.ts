import { mkdir, realpath } from "node:fs/promises";
import { dirname, isAbsolute, join, relative, sep } from "node:path";

/** Makes a folder for a session without one. Only its person may look into it. */
export async function createScratch(
  scratchDir: string,
  user: string,
  name: string,
): Promise<string> {
  const own = join(scratchDir, user);
  await mkdir(own, { recursive: true, mode: 0o700 });
  const folder = join(own, name);
  await mkdir(folder, { mode: 0o700 });
  return realpath(folder);
}

/**
 * What a runner needs in a scratch folder, so that git never looks above it; null for every other
 * folder, also for those above and below. The folder comes without symbolic links.
 */
export async function scratchEnvOf(
  scratchDir: string,
  folder: string,
): Promise<Record<string, string> | null> {
  const root = await realpath(scratchDir).catch(() => null);
  if (root === null) return null;
  const way = relative(root, folder);
  const steps = way.split(sep);
  const isScratch = !isAbsolute(way) && steps.length === 2 && !steps.includes("..");
  return isScratch ? { GIT_CEILING_DIRECTORIES: dirname(folder) } : null;
}
