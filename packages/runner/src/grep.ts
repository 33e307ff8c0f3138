import { statSync } from "node:fs";
import { basename, join, relative, sep } from "node:path";
import type { RunnerParams, RunnerResult } from "@velmora/protocol/runner";
import picomatch from "picomatch";
import { invalidParams } from "./errors.ts";
import { fileType } from "./file-types.ts";
import { IgnoreRules } from "./ignore-rules.ts";
import type { Place } from "./roots.ts";
import { searchPattern } from "./search-pattern.ts";
import { matchedLines, textParts } from "./text-search.ts";
import { walkFolder } from "./walk-folder.ts";

const MAX_ENTRIES = 10_000;
const MAX_LINE_CHARS = 2_000;
const MAX_CHARS = 1_000_000;

export interface GrepRequest {
  readonly options: GrepOptions;
  readonly place: Place;
  readonly root: string;
}

type GrepOptions = RunnerParams<"fs.grep">;
type GrepResult = RunnerResult<"fs.grep">;

export function grep({ options, place, root }: GrepRequest): GrepResult {
  const { caseInsensitive = false, multiline = false, outputMode = "files" } = options;
  const pattern = searchPattern(options.pattern, { ignoreCase: caseInsensitive, multiline });
  const files = filesToSearch(options, place, root);
  if (outputMode === "content") return searchContent(files, pattern, options);

  const found = searchFiles(files, pattern, multiline);
  const limit = Math.min(options.headLimit || MAX_ENTRIES, MAX_ENTRIES);
  const totals = {
    numFiles: found.length,
    numMatches: found.reduce((sum, { count }) => sum + count, 0),
    truncated: found.length > limit,
  };
  if (outputMode === "count") return { counts: found.slice(0, limit), ...totals };
  return { files: newestFirst(found.map(({ path }) => path)).slice(0, limit), ...totals };
}

interface SearchedFile {
  readonly path: string;
  /** The name that the answer gives it. */
  readonly name: string;
}

/** The folder's files by name, without links: what they lead to may lie outside the roots. */
function filesToSearch(
  { glob = "", type }: GrepOptions,
  place: Place,
  root: string,
): SearchedFile[] {
  const isOfType = type === undefined ? () => true : fileType(type);
  if (!isOfType) throw invalidParams(`Unknown file type "${type}"`);
  const stats = statSync(place.real);
  if (stats.isFile()) return [{ path: place.real, name: place.asked }];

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

  const files: SearchedFile[] = [];
  const rules = IgnoreRules.above(place.real, root);
  const walk = { depth: Number.POSITIVE_INFINITY, rules, skips: isExcluded };
  for (const { below, path, entry } of walkFolder(place.real, walk)) {
    if (entry.isFile() && isOfType(entry.name) && isIncluded(below)) {
      files.push({ path, name: join(place.asked, below) });
    }
  }
  return files.sort((a, b) => (a.name < b.name ? -1 : 1));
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

interface MatchCount {
  readonly path: string;
  readonly count: number;
}

function searchFiles(files: readonly SearchedFile[], pattern: RegExp, multiline: boolean) {
  const found: MatchCount[] = [];
  for (const { path, name } of files) {
    let count = 0;
    for (const text of textParts(path, seesReturns(pattern))) {
      count += matchedLines(text, pattern, multiline).length;
    }
    if (count > 0) found.push({ path: name, count });
  }
  return found;
}

/** Files of the same age keep their order. */
function newestFirst(paths: readonly string[]): string[] {
  return paths
    .map((path) => ({ path, changed: statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0 }))
    .sort((a, b) => b.changed - a.changed)
    .map(({ path }) => path);
}

function searchContent(
  files: readonly SearchedFile[],
  pattern: RegExp,
  { headLimit, before = 0, after = 0, lineNumbers = true, multiline = false }: GrepOptions,
): GrepResult {
  const maxLines = headLimit || Number.POSITIVE_INFINITY;
  const lines: string[] = [];
  let chars = 0;
  let numFiles = 0;
  let numMatches = 0;
  for (const { path, name } of files) {
    let linesBefore = 0;
    let previous = "";
    let hasMatch = false;
    for (const text of textParts(path, seesReturns(pattern))) {
      linesBefore += previous.split("\n").length - 1;
      previous = text;
      const matches = matchedLines(text, pattern, multiline);
      if (matches.length === 0) continue;
      if (!hasMatch) numFiles++;
      hasMatch = true;
      numMatches += matches.length;
      const isMatch = new Set(matches);
      const texts = text.replace(/\n$/, "").split("\n");
      for (const index of withContext(matches, before, after, texts.length)) {
        if (lines.length >= maxLines || chars >= MAX_CHARS) {
          return { lines, numFiles, numMatches, truncated: true };
        }
        const mark = isMatch.has(index) ? ":" : "-";
        const number = lineNumbers ? `${linesBefore + index + 1}${mark}` : "";
        const line = `${name}${mark}${number}${shortened(texts[index] ?? "")}`;
        lines.push(line);
        chars += line.length;
      }
    }
  }
  return { lines, numFiles, numMatches, truncated: false };
}

/** Who looks for a "\r" has to see it; for everybody else it is a part of the line's end. */
const seesReturns = (pattern: RegExp) => pattern.source.includes("\\r");

const shortened = (line: string) =>
  line.length > MAX_LINE_CHARS ? `${line.slice(0, MAX_LINE_CHARS - 1)}…` : line;

function* withContext(matches: readonly number[], before: number, after: number, total: number) {
  let next = 0;
  for (const match of matches) {
    next = Math.max(next, match - before);
    for (; next <= Math.min(match + after, total - 1); next++) yield next;
  }
}
