/*
 * Holds the rules by which panes are opened, closed, resized and arranged, as pure functions over
 * an immutable state. Actions enter through paneLayout, which checks them against the open panes
 * and returns a new layout or the one it was given. Columns, widths and heights are parallel
 * lists, so whatever changes one has to change the others in the same step. A narrow window shows
 * a repacked copy made by fitLayoutToColumns, and adoptResizeAction turns a resize of that copy
 * into an action for the stored layout.
 */
import { clampBetween, equalFractions, normalizeFractions } from "./fractions.ts";
import type { PaneId } from "./pane-kinds.ts";

/** Which panes of a session are open, and where. */
export interface PaneLayoutState {
  /** From left to right, each from top to bottom; no pane twice, no column empty. */
  readonly columns: readonly (readonly PaneId[])[];
  /** The dock's share of the page's width. */
  readonly dock: number;
  /** One fraction for each column, and for each pane of each column. */
  readonly widths: readonly number[];
  /**
   * Outer index is the column, inner index the row, matching columns.
   */
  readonly heights: readonly (readonly number[])[];
  /** Shown over the whole dock. */
  readonly maximized: PaneId | null;
  /** Focused or opened last; the only one shown where there is no room. */
  readonly active: PaneId | null;
}

/**
 * Resizes carry the complete list of new fractions and not a difference, so the reducer can check
 * its length against the layout.
 */
export type PaneAction =
  | { readonly type: "open"; readonly pane: PaneId; readonly maxColumns: number }
  | {
      readonly type: "close" | "closeOthers" | "toggleMaximize" | "activate";
      readonly pane: PaneId;
    }
  | { readonly type: "resizeDock"; readonly dock: number }
  | { readonly type: "resizeColumns"; readonly widths: readonly number[] }
  | { readonly type: "resizeRows"; readonly column: number; readonly heights: readonly number[] }
  | { readonly type: "resetDock" | "resetColumns" }
  | { readonly type: "resetRows"; readonly column: number }
  | { readonly type: "adopt"; readonly layout: PaneLayoutState };

/**
 * Shared as one object: parsing returns this very reference when nothing usable was stored.
 */
export const emptyPaneLayout: PaneLayoutState = {
  columns: [],
  dock: 0,
  widths: [],
  heights: [],
  maximized: null,
  active: null,
};

/**
 * Counts past the end of the list fall through to 0.74, so three columns and ten get the same
 * share.
 */
export const dockShareForColumns = (count: number) => [0, 0.5, 0.64][count] ?? 0.74;

/** The layout after an action; the same object when nothing changes. */
export function paneLayout(layout: PaneLayoutState, action: PaneAction): PaneLayoutState {
  const { columns, maximized, active } = layout;
  const isOpen = (pane: PaneId) => columns.some((column) => column.includes(pane));
  switch (action.type) {
    case "open":
      return openPane(layout, action.pane, action.maxColumns);
    case "close":
      return closePane(layout, action.pane);
    case "closeOthers":
      if (!isOpen(action.pane)) return layout;
      // Packs the one pane afresh: a single column, a dock of 0.5 and no fullscreen.
      return { ...packPanes([action.pane], 1), active: action.pane };
    case "toggleMaximize": {
      const { pane } = action;
      if (!isOpen(pane)) return layout;
      // Entering and leaving fullscreen both make the pane active.
      return { ...layout, maximized: maximized === pane ? null : pane, active: pane };
    }
    case "activate":
      if (!isOpen(action.pane) || active === action.pane) return layout;
      return { ...layout, active: action.pane };
    case "resizeDock":
      return { ...layout, dock: clampBetween(action.dock, 0.1, 0.9) };
    case "resizeColumns":
      // Widths made for another number of columns are ignored, as they would no longer line up
      // with the panes.
      if (action.widths.length !== columns.length) return layout;
      return { ...layout, widths: normalizeFractions(action.widths) };
    case "resizeRows":
      // For a column that doesn't exist the right side is undefined, which no length equals, so
      // the layout stays as it is.
      if (action.heights.length !== columns[action.column]?.length) return layout;
      return withHeights(layout, action.column, normalizeFractions(action.heights));
    case "resetDock":
      return { ...layout, dock: dockShareForColumns(columns.length) };
    case "resetColumns":
      return { ...layout, widths: equalFractions(columns.length) };
    case "resetRows": {
      const count = columns[action.column]?.length;
      return count ? withHeights(layout, action.column, equalFractions(count)) : layout;
    }
    case "adopt":
      return action.layout;
  }
}

/** All panes anew in as many columns as there is room for. */
export function packPanes(
  panes: readonly PaneId[],
  maxColumns: number,
  keep?: Pick<PaneLayoutState, "maximized" | "active">,
): PaneLayoutState {
  // Sizes set by hand are not carried over, since panes may land in other columns than before.
  const columns = panes.reduce<PaneLayoutState["columns"]>(
    (placed, pane) => placePane(placed, pane, maxColumns),
    [],
  );
  // The kept panes are copied without a look at the list. fitLayoutToColumns passes all panes of
  // the layout, so both still name open ones.
  return {
    columns,
    dock: dockShareForColumns(columns.length),
    widths: equalFractions(columns.length),
    heights: columns.map(({ length }) => equalFractions(length)),
    maximized: keep?.maximized ?? null,
    active: keep?.active ?? null,
  };
}

