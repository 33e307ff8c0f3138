import { statSync } from "node:fs";
import { basename, dirname, join, relative, resolve, sep } from "node:path";
import picomatch from "picomatch";
import type { Place } from "../roots.ts";
import { IgnoreRules } from "./ignore-rules.ts";
import { walkFolder } from "./walk-folder.ts";

/** A pattern that begins with plain folder names, which needn't be searched for. */
export interface FilePattern {
  readonly folder: string;
  readonly glob: string;
}

/** Where a pattern's search begins, from the folder that it is relative to. */
export function splitPattern(pattern: string, cwd: string): FilePattern {
  const slashed = sep === "\\" ? pattern.replaceAll("\\", "/") : pattern;
  const { base, glob, negated } = picomatch.scan(slashed);
  if (negated) return { folder: cwd, glob: slashed };
  const path = resolve(cwd, base.replace(/\\(.)/g, "$1"));
  return glob ? { folder: path, glob } : { folder: dirname(path), glob: basename(path) };
}

export interface FindRequest {
  readonly glob: string;
  /** The folder where the search begins. */
  readonly place: Place;
  /** The folder that was named to search in: it is searched even when it is itself ignored. */
  readonly cwd: string;
  readonly root: string;
  readonly limit: number;
}

/** The matching files that git wouldn't ignore, the newest first over all of them. */
export function findFiles({ glob, place, cwd, root, limit }: FindRequest) {
  const rules = rulesAbove(place.real, cwd, root);
  const isFolder = statSync(place.real, { throwIfNoEntry: false })?.isDirectory();
  if (!rules || !isFolder) return { files: [], truncated: false };
  const matches = picomatch(glob, { dot: true });
  const found: { path: string; changed: number }[] = [];
  for (const { below, path, entry } of walkFolder(place.real, { depth: depthOf(glob), rules })) {
    if (entry.isDirectory() || !matches(sep === "\\" ? below.replaceAll(sep, "/") : below))
      continue;
    const changed = fileChanged(path);
    if (changed !== null) found.push({ path: below, changed });
  }
  found.sort((a, b) => b.changed - a.changed || (a.path < b.path ? -1 : 1));
  return {
    files: found.slice(0, limit).map(({ path }) => join(place.asked, path)),
    truncated: found.length > limit,
  };
}

/**
 * When a file last changed, or null for anything else. A link counts as what it leads to, which may
 * be nothing, a closed folder or the link itself.
 */
function fileChanged(path: string): number | null {
  try {
    const stats = statSync(path);
    return stats.isFile() ? stats.mtimeMs : null;
  } catch {
    return null;
  }
}

/** The rules above the folder, or null when they leave out the folder on the way from `cwd`. */
function rulesAbove(folder: string, cwd: string, root: string): IgnoreRules | null {
  const way = relative(cwd, folder);
  if (way === "" || way.startsWith("..")) return IgnoreRules.above(folder, root);
  let rules = IgnoreRules.above(cwd, root);
  let reached = cwd;
  for (const name of way.split(sep)) {
    rules = rules.inside(reached);
    reached = join(reached, name);
    if (name === ".git" || rules.ignores(reached, true)) return null;
  }
  return rules;
}

/** How many levels of folders a match can lie in: a pattern such as "*.md" needs only one. */
function depthOf(glob: string): number {
  const isOpen = glob.includes("**") || glob.includes("(");
  return isOpen ? Number.POSITIVE_INFINITY : glob.split("/").length;
}
