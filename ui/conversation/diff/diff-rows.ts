import type { ChangeRow } from "@velmora/protocol/interactions";
import type { CodeLine } from "../../kit/code/syntax-highlighter.ts";

/** The rows from one hunk line to the next; those before the first have no hunk. */
export interface DiffGroup {
  readonly hunk: number | null;
  readonly rows: readonly NumberedRow[];
}

export interface NumberedRow {
  readonly index: number;
  readonly row: ChangeRow;
  readonly tokens?: CodeLine | undefined;
}

/** One side of a change as a text, so that what spans lines is coloured as a whole. */
export const sideText = (rows: readonly ChangeRow[], side: "remove" | "add"): string =>
  rows
    .filter(({ kind }) => kind === "context" || kind === side)
    .map(({ text }) => text)
    .join("\n");

/** Gives each row the colours of its line, and gathers the rows of each hunk. */
export function diffGroups(
  rows: readonly ChangeRow[],
  oldLines: readonly CodeLine[],
  newLines: readonly CodeLine[],
): DiffGroup[] {
  const groups: { hunk: number | null; rows: NumberedRow[] }[] = [];
  let [oldAt, newAt, hunks] = [0, 0, 0];
  for (const [index, row] of rows.entries()) {
    if (row.kind === "hunk") groups.push({ hunk: hunks++, rows: [] });
    else if (groups.length === 0) groups.push({ hunk: null, rows: [] });
    let tokens: CodeLine | undefined;
    if (row.kind === "remove" || row.kind === "context") tokens = oldLines[oldAt++];
    if (row.kind === "add" || row.kind === "context") tokens = newLines[newAt++];
    groups.at(-1)?.rows.push({ index, row, tokens });
  }
  return groups;
}

export interface NumberColumns {
  /** Unchanged lines moved, so both of their numbers are worth showing. */
  readonly old: boolean;
  /** How wide a number's cell is. */
  readonly width: string;
}

export function numberColumns(rows: readonly ChangeRow[]): NumberColumns {
  const largest = rows.reduce(
    (most, { line = 0, oldLine = 0 }) => Math.max(most, line, oldLine),
    0,
  );
  const digits = String(largest).length;
  return {
    old: rows.some(({ line, oldLine }) => oldLine !== undefined && oldLine !== line),
    width: digits > 4 ? `${digits + 1}ch` : "38px",
  };
}
