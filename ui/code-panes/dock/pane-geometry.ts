/*
 * Turns the fractions of a layout into CSS lengths for panes, splitters and the dock itself.
 * Positions are calc() strings relative to the dock, so a resized window needs no new numbers.
 * Panes and splitters both go through span, which keeps a splitter exactly in the gutter between
 * two neighbours. placementOfElement reaches the same results from an element's id.
 */
import type { CSSProperties } from "react";
import type { PaneId } from "./pane-kinds.ts";
import type { PaneLayoutState } from "./pane-layout.ts";

/**
 * In pixels. The splitters work out their lengths with a gutter of their own, which has to stay
 * equal to this one.
 */
const gutter = 8;

export type Placement = Pick<CSSProperties, "left" | "top" | "width" | "height">;

/** One pane over the whole dock. */
export const fullPanePlacement: Placement = { left: 0, top: 0, width: "100%", height: "100%" };

/**
 * Rounds off floating point noise, so 0.1 + 0.2 gives 0.3 in the CSS.
 */
const fixed = (value: number) => Number(value.toFixed(5));

/** A share of what the gutters leave, with so many gutters before it. */
const length = (fraction: number, count: number, gutters: number) =>
  `calc((100% - ${(count - 1) * gutter}px) * ${fixed(fraction)} + ${gutters * gutter}px)`;

/**
 * Start and size of one item along an axis. For [0.5, 0.5] and index 1 in 1008 pixels, the one
 * gutter leaves 1000, so the item starts at 1000 * 0.5 + 8 = 508 and is 500 long.
 */
function span(fractions: readonly number[], index: number) {
  const before = fractions.slice(0, index).reduce((sum, each) => sum + each, 0);
  return {
    start: length(before, fractions.length, index),
    size: length(fractions[index] ?? 0, fractions.length, 0),
  };
}

export function panePlacement(layout: PaneLayoutState, pane: PaneId): Placement {
  if (layout.maximized === pane) return fullPanePlacement;
  const column = layout.columns.findIndex((panes) => panes.includes(pane));
  // A pane that isn't open gets no position.
  if (column < 0) return {};
  const across = span(layout.widths, column);
  const row = layout.columns[column]?.indexOf(pane) ?? 0;
  const down = span(layout.heights[column] ?? [], row);
  return { left: across.start, width: across.size, top: down.start, height: down.size };
}

/**
 * The column is the one left of the splitter: the next one's start less a gutter, 508 - 8 = 500 in
 * a dock of 1008 pixels with equal halves.
 */
export const columnSplitterPlacement = (layout: PaneLayoutState, column: number): Placement => ({
  left: `calc(${span(layout.widths, column + 1).start} - ${gutter}px)`,
  width: gutter,
  top: 0,
  height: "100%",
});

export function rowSplitterPlacement(
  layout: PaneLayoutState,
  column: number,
  row: number,
): Placement {
  const across = span(layout.widths, column);
  const below = span(layout.heights[column] ?? [], row + 1);
  return {
    left: across.start,
    width: across.size,
    top: `calc(${below.start} - ${gutter}px)`,
    height: gutter,
  };
}

/** Where an element of the dock goes: its id tells what it is. */
export function placementOfElement(layout: PaneLayoutState, id: string): Placement {
  // "dock-row-1-0" becomes row, 1 and 0; "pane-files" becomes pane and files. Kinds other than col
  // and row are read as panes.
  const [kind, ...rest] = id.replace(/^dock-/, "").split("-");
  const [first = 0, second = 0] = rest.map(Number);
  if (kind === "col") return columnSplitterPlacement(layout, first);
  if (kind === "row") return rowSplitterPlacement(layout, first, second);
  return panePlacement(layout, rest[0] as PaneId);
}

/** How many columns fit beside a transcript that can still be read. */
export function columnsThatFit(width: number): number {
  // 1063 pixels give one column and 1064 give two. Below 736 the formula yields none, yet one is
  // still granted from 340 on.
  const columns = Math.floor((width - 408) / 328);
  if (columns >= 1) return columns;
  return width >= 340 ? 1 : 0;
}

export function dockWidthCss({ columns, dock }: PaneLayoutState, count = columns.length): string {
  const share = `${fixed(dock * 100)}%`;
  if (count !== 1) return `clamp(${count * 328}px, ${share}, 100% - 408px)`;
  // On a narrow page a single column may shrink below 328 pixels, to half of the page: 250 of 500.
  const least = "min(328px, 50%)";
  return `clamp(${least}, ${share}, max(100% - 408px, ${least}))`;
}
