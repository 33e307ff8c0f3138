/*
 * Checks the pure functions behind the split view: reading cells from an address, writing them
 * back, and the layout that results from opening, adding or closing a session.
 */
import { expect, test } from "vitest";
import {
  addCellNextTo,
  closeCell,
  parseSplitCells,
  replaceActiveCell,
  splitRouteOf,
} from "./split-cells.ts";

test("an address shows four different cells at most, and is made from them again", () => {
  const cells = parseSplitCells("a", "b,,a,c,d,e");
  expect(cells).toEqual(["a", "b", "c", "d"]);
  expect(splitRouteOf(cells)).toEqual({ sessionId: "a", split: "b,c,d" });
  expect(splitRouteOf(["a"])).toEqual({ sessionId: "a" });
});

/**
 * Already at the limit of four, so adding "x" has to replace a cell.
 */
const abcd = ["a", "b", "c", "d"];

// A row holds the end of the test's name, the layout computed, and the cells and active cell
// expected of it.
test.each([
  ["opens in the active cell", replaceActiveCell(["a", "b"], "b", "x"), ["a", "x"], "x"],
  ["is only activated when it is there", replaceActiveCell(["a", "b"], "b", "a"), ["a", "b"], "a"],
  ["comes right after the active one", addCellNextTo(["a", "b"], "a", "x"), ["a", "x", "b"], "x"],
  [
    "takes the active one's place of four",
    addCellNextTo(abcd, "b", "x"),
    ["a", "x", "c", "d"],
    "x",
  ],
  ["leaves the one before it active", closeCell(["a", "b", "c"], "c", "c"), ["a", "b"], "b"],
  ["leaves the new first one active", closeCell(["a", "b"], "a", "a"), ["b"], "b"],
  ["stays when it is the only one", closeCell(["a"], "a", "a"), ["a"], "a"],
])("a session %s", (_, layout, cells, active) => {
  expect(layout).toEqual({ cells, active });
});