/** What is shown of a layout where only so many columns fit. */
export const fitLayoutToColumns = (layout: PaneLayoutState, maxColumns: number) =>
  layout.columns.length <= Math.max(1, maxColumns)
    ? layout
    : packPanes(layout.columns.flat(), maxColumns, layout);

/** A resize of what is shown keeps it that way, also when the stored layout has more columns. */
export function adoptResizeAction(
  stored: PaneLayoutState,
  rendered: PaneLayoutState,
  action: PaneAction,
): PaneAction {
  // Leaves out resizeDock and resetDock: neither refers to a column or row, so they apply to the
  // stored layout directly.
  const isResize = /^(resize|reset)(Columns|Rows)$/.test(action.type);
  // Relies on fitLayoutToColumns handing back the same object when the layout fits.
  if (!isResize || rendered === stored) return action;
  // Indexes and list lengths in the action belong to what is on screen, so it is applied to that
  // and the result replaces the stored layout.
  return { type: "adopt", layout: paneLayout(rendered, action) };
}

/**
 * Expects a pane that isn't placed yet; nothing here looks for duplicates.
 */
function placePane(
  columns: PaneLayoutState["columns"],
  pane: PaneId,
  maxColumns: number,
): PaneLayoutState["columns"] {
  const last = columns.at(-1);
  const addTo = (index: number) => columns.with(index, [...(columns[index] ?? []), pane]);
  // Looks at the last column alone. From [[a], [b, c]] a new pane opens a third column if there is
  // room, and joins a if there isn't.
  if (last && last.length < 2) return addTo(columns.length - 1);
  // Even a limit of 0 allows one column. An empty list returns here at the latest, so the minimum
  // below has at least one length to work with.
  if (columns.length < Math.max(1, maxColumns)) return [...columns, [pane]];
  const fewest = Math.min(...columns.map(({ length }) => length));
  return addTo(columns.findLastIndex(({ length }) => length === fewest));
}

function openPane(layout: PaneLayoutState, pane: PaneId, maxColumns: number): PaneLayoutState {
  const { columns, widths, heights } = layout;
  // A pane that is open already keeps its place. If another one is fullscreen that ends, or the
  // pane asked for would stay behind it.
  if (columns.some((column) => column.includes(pane)))
    return { ...layout, active: pane, maximized: layout.maximized === pane ? pane : null };

  const placed = placePane(columns, pane, maxColumns);
  const count = placed.length;
  const isNewColumn = count > columns.length;
  // A new column takes an equal share and the others shrink in proportion: [0.7, 0.3] becomes
  // about [0.467, 0.2, 0.333]. The dock then takes the default for the new count, while a pane
  // joining an existing column leaves dock and widths alone.
  return {
    columns: placed,
    dock: isNewColumn ? dockShareForColumns(count) : layout.dock,
    widths: isNewColumn
      ? [...widths.map((width) => (width * (count - 1)) / count), 1 / count]
      : widths,
    heights: placed.map(({ length }, index) => {
      // A column that gained a pane has one fraction too few, so its rows start equal again; the
      // others keep theirs.
      const kept = heights[index];
      return kept?.length === length ? kept : equalFractions(length);
    }),
    maximized: null,
    active: pane,
  };
}

function closePane(layout: PaneLayoutState, pane: PaneId): PaneLayoutState {
  const { columns, widths, heights } = layout;
  const index = columns.findIndex((column) => column.includes(pane));
  const column = columns[index];
  // For a pane that isn't open the index is -1, which finds no column either.
  if (!column) return layout;
  const row = column.indexOf(pane);
  // The last remaining pane in drawing order becomes active, or null after the final one.
  const rest = {
    maximized: layout.maximized === pane ? null : layout.maximized,
    active:
      layout.active === pane
        ? (columns.flat().findLast((other) => other !== pane) ?? null)
        : layout.active,
  };
  // Other panes remain in the column, so they share the freed height, and dock and widths stay.
  if (column.length > 1) {
    return {
      ...layout,
      ...rest,
      columns: columns.with(index, column.toSpliced(row, 1)),
      heights: heights.with(index, normalizeFractions((heights[index] ?? []).toSpliced(row, 1))),
    };
  }
  // The column goes with its only pane. Its entry leaves columns, widths and heights alike, and
  // the dock returns to the default for the new count.
  return {
    ...rest,
    columns: columns.toSpliced(index, 1),
    dock: dockShareForColumns(columns.length - 1),
    widths: normalizeFractions(widths.toSpliced(index, 1)),
    heights: heights.toSpliced(index, 1),
  };
}

/**
 * Array.with throws for an index out of range, so callers first make sure that the column exists.
 */
const withHeights = (layout: PaneLayoutState, column: number, heights: readonly number[]) => ({
  ...layout,
  heights: layout.heights.with(column, heights),
});
