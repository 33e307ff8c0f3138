/*
 * Draws change rows as lines grouped by hunk, coloured on both sides. The rows are turned into an
 * old and a new text, each highlighted as a whole, and `diffGroups` then hands the tokens back to
 * the rows by position. Where numbers are wanted, one column layout is worked out for all rows and
 * its width reaches the cells through a CSS variable.
 */
import type { ChangeRow } from "@velmora/protocol/interactions";
import { type CSSProperties, type ReactNode, useMemo } from "react";
import { classNames } from "../../kit/class-names.ts";
import { CodeLineTokens } from "../../kit/code/line-tokens.tsx";
import { useHighlightedLines } from "../../kit/code/use-highlighted-lines.ts";
import { diffGroups, type NumberColumns, numberColumns, sideText } from "./diff-rows.ts";

const diffRowBackgrounds = {
  context: "",
  add: "bg-diff-added-bg",
  remove: "bg-diff-removed-bg",
  hunk: "bg-fill-ghost-hover text-muted",
};
/**
 * Shown in a cell of their own that can't be selected, so copied lines come without their signs.
 */
const diffRowMarks = { context: "", add: "+", remove: "-", hunk: "" };
const markColors = {
  context: "text-muted",
  add: "text-diff-added-text",
  remove: "text-diff-removed-text",
  hunk: "",
};

interface Props {
  readonly rows: readonly ChangeRow[];
  /** The highlighter's name for it, usually the file's ending. */
  readonly language: string;
  readonly lineNumbers?: boolean;
  /** A control for the hunk of this index, shown with the pointer or the focus in the hunk. */
  readonly hunkAction?: ((hunk: number) => ReactNode) | undefined;
  readonly className?: string;
}

/** A change, line by line, with both of its sides in colour. */
export function DiffView({ rows, language, lineNumbers = false, hunkAction, className }: Props) {
  // Context rows are part of both texts. These texts and `diffGroups` must get the same rows in
  // the same order, since a row finds its tokens only by counting lines.
  const oldLines = useHighlightedLines(sideText(rows, "remove"), language, true);
  const newLines = useHighlightedLines(sideText(rows, "add"), language, true);
  const groups = useMemo(() => diffGroups(rows, oldLines, newLines), [rows, oldLines, newLines]);
  // Null leaves out the number cells altogether.
  const columns = lineNumbers ? numberColumns(rows) : null;
  return (
    <div
      className={classNames("vm-code vm-code-text overflow-x-auto", className)}
      style={{ "--number-width": columns?.width } as CSSProperties}
    >
      <div className="w-max min-w-full">
        {groups.map((group) => (
          <div key={group.rows[0]?.index} className="group/hunk">
            {group.rows.map(({ index, row, tokens }) => (
              <div
                key={index}
                data-kind={row.kind}
                className={classNames("flex whitespace-pre", diffRowBackgrounds[row.kind])}
              >
                {columns && <RowNumbers row={row} columns={columns} />}
                <span
                  aria-hidden
                  className={classNames(
                    "w-5 shrink-0 text-center select-none",
                    markColors[row.kind],
                  )}
                >
                  {diffRowMarks[row.kind]}
                </span>
                <span className="flex-1 pr-3">
                  {tokens && row.kind !== "hunk" ? <CodeLineTokens line={tokens} /> : row.text}
                </span>
                {row.kind === "hunk" && group.hunk !== null && hunkAction && (
                  <span className="sticky right-1 opacity-0 group-focus-within/hunk:opacity-100 group-hover/hunk:opacity-100">
                    {hunkAction(group.hunk)}
                  </span>
                )}
              </div>
            ))}
          </div>
        ))}
      </div>
    </div>
  );
}

function RowNumbers({ row, columns }: { row: ChangeRow; columns: NumberColumns }) {
  // An added or removed row has its one number in `line`, which for a removed row counts in the
  // old text. Only context rows can bring a separate `oldLine`.
  const { kind, line, oldLine = line } = row;
  const cell = (number: number | undefined) => (
    <span
      className={classNames("w-(--number-width) shrink-0 text-right select-none", markColors[kind])}
    >
      {number}
    </span>
  );
  // With two columns, a context row with `oldLine` 11 and `line` 12 shows both, a removed row
  // leaves the second cell blank and an added row the first. With one column, each row shows its
  // `line`.
  return (
    <>
      {columns.old && cell(kind === "add" ? undefined : oldLine)}
      {cell(columns.old && kind === "remove" ? undefined : line)}
    </>
  );
}
