import { readdirSync, statSync } from "node:fs";
import { join } from "node:path";

/**
 * A change is reported once a whole round has passed without another one: a file that is still being
 * written isn't read half way, and a burst of writes counts once.
 */
const ROUND_MS = 150;

export interface WatchOptions {
  /** How far below the paths files count. */
  readonly levels?: number;
  readonly everyMs?: number;
}

/**
 * Calls back with each file that was added, changed or removed at or below the paths since the call.
 * Answers how to stop. Meant for a few files and small folders.
 *
 * It looks at the files again and again, because the system's own change events fail where
 * configuration lives: behind symbolic links, on network drives, and in folders yet to be made.
 */
export function watchFiles(
  paths: readonly string[],
  onChange: (path: string) => void,
  { levels = Number.POSITIVE_INFINITY, everyMs = ROUND_MS }: WatchOptions = {},
): () => void {
  let known = stampsOf(paths, levels);
  const changed = new Set<string>();

  const look = () => {
    const found = stampsOf(paths, levels);
    const all = new Set([...known.keys(), ...found.keys()]);
    const newest = [...all].filter((path) => known.get(path) !== found.get(path));
    known = found;
    if (newest.length > 0) {
      for (const path of newest) changed.add(path);
      return;
    }
    const settled = [...changed];
    changed.clear();
    for (const path of settled) onChange(path);
  };
  const rounds = setInterval(look, everyMs);
  rounds.unref();
  return () => clearInterval(rounds);
}

/** What tells a file's content from another, by path. */
function stampsOf(paths: readonly string[], levels: number): Map<string, string> {
  const stamps = new Map<string, string>();
  /** A link may lead back to a folder above it. Tells how far below each folder was looked. */
  const visited = new Map<number, number>();
  const visit = (path: string, below: number) => {
    try {
      const file = statSync(path);
      if (!file.isDirectory()) {
        stamps.set(path, `${file.ino} ${file.size} ${file.mtimeMs}`);
      } else if (below > (visited.get(file.ino) ?? 0)) {
        visited.set(file.ino, below);
        for (const name of readdirSync(path)) visit(join(path, name), below - 1);
      }
    } catch {
      // Missing or out of reach, which counts as removed.
    }
  };
  for (const path of paths) visit(path, levels);
  return stamps;
}
