/*
 * Turns a walk below a folder into a flat list of entries. The walk goes through the real folder,
 * while the paths handed out start with the folder as it was asked for.
 */
import { lstatSync } from "node:fs";
import { join } from "node:path";
import type { RunnerResult } from "@velmora/protocol/runner";
import { IgnoreRules } from "./ignore-rules.ts";
import type { Place } from "./roots.ts";
import { walkFolder } from "./walk-folder.ts";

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
    // Checked before adding: exactly 5,000 entries are a complete list, and only a 5,001st makes
    // it truncated.
    if (entries.length === MAX_ENTRIES) return { entries, truncated: true };
    // Whatever is neither a folder nor a link counts as a file, a socket too.
    const link = entry.isSymbolicLink() ? "symlink" : "file";
    entries.push({
      name: entry.name,
      path: join(place.asked, below),
      type: entry.isDirectory() ? "dir" : link,
      // The entry may have gone since its folder was read.
      size: lstatSync(path, { throwIfNoEntry: false })?.size ?? 0,
    });
  }
  return { entries, truncated: false };
}
