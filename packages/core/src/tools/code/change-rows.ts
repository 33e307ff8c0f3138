import type { ChangeRow } from "@velmora/protocol/interactions";
import { lineChanges } from "../../workspaces/line-diff.ts";
import { clipLine, withoutCr } from "./text-lines.ts";

const MAX_ROWS = 5_000;

/** The lines of both versions of a text in one list, far unchanged ones left out when it gets long. */
export function changeRows(before: string, after: string, maxRows = MAX_ROWS): ChangeRow[] {
  let oldLine = 1;
  let line = 1;
  const rows = lineChanges(before, after).map((change): ChangeRow => {
    const text = clipLine(withoutCr(change.text));
    if (change.kind === "+") return { kind: "add", text, line: line++ };
    if (change.kind === "-") return { kind: "remove", text, line: oldLine++ };
    return { kind: "context", text, line: line++, oldLine: oldLine++ };
  });
  return rows.length > maxRows ? foldUnchanged(rows, maxRows) : rows;
}

/**
 * Keeps the changes and as many rows around each as `maxRows` has room for. When there are more
 * changes than room, the last ones are folded too.
 */
function foldUnchanged(rows: readonly ChangeRow[], maxRows: number): ChangeRow[] {
  const runs = changedRuns(rows);
  const changed = runs.reduce((sum, { first, last }) => sum + last - first + 1, 0);
  const reach = Math.max(0, Math.floor((maxRows - changed) / (2 * Math.max(1, runs.length))));
  const kept = new Set<number>();
  for (const { first, last } of runs.length > 0 ? runs : [{ first: 0, last: 0 }]) {
    const end = Math.min(rows.length - 1, last + reach);
    for (let at = Math.max(0, first - reach); at <= end && kept.size < maxRows; at++) kept.add(at);
  }

  const shown: ChangeRow[] = [];
  let hidden = 0;
  const tellHidden = () => {
    if (hidden > 0) shown.push({ kind: "hunk", text: `${hiddenLines(hidden)} not shown` });
    hidden = 0;
  };
  for (const [at, row] of rows.entries()) {
    if (kept.has(at)) {
      tellHidden();
      shown.push(row);
    } else {
      hidden += 1;
    }
  }
  tellHidden();
  return shown;
}

const hiddenLines = (count: number) =>
  `${count.toLocaleString("en-US")} ${count === 1 ? "line" : "lines"}`;

interface Run {
  readonly first: number;
  last: number;
}

/** Where changed rows follow each other. */
function changedRuns(rows: readonly ChangeRow[]): Run[] {
  const runs: Run[] = [];
  for (const [at, { kind }] of rows.entries()) {
    if (kind === "context") continue;
    const run = runs.at(-1);
    if (run?.last === at - 1) run.last = at;
    else runs.push({ first: at, last: at });
  }
  return runs;
}
