import type { EditPlace } from "@velmora/protocol/messages";
import { cutText, cutToEnd } from "../../cut-text.ts";
import { modelText } from "../model-text.ts";
import { isNumbered, MAX_LINE_CHARS, withoutCr, withoutNumbers } from "./text-lines.ts";

/** Lines that are shown before and after an edit. */
export const SNIPPET_CONTEXT = 3;

export interface EditInput {
  readonly file_path: string;
  readonly old_string: string;
  readonly new_string: string;
  readonly replace_all?: boolean | undefined;
}

export interface EditMatch {
  /** What was searched for, and what replaces it, with the line ends of the file. */
  readonly from: string;
  readonly to: string;
  readonly count: number;
  /** Where the first match begins. */
  readonly at: number;
  readonly updated: string;
  /** Empty, or a sentence for the model that begins with a blank. */
  readonly note: string;
}

/** An edit applied to a text, or undefined when it doesn't fit there. */
export function applyEdit(
  content: string,
  edit: EditInput,
): { readonly updated: string; readonly place: EditPlace } | undefined {
  const oldString = modelText(edit.old_string);
  const newString = modelText(edit.new_string);
  if (oldString === "" || oldString === newString) return undefined;
  const match = matchEdit(content, oldString, newString, edit.replace_all ?? false);
  if (match.count === 0 || (match.count > 1 && !edit.replace_all)) return undefined;
  const changed = edit.replace_all ? match.count : 1;
  return {
    updated: match.updated,
    place: editPlace(content, match.at, match.from.length, changed),
  };
}

export function matchEdit(
  content: string,
  oldString: string,
  newString: string,
  replaceAll: boolean,
): EditMatch {
  const ends = lineEndsOf(content);
  let from = ends(oldString);
  let to = ends(newString);
  let count = countOf(content, from);
  let note = "";

  const unnumbered = count === 0 && isNumbered(oldString) ? ends(withoutNumbers(oldString)) : "";
  if (unnumbered && content.includes(unnumbered)) {
    from = unnumbered;
    to = ends(withoutNumbers(newString));
    count = countOf(content, from);
    note = PREFIX_NOTE;
  }

  // As functions: in a text, "$&" and the like would be filled in.
  const updated = replaceAll ? content.replaceAll(from, () => to) : content.replace(from, () => to);
  return { from, to, count, at: content.indexOf(from), updated, note };
}

const PREFIX_NOTE =
  " Read's line prefixes (the number and the tab after it) aren't part of the file, so they were left out of old_string and new_string.";

/** Where a change lands, told by the text before it. */
export function editPlace(content: string, at: number, length: number, matches: number): EditPlace {
  const lineStart = at === 0 ? 0 : content.lastIndexOf("\n", at - 1) + 1;
  const end = at + length;
  const nextBreak = content.indexOf("\n", end);
  const lineEnd = nextBreak === -1 ? content.length : nextBreak;
  return {
    line: lineAt(content, at),
    matches,
    prefix: lineTail(content.slice(lineStart, at)),
    suffix: lineHead(content.slice(end, lineEnd)),
    before: linesAbove(content, lineStart),
    after: linesBelow(content, lineEnd + 1),
  };
}

/** The number of the line that holds the position. */
export function lineAt(content: string, position: number): number {
  let line = 1;
  let next = content.indexOf("\n");
  while (next !== -1 && next < position) {
    line += 1;
    next = content.indexOf("\n", next + 1);
  }
  return line;
}

/** Gives a text the line ends of the file, which its first line shows. */
export function lineEndsOf(content: string): (text: string) => string {
  const usesCrLf = content[content.indexOf("\n") - 1] === "\r";
  return (text) => (usesCrLf ? text.replace(/\r?\n/g, "\r\n") : text);
}

export function countOf(content: string, text: string): number {
  let count = 0;
  for (let at = content.indexOf(text); at !== -1; at = content.indexOf(text, at + text.length)) {
    count += 1;
  }
  return count;
}

function linesAbove(content: string, lineStart: number): string[] {
  const lines: string[] = [];
  for (let end = lineStart - 1; end >= 0 && lines.length < SNIPPET_CONTEXT; ) {
    const start = end === 0 ? 0 : content.lastIndexOf("\n", end - 1) + 1;
    lines.unshift(lineHead(content.slice(start, end)));
    end = start - 1;
  }
  return lines;
}

function linesBelow(content: string, firstStart: number): string[] {
  const lines: string[] = [];
  for (let start = firstStart; start < content.length && lines.length < SNIPPET_CONTEXT; ) {
    const next = content.indexOf("\n", start);
    const end = next === -1 ? content.length : next;
    lines.push(lineHead(content.slice(start, end)));
    start = end + 1;
  }
  return lines;
}

/** As a place tells a line, or a part of one whose beginning matters. */
export function lineHead(text: string): string {
  const line = withoutCr(text);
  return line.length > MAX_LINE_CHARS ? `${cutText(line, MAX_LINE_CHARS)}…` : line;
}

/** The same where the end matters, as before a change. */
export function lineTail(text: string): string {
  const line = withoutCr(text);
  return line.length > MAX_LINE_CHARS ? `…${cutToEnd(line, MAX_LINE_CHARS)}` : line;
}
