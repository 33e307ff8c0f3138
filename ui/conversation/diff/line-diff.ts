import type { ChangeRow } from "@velmora/protocol/interactions";
import type { EditPlace } from "@velmora/protocol/messages";

export function textLines(text: string): string[] {
  return text === "" ? [] : text.replace(/\n$/, "").split("\n");
}

const rowsOf = (kind: ChangeRow["kind"], lines: readonly string[]): ChangeRow[] =>
  lines.map((text) => ({ kind, text }));

/** What lies between the lines that both texts begin and end with, removed and added as a whole. */
export function lineDiff(oldText: string, newText: string): ChangeRow[] {
  const before = textLines(oldText);
  const after = textLines(newText);
  const shorter = Math.min(before.length, after.length);
  let prefix = 0;
  while (prefix < shorter && before[prefix] === after[prefix]) prefix++;
  let suffix = 0;
  while (suffix < shorter - prefix && before.at(-1 - suffix) === after.at(-1 - suffix)) suffix++;
  return [
    ...rowsOf("context", before.slice(0, prefix)),
    ...rowsOf("remove", before.slice(prefix, before.length - suffix)),
    ...rowsOf("add", after.slice(prefix, after.length - suffix)),
    ...rowsOf("context", before.slice(before.length - suffix)),
  ];
}

export function numberDiffRows(rows: readonly ChangeRow[], firstLine: number): ChangeRow[] {
  let oldLine = firstLine;
  let line = firstLine;
  return rows.map((row) => {
    if (row.kind === "hunk") return row;
    if (row.kind === "remove") return { ...row, line: oldLine++ };
    if (row.kind === "add") return { ...row, line: line++ };
    return { ...row, line: line++, oldLine: oldLine++ };
  });
}

/** The rows of an edit: whole lines with their surroundings where its place in the file is known. */
export function editDiffRows(
  oldString: string,
  newString: string,
  place: EditPlace | undefined,
): ChangeRow[] {
  if (!place) return lineDiff(oldString, newString);
  const { line, prefix = "", suffix = "", before = [], after = [] } = place;
  const rows = [
    ...rowsOf("context", before),
    ...lineDiff(prefix + oldString + suffix, prefix + newString + suffix),
    ...rowsOf("context", after),
  ];
  return numberDiffRows(rows, line - before.length);
}

/** The rows of a file that was written whole. */
export const addedLines = (text: string): ChangeRow[] =>
  numberDiffRows(rowsOf("add", textLines(text)), 1);
