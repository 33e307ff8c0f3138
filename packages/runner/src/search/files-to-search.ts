import { statSync } from "node:fs";
import { basename, join, relative, sep } from "node:path";
import type { RunnerParams } from "@velmora/protocol/runner";
import picomatch from "picomatch";
import { invalidParams } from "../errors.ts";
import type { Place } from "../roots.ts";
import { fileType } from "./file-types.ts";
import { IgnoreRules } from "./ignore-rules.ts";
import { walkFolder } from "./walk-folder.ts";

export interface SearchArea {
  readonly options: Pick<RunnerParams<"fs.grep">, "glob" | "type">;
  readonly place: Place;
  readonly root: string;
}

/**
 * The files below the place, by name, or the empty path for a place that is itself a file. Links are
 * left out: what they lead to may lie outside the roots.
 */
export function filesToSearch({ options: { glob = "", type }, place, root }: SearchArea): string[] {
  const isOfType = type === undefined ? () => true : fileType(type);
  if (!isOfType) throw invalidParams(`Unknown file type "${type}"`);
  if (statSync(place.real).isFile()) return [""];

  const patterns = glob.split(/\s+/).filter(Boolean);
  const excluded = patterns.filter((pattern) => pattern.startsWith("!"));
  const included = patterns.filter((pattern) => !pattern.startsWith("!"));
  // Patterns may be meant from the folder that is searched or from the workspace's root.
  const way = relative(root, place.real);
  const isExcluded = nameMatcher(
    excluded.map((pattern) => pattern.slice(1)),
    way,
  );
  const isIncluded = included.length
    ? nameMatcher(
        included.map((pattern) => pattern.replace(/\/$/, "/**")),
        way,
      )
    : () => true;

  const files: string[] = [];
  const rules = IgnoreRules.above(place.real, root);
  const walk = { depth: Number.POSITIVE_INFINITY, rules, skips: isExcluded };
  for (const { below, entry } of walkFolder(place.real, walk)) {
    if (entry.isFile() && isOfType(entry.name) && isIncluded(below)) files.push(below);
  }
  return files.sort();
}

/** As in a `.gitignore`, a pattern without a slash is about the name alone, in any folder. */
function nameMatcher(patterns: readonly string[], way: string): (below: string) => boolean {
  const options = { dot: true, windows: sep === "\\" };
  const names = patterns.filter((pattern) => !/\/./.test(pattern));
  const paths = patterns.filter((pattern) => /\/./.test(pattern));
  const matchesName = picomatch(
    names.map((name) => name.replace(/\/$/, "")),
    options,
  );
  const matchesPath = picomatch(
    paths.map((path) => path.replace(/^\/|\/$/g, "")),
    options,
  );
  return (below) =>
    (names.length > 0 && matchesName(basename(below))) ||
    (paths.length > 0 && (matchesPath(below) || matchesPath(join(way, below))));
}
