/*
 * Provides the frame, header, rows and cells of the tables in the settings. Callers describe the
 * columns once and pass the rows as children, so the cells of each row must follow the order of
 * the columns; nothing checks this.
 */
import type { ReactNode } from "react";
import { useIsNarrow } from "../client/narrow-window.ts";
import { classNames } from "../kit/class-names.ts";

export interface SettingsTableColumn {
  /**
   * Also the React key of the header cell, so labels must differ within a table, those of hidden
   * columns too.
   */
  label: string;
  className?: string;
  /** Read to screen readers only. */
  hidden?: boolean;
}

export interface SettingsTableProps {
  label: string;
  columns: readonly SettingsTableColumn[];
  /** Stands in a frame already. */
  bare?: boolean;
  /** Shows all that it has in a narrow window, which needn’t scroll it. */
  fits?: boolean;
  children?: ReactNode;
}

/** In a narrow window it keeps its width and scrolls sideways, by the keyboard too. */
export function SettingsTable({
  label,
  columns,
  bare = false,
  fits = false,
  children,
}: SettingsTableProps) {
  // A scrolling area without focusable content may be out of reach for the keyboard, so it becomes
  // a tab stop in a narrow window. This goes together with the minimum width set on the table:
  // both are dropped when the table fits, since there is nothing to scroll.
  const isNarrow = useIsNarrow();
  return (
    <div
      tabIndex={isNarrow && !fits ? 0 : undefined}
      className={classNames("overflow-x-auto", !bare && "rounded-lg border border-border")}
    >
      <table
        aria-label={label}
        className={classNames("w-full border-collapse text-left", !fits && "narrow:min-w-140")}
      >
        <thead>
          <tr className="text-sm text-muted">
            {columns.map((column) => (
              <th
                key={column.label}
                scope="col"
                className={classNames(
                  "px-3.5 py-2 font-medium whitespace-nowrap",
                  column.className,
                )}
              >
                {column.hidden ? <span className="sr-only">{column.label}</span> : column.label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>{children}</tbody>
      </table>
    </div>
  );
}

interface TablePartProps {
  className?: string;
  children?: ReactNode;
}

/**
 * The line is on top, so it parts the first row from the header and leaves none beneath the last
 * row, where the frame's border may already be.
 */
export function SettingsTableRow({ className, children }: TablePartProps) {
  return <tr className={classNames("border-t border-subtle", className)}>{children}</tr>;
}

/**
 * The title becomes the browser's tooltip, useful where a class cuts the text short.
 */
export function SettingsTableCell({
  className,
  title,
  children,
}: TablePartProps & { title?: string }) {
  return (
    <td title={title} className={classNames("px-3.5 py-2.5 align-middle", className)}>
      {children}
    </td>
  );
}
