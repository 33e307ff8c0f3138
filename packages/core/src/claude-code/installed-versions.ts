import { lstat, readdir } from "node:fs/promises";
import { join } from "node:path";

/** The folders of installed versions, the newest first. */
export async function versionFolders(dir: string): Promise<string[]> {
  const names = await readdir(dir).catch(() => []);
  return names.filter((name) => /^\d+\.\d+\.\d+/.test(name)).sort((a, b) => versionOrder(b, a));
}

/** Negative when the first version is the older one. */
function versionOrder(a: string, b: string): number {
  const [left, right] = [numbersOf(a), numbersOf(b)];
  for (let place = 0; place < Math.max(left.length, right.length); place++) {
    const difference = (left[place] ?? 0) - (right[place] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

/** False for a link too: it could lead out of the folder. */
export async function isRegularFile(...path: string[]): Promise<boolean> {
  const stats = await lstat(join(...path)).catch(() => undefined);
  return stats?.isFile() ?? false;
}

const numbersOf = (version: string) =>
  version.split(".").map((part) => Number.parseInt(part, 10) || 0);
