import { chmod, mkdir, stat } from "node:fs/promises";

/**
 * Keeps a folder from every other account of the computer, with all that lies in it. What lies there
 * keeps its own mode.
 */
export async function keepPrivate(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const { mode } = await stat(folder);
  if ((mode & 0o777) !== 0o700) await chmod(folder, 0o700);
}
