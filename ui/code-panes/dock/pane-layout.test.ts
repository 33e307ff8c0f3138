/*
 * Checks the layout rules from outside: layouts are built by sending open actions through
 * paneLayout, then changed, narrowed, parsed or measured. Where identity matters the tests use
 * toBe, since callers compare layouts by reference to see whether anything changed.
 */
import { expect, test } from "vitest";
import { columnsThatFit, placementOfElement } from "./pane-geometry.ts";
import type { PaneId } from "./pane-kinds.ts";
import {
  adoptResizeAction,
  emptyPaneLayout,
  fitLayoutToColumns,
  type PaneLayoutState,
  paneLayout,
} from "./pane-layout.ts";
import { parsePaneLayout } from "./stored-pane-layout.ts";

/**
 * Opens the panes one after another from the empty layout, so their order decides the columns and
 * the last one ends up active.
 */
const open = (maxColumns: number, ...panes: PaneId[]) =>
  panes.reduce<PaneLayoutState>(
    (layout, pane) => paneLayout(layout, { type: "open", pane, maxColumns }),
    emptyPaneLayout,
  );

// With two columns full, tasks goes to the rightmost of those with the fewest panes, hence below
// plan.
test("panes fill columns of two, then those with the fewest", () => {
  const five = open(2, "terminal", "diff", "files", "plan", "tasks");
  expect(five.columns).toEqual([
    ["terminal", "diff"],
    ["files", "plan", "tasks"],
  ]);
  expect(five).toMatchObject({ dock: 0.64, widths: [0.5, 0.5], active: "tasks" });
  expect(open(1, "terminal", "diff", "files").columns).toHaveLength(1);
});

test("closing gives the room to what stays", () => {
  const three = open(3, "terminal", "diff", "files");
  const two = paneLayout(three, { type: "close", pane: "files" });
  // Files was alone in its column, so the column goes and the dock falls from 0.64 to the 0.5 of a
  // single one.
  expect(two).toMatchObject({ dock: 0.5, widths: [1], active: "diff" });
  const none = ["diff", "terminal"].reduce<PaneLayoutState>(
    (layout, pane) => paneLayout(layout, { type: "close", pane: pane as PaneId }),
    two,
  );
  // The last close must leave no remains: shares are empty lists again and dock is 0.
  expect(none).toEqual(emptyPaneLayout);
  expect(paneLayout(two, { type: "activate", pane: "diff" })).toBe(two);
});

test("an open pane comes forward from behind another one's fullscreen", () => {
  const maximized = paneLayout(open(2, "diff", "files"), { type: "toggleMaximize", pane: "files" });
  const asked = paneLayout(maximized, { type: "open", pane: "diff", maxColumns: 2 });
  expect(asked).toMatchObject({ maximized: null, active: "diff" });
});

test("what is shown in a narrow window is kept once it is resized", () => {
  const wide = open(3, "terminal", "diff", "files", "plan", "tasks");
  const shown = fitLayoutToColumns(wide, 1);
  // Three columns are squeezed into one here, so shown is a new object and the reset has to be
  // adopted whole.
  expect(shown.columns).toHaveLength(1);
  const action = { type: "resetRows", column: 0 } as const;
  expect(adoptResizeAction(wide, shown, action)).toMatchObject({ type: "adopt" });
  expect(adoptResizeAction(wide, wide, action)).toBe(action);
});

test("a stored layout is mended where it isn't valid", () => {
  const stored = { ...open(2, "browser", "files", "diff"), widths: [0.7, 0.3], dock: 0.6 };
  expect(parsePaneLayout(stored)).toMatchObject({ widths: [0.7, 0.3] });
  // Without browser the first column has lost a pane, so the stored 0.7 and 0.3 are dropped for
  // equal shares, while dock stays.
  const mended = parsePaneLayout(stored, ["files", "diff"]);
  expect(mended).toMatchObject({ columns: [["files"], ["diff"]], widths: [0.5, 0.5], dock: 0.6 });
  expect(parsePaneLayout({ columns: [["nothing"], "x"] })).toBe(emptyPaneLayout);
});

test("places follow from the fractions", () => {
  const layout = open(2, "terminal", "diff", "files");
  // Files stands alone in the second column: one gutter before it across, none down.
  expect(placementOfElement(layout, "pane-files")).toMatchObject({
    left: "calc((100% - 8px) * 0.5 + 8px)",
    top: "calc((100% - 0px) * 0 + 0px)",
  });
  expect([300, 340, 736, 1100].map(columnsThatFit)).toEqual([0, 1, 1, 2]);
});
