/*
 * Remembers the pane layout of each session in localStorage and rebuilds a valid one from what is
 * found there. Loading runs the parsed JSON through parsePaneLayout, which trims the columns first
 * and then decides whether the stored sizes still fit them. Failures of storage or parsing end in
 * the empty layout.
 */
import { equalFractions, normalizeFractions } from "./fractions.ts";
import { type PaneId, paneKinds } from "./pane-kinds.ts";
import { dockShareForColumns, emptyPaneLayout, type PaneLayoutState } from "./pane-layout.ts";

const keyOf = (sessionId: string) => `velmora.codePanes.${sessionId}`;

export function loadPaneLayout(sessionId: string, allowed: readonly PaneId[]): PaneLayoutState {
  try {
    const stored = localStorage.getItem(keyOf(sessionId));
    return stored === null ? emptyPaneLayout : parsePaneLayout(JSON.parse(stored), allowed);
  } catch {
    return emptyPaneLayout;
  }
}

export function savePaneLayout(sessionId: string, layout: PaneLayoutState): void {
  try {
    // An empty layout removes the entry, and a missing entry loads as the empty layout, so the two
    // agree.
    if (layout.columns.length) localStorage.setItem(keyOf(sessionId), JSON.stringify(layout));
    else localStorage.removeItem(keyOf(sessionId));
  } catch {
    // The panes work without being remembered.
  }
}

/** A valid layout made of whatever was stored. */
export function parsePaneLayout(
  stored: unknown,
  allowed: readonly PaneId[] = paneKinds,
): PaneLayoutState {
  const given = (typeof stored === "object" && stored !== null ? stored : {}) as Record<
    keyof PaneLayoutState,
    unknown
  >;
  if (!Array.isArray(given.columns)) return emptyPaneLayout;
  // Shared by all columns, so a pane stored twice keeps its first place only.
  const seen = new Set<unknown>();
  const kept = given.columns.map((column) =>
    (Array.isArray(column) ? column : []).filter((pane): pane is PaneId => {
      const isNew = allowed.includes(pane) && !seen.has(pane);
      seen.add(pane);
      return isNew;
    }),
  );
  const columns = kept.filter(({ length }) => length);
  if (!columns.length) return emptyPaneLayout;

  // Fractions belong to panes by position. Once a pane or column was dropped, [0.7, 0.3] might
  // size the wrong ones, so equal shares are used throughout.
  const isIntact = kept.every(
    (column, index) =>
      column.length && column.length === (given.columns as unknown[][])[index]?.length,
  );
  // Each list is judged by itself: broken widths don't cost the heights.
  const fractions = (value: unknown, count: number) =>
    isIntact && isFractions(value, count) ? normalizeFractions(value) : equalFractions(count);
  const heights = Array.isArray(given.heights) ? given.heights : [];
  const { dock, maximized, active } = given;
  const open = columns.flat();
  // A pane that was dropped above can be neither maximized nor active.
  const openPane = (pane: unknown) => open.find((other) => other === pane) ?? null;
  return {
    columns,
    dock:
      typeof dock === "number" && dock > 0 && dock < 1 ? dock : dockShareForColumns(columns.length),
    widths: fractions(given.widths, columns.length),
    heights: columns.map(({ length }, index) => fractions(heights[index], length)),
    maximized: openPane(maximized),
    active: openPane(active) ?? open.at(-1) ?? null,
  };
}

/**
 * Zero is refused too, as such a pane would have no size.
 */
const isFractions = (value: unknown, count: number): value is number[] =>
  Array.isArray(value) &&
  value.length === count &&
  value.every((each) => Number.isFinite(each) && each > 0);
