/*
 * Checks the window shapes by exact rectangles, insets and covered area.
 */
import { expect, test } from "vitest";
import { frameShape, roundedShape } from "./window-shapes.ts";

test("a rounded window is cut row by row", () => {
  // The radius of 12 is capped at 2, half the side; each row is then inset by 1, so all four merge
  // into one rectangle.
  expect(roundedShape(4, 4, 12)).toEqual([{ x: 1, y: 0, width: 2, height: 4 }]);
  const insets = roundedShape(300, 56, 12).map(({ x, height }) => [x, height]);
  const top = [9, 7, 5, 4, 3].map((inset) => [inset, 1]);
  const all = [...top, [2, 2], [1, 5], [0, 32], [1, 5], [2, 2], ...top.toReversed()];
  expect(insets).toEqual(all);
});

test("a frame covers its window's edges, once", () => {
  const area = frameShape(100, 50, 5).reduce((sum, one) => sum + one.width * one.height, 0);
  expect(area).toBe(100 * 50 - 90 * 40);
});
