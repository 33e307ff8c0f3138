import { type Dirent, readdirSync } from "node:fs";
import { sep } from "node:path";
import type { IgnoreRules } from "./ignore-rules.ts";

export interface WalkedEntry {
  /** The path below the folder where the walk began. */
  readonly below: string;
  readonly path: string;
  readonly entry: Dirent;
}

export interface Walk {
  /** Levels of folders to read; 1 for the folder alone. */
  readonly depth: number;
  /** The rules of the folders above, or null to see everything, repositories' insides too. */
  readonly rules: IgnoreRules | null;
  /** Leaves an entry out, with everything below it. */
  readonly skips?: (below: string) => boolean;
}

/**
 * Goes through what is below a folder, level by level and by name. Links are entries like others
 * and aren't followed. A folder that can't be read counts as empty, except the first.
 */
export function* walkFolder(folder: string, walk: Walk): Generator<WalkedEntry> {
  const folders = [{ path: folder, below: "", depth: 1, rules: walk.rules }];
  for (const { path: parent, below: parentBelow, depth, rules: rulesAbove } of folders) {
    const entries = depth === 1 ? readdirSync(parent, withTypes) : readableEntries(parent);
    const rules = rulesAbove?.inside(parent, (name) => entries.some((it) => it.name === name));
    const prefix = parent.endsWith(sep) ? parent : parent + sep;
    for (const entry of entries) {
      const path = prefix + entry.name;
      const below = parentBelow + entry.name;
      const isFolder = entry.isDirectory();
      if (rules && (entry.name === ".git" || rules.ignores(path, isFolder))) continue;
      if (walk.skips?.(below)) continue;
      yield { below, path, entry };
      if (isFolder && depth < walk.depth) {
        folders.push({ path, below: below + sep, depth: depth + 1, rules: rules ?? null });
      }
    }
  }
}

const withTypes = { withFileTypes: true } as const;

function readableEntries(folder: string): Dirent[] {
  try {
    return readdirSync(folder, withTypes);
  } catch {
    return [];
  }
}
