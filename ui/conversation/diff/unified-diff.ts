/*
 * Reads git's diff output into files, with rows to show and the raw text of each hunk beside them.
 * Both come from the same lines: the rows lose their signs and gain numbers, while header and
 * hunks stay as printed, so that `hunkPatch` can join them into a patch.
 */
import type { ChangeRow } from "@velmora/protocol/interactions";

/** One file of a diff as git prints it. */
export interface FileDiff {
  readonly path: string;
  readonly binary: boolean;
  readonly added: number;
  readonly removed: number;
  readonly rows: readonly ChangeRow[];
  /** The text before the first hunk, and that of each hunk: together they apply again as a patch. */
  readonly header: string;
  /**
   * In the order of the hunk rows, so the number that `diffGroups` gives a hunk finds its text
   * here.
   */
  readonly hunks: readonly string[];
}

/**
 * Whatever precedes the first `diff --git` line is dropped, and text without such a line gives an
 * empty list.
 */
export function parseUnifiedDiff(text: string): FileDiff[] {
  const lines = text.split("\n");
  // The final newline leaves an empty piece, which `joined` would turn into an extra blank line in
  // the last hunk.
  if (lines.at(-1) === "") lines.pop();
  const starts = lines.flatMap((line, index) => (line.startsWith("diff --git ") ? [index] : []));
  return starts.map((start, index) => fileDiff(lines.slice(start, starts[index + 1])));
}

/** A patch with one hunk of a file alone. */
export const hunkPatch = ({ header, hunks }: FileDiff, index: number): string =>
  header + (hunks[index] ?? "");

function fileDiff(lines: readonly string[]): FileDiff {
  // Without a hunk, as for a binary file, all lines are header.
  const firstHunk = lines.findIndex((line) => line.startsWith("@@"));
  const header = firstHunk < 0 ? lines : lines.slice(0, firstHunk);
  const body = firstHunk < 0 ? [] : lines.slice(firstHunk);
  const rows = hunkRows(body);
  const count = (kind: ChangeRow["kind"]) => rows.filter((row) => row.kind === kind).length;
  return {
    path: changedPath(header),
    binary: header.some((line) => line.startsWith("Binary files ")),
    added: count("add"),
    removed: count("remove"),
    rows,
    header: joined(header),
    hunks: hunkTexts(body),
  };
}

const joined = (lines: readonly string[]) => lines.map((line) => `${line}\n`).join("");

/** A deleted file has no new name, so its first line names it. */
function changedPath(header: readonly string[]): string {
  const [first = ""] = header;
  // The last match wins. `+++ /dev/null` doesn't match, so a deleted file takes its name from what
  // follows the last ` b/` in the first line.
  const renamed = header.flatMap((line) => /^(?:\+\+\+ b\/|rename to )(.+)$/.exec(line)?.[1] ?? []);
  return renamed.at(-1) ?? first.slice(first.lastIndexOf(" b/") + 3);
}

function hunkRows(lines: readonly string[]): ChangeRow[] {
  let oldLine = 0;
  let line = 0;
  return lines.flatMap((whole): ChangeRow[] => {
    const text = whole.slice(1);
    switch (whole[0]) {
      case "@": {
        const [, oldStart, start] = /^@@ -(\d+)(?:,\d+)? \+(\d+)/.exec(whole) ?? [];
        oldLine = Number(oldStart ?? 0);
        line = Number(start ?? 0);
        return [{ kind: "hunk", text: whole }];
      }
      case "+":
        return [{ kind: "add", text, line: line++ }];
      case "-":
        return [{ kind: "remove", text, line: oldLine++ }];
      case " ":
        // A context line moves both counters, though only its new number is kept.
        oldLine++;
        return [{ kind: "context", text, line: line++ }];
      default:
        // `\ No newline at end of file` gets no row and no number, but stays in the hunk's text.
        return [];
    }
  });
}

function hunkTexts(lines: readonly string[]): string[] {
  const starts = lines.flatMap((line, index) => (line.startsWith("@@") ? [index] : []));
  return starts.map((start, index) => joined(lines.slice(start, starts[index + 1])));
}
