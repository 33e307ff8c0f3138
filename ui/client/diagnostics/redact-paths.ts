import { literalPattern } from "./literal-pattern.ts";

/**
 * Where a path ends whose text goes on from `start`. Folders may have spaces in their names, so a space
 * ends it only behind a file's name and before words that hardly begin one.
 */
export function findPathEnd(text: string, start: number): number {
  let segment = start;
  let at = start;
  for (; at < text.length; at++) {
    const sign = text[at] ?? "";
    if (/["'`<>|)\]}\n\r\t]/.test(sign)) break;
    if (sign === "/" || sign === "\\") segment = at + 1;
    if (sign === ":" && at > start + 1 && matchesAt(lineAndColumn, text, at)) break;
    if (sign === " " && endsAtSpace(text.slice(segment, at), text, at + 1)) break;
  }
  while (at > start && /[.,;!?]/.test(text[at - 1] ?? "")) at--;
  return at;
}

const lineAndColumn = /:\d+(?::\d+)?(?![\w/])/y;
const wordsAfterPaths = /[-–([{]|(?:at|in|is|was|not|and|from|to|for)\s/iy;

const endsAtSpace = (segment: string, text: string, next: number) =>
  segment === "" || /\.[A-Za-z\d]{1,8}$/.test(segment) || matchesAt(wordsAfterPaths, text, next);

function matchesAt(pattern: RegExp, text: string, at: number): boolean {
  pattern.lastIndex = at;
  return pattern.test(text);
}

/** Replaces stretches that begin where the pattern matches; `end` says where, `mark` by what. */
function replaceStretches(
  text: string,
  starts: RegExp,
  replacement: (start: number, bodyStart: number) => { end: number; mark: string },
): string {
  let result = "";
  let done = 0;
  for (const match of text.matchAll(starts)) {
    if (match.index < done) continue;
    const { end, mark } = replacement(match.index, match.index + match[0].length);
    result += text.slice(done, match.index) + mark;
    done = end;
  }
  return result + text.slice(done);
}

const pathStart = /(?<![\w.~>)\]}:/-])(?:[A-Za-z]:[/\\]|\\\\[^\s\\]+\\|~[/\\]|\/(?=[\w.~@$-]))/g;

export const redactPaths = (text: string): string =>
  replaceStretches(text, pathStart, (start, bodyStart) => {
    const end = findPathEnd(text, bodyStart);
    return { end, mark: redactPath(text.slice(start, end)) };
  });

/** The app's own files stay readable, from the folder on that everybody has. */
const ownCode = /.*[/\\](packages[/\\](?:core|protocol|runner)[/\\].*)/s;
const libraries = /.*\/(node_modules\/.*)/s;

export function redactPath(path: string): string {
  const known = ownCode.exec(path) ?? libraries.exec(path);
  return known ? `…/${known[1]}` : "<path>";
}

/** Of the app's own folders only the first thing below them is told. */
export function redactAppFolders(text: string, folders: readonly string[]): string {
  const longestFirst = folders
    .filter(({ length }) => length > 3)
    .sort((a, b) => b.length - a.length);
  return longestFirst.reduce((left, folder) => {
    const names = folder.split(/[/\\]/).map(literalPattern);
    const pattern = new RegExp(names.join("[/\\\\]"), "gi");
    return replaceStretches(left, pattern, (_, folderEnd) => {
      const first = /^[/\\]+([\w.-]{1,40})(?![\w.-])/.exec(left.slice(folderEnd, folderEnd + 60));
      if (!first) return { end: folderEnd, mark: "<app folder>" };
      const segmentEnd = folderEnd + first[0].length;
      const end = findPathEnd(left, segmentEnd);
      return { end, mark: `<app folder>/${first[1]}${end > segmentEnd ? "/…" : ""}` };
    });
  }, text);
}
