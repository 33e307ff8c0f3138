import { statSync } from "node:fs";
import { join } from "node:path";
import type { RunnerParams, RunnerResult } from "@velmora/protocol/runner";
import type { Place } from "../roots.ts";
import { searchPattern } from "./search-pattern.ts";
import { matchedLines, textParts } from "./text-search.ts";

const MAX_ENTRIES = 10_000;
const MAX_LINE_CHARS = 2_000;
const MAX_CHARS = 1_000_000;

type GrepOptions = RunnerParams<"fs.grep">;

export interface GrepRequest {
  readonly options: GrepOptions;
  readonly place: Place;
  /** The files to search, by name, as paths below the place. */
  readonly files: readonly string[];
}

interface MatchedFile {
  readonly path: string;
  readonly count: number;
  readonly changed: number;
}

/** What was found in a part of the files. */
export interface GrepFindings {
  readonly files: readonly MatchedFile[];
  readonly lines: readonly string[];
  readonly numFiles: number;
  readonly numMatches: number;
  /** The last lines were left out. */
  readonly truncated: boolean;
}

export function grep({ options, place, files }: GrepRequest): GrepFindings {
  const { caseInsensitive = false, multiline = false, outputMode } = options;
  const pattern = searchPattern(options.pattern, { ignoreCase: caseInsensitive, multiline });
  if (outputMode === "content") return searchContent(files, place, pattern, options);

  const found = searchFiles(files, place, pattern, multiline);
  return {
    files: (outputMode === "count" ? found : newestFirst(found)).slice(0, MAX_ENTRIES),
    lines: [],
    numFiles: found.length,
    numMatches: found.reduce((sum, { count }) => sum + count, 0),
    truncated: false,
  };
}

/** The answer from the findings of all parts, which come in the order of the files' names. */
export function joinFindings(
  parts: readonly GrepFindings[],
  { outputMode, headLimit }: GrepOptions,
): RunnerResult<"fs.grep"> {
  const numFiles = parts.reduce((sum, part) => sum + part.numFiles, 0);
  const numMatches = parts.reduce((sum, part) => sum + part.numMatches, 0);
  if (outputMode === "content") {
    const { lines, truncated } = joinLines(parts, headLimit);
    return { lines, numFiles, numMatches, truncated };
  }
  const limit = Math.min(headLimit || MAX_ENTRIES, MAX_ENTRIES);
  const totals = { numFiles, numMatches, truncated: numFiles > limit };
  const files = parts.flatMap((part) => part.files);
  if (outputMode === "count") {
    return { counts: files.slice(0, limit).map(({ path, count }) => ({ path, count })), ...totals };
  }
  const newest = newestFirst(files).slice(0, limit);
  return { files: newest.map(({ path }) => path), ...totals };
}

function joinLines(parts: readonly GrepFindings[], headLimit?: number) {
  const joined = new LimitedLines(headLimit);
  for (const { lines, truncated } of parts) {
    const isWhole = lines.every((line) => joined.add(line)) && !truncated;
    // Lines behind a gap would look as if nothing were missing.
    if (!isWhole) return { lines: joined.lines, truncated: true };
  }
  return { lines: joined.lines, truncated: false };
}

/** The lines of an answer as far as its limits go. */
class LimitedLines {
  readonly lines: string[] = [];
  truncated = false;
  readonly #max: number;
  #chars = 0;

  constructor(headLimit = 0) {
    this.#max = headLimit || Number.POSITIVE_INFINITY;
  }

  /** False when there is no more room. */
  add(line: string): boolean {
    this.truncated = this.lines.length >= this.#max || this.#chars >= MAX_CHARS;
    if (this.truncated) return false;
    this.lines.push(line);
    this.#chars += line.length;
    return true;
  }
}

function searchFiles(
  files: readonly string[],
  place: Place,
  pattern: RegExp,
  multiline: boolean,
): MatchedFile[] {
  const found: MatchedFile[] = [];
  for (const below of files) {
    const path = join(place.real, below);
    let count = 0;
    for (const text of textParts(path, seesReturns(pattern))) {
      count += matchedLines(text, pattern, multiline).length;
    }
    if (count === 0) continue;
    const changed = statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
    found.push({ path: join(place.asked, below), count, changed });
  }
  return found;
}

/** Files of the same age keep their order. */
const newestFirst = (files: readonly MatchedFile[]) =>
  files.toSorted((a, b) => b.changed - a.changed);

function searchContent(
  files: readonly string[],
  place: Place,
  pattern: RegExp,
  { headLimit, before = 0, after = 0, lineNumbers = true, multiline = false }: GrepOptions,
): GrepFindings {
  const found = new LimitedLines(headLimit);
  let numFiles = 0;
  let numMatches = 0;
  const findings = () => ({
    files: [],
    lines: found.lines,
    numFiles,
    numMatches,
    truncated: found.truncated,
  });
  for (const below of files) {
    const name = join(place.asked, below);
    let linesBefore = 0;
    let previous = "";
    let hasMatch = false;
    for (const text of textParts(join(place.real, below), seesReturns(pattern))) {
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
        const mark = isMatch.has(index) ? ":" : "-";
        const number = lineNumbers ? `${linesBefore + index + 1}${mark}` : "";
        const line = `${name}${mark}${number}${shortened(texts[index] ?? "")}`;
        if (!found.add(line)) return findings();
      }
    }
  }
  return findings();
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
