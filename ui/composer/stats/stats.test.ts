/*
 * Checks the two calculations behind the stats view: the comparison with books and the cells of
 * the activity grid.
 */
import { expect, test } from "vitest";
import { activityCells } from "./activity-grid.tsx";
import { tokenComparisonText } from "./token-comparison.ts";

// The amounts sit at the edges of the wording: 100 of 23,000 rounds to 0% but is told as 1%,
// 30,000 is a ratio of 1.3 and so below 1.5, and 46,000 is exactly 2, told without ".0".
test.each([
  [0, null],
  [100, "You’ve used about 1% of The Little Prince in tokens."],
  [30_000, "You’ve used about as many tokens as The Little Prince."],
  [46_000, "You’ve used ~2× more tokens than The Little Prince."],
  [300_000, "You’ve used ~2.4× more tokens than The Hobbit."],
  [60_000_000, "You’ve used about as many tokens as the Encyclopædia Britannica."],
])("%i tokens are told in books", (tokens, text) => {
  expect(tokenComparisonText(tokens)).toBe(text);
});

test("the grid begins with a Sunday and ends today, the busiest day strongest", () => {
  const saturday = new Date(2026, 0, 31, 8).getTime();
  const day = (name: string, messages: number) => ({ day: name, sessions: 1, messages });
  // The 99 messages lie before the first cell. If they counted, today's 8 would no longer reach
  // level 4.
  const cells = activityCells(
    [day("2026-01-31", 8), day("2026-01-30", 2), day("2025-01-01", 99)],
    saturday,
  );
  expect(cells).toHaveLength(182);
  expect(new Date(`${cells[0]?.key}T12:00`).getDay()).toBe(0);
  expect(cells.slice(-3).map(({ level }) => level)).toEqual([0, 1, 4]);
  expect(cells.at(-1)?.label).toMatch(/^1 session, 8 messages on ./);
  // One day later it's Sunday, and a new column begins with a single cell: 175 + 1.
  expect(activityCells([], saturday + 86_400_000)).toHaveLength(176);
});
