import { lstatSync } from "node:fs";
import { join } from "node:path";
import type { RunnerResult } from "@velmora/protocol/runner";
import type { Place } from "../roots.ts";
import { IgnoreRules } from "../search/ignore-rules.ts";
import { walkFolder } from "../search/walk-folder.ts";

const MAX_ENTRIES = 5_000;

export interface ListRequest {
  readonly place: Place;
  readonly root: string;
  readonly depth: number;
  readonly respectGitignore: boolean;
}

type Listing = RunnerResult<"fs.list">;

export function listFolder({ place, root, depth, respectGitignore }: ListRequest): Listing {
  const rules = respectGitignore ? IgnoreRules.above(place.real, root) : null;
  const entries: Listing["entries"] = [];
  for (const { path, below, entry } of walkFolder(place.real, { depth, rules })) {
    if (entries.length === MAX_ENTRIES) return { entries, truncated: true };
    const link = entry.isSymbolicLink() ? "symlink" : "file";
    entries.push({
      name: entry.name,
      path: join(place.asked, below),
      type: entry.isDirectory() ? "dir" : link,
      size: sizeOf(path),
    });
  }
  return { entries, truncated: false };
}

/** 0 for what has gone since its folder was read, or lies in one that shows only its names. */
function sizeOf(path: string): number {
  try {
    return lstatSync(path).size;
  } catch {
    return 0;
  }
}
