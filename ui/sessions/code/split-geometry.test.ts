/*
 * Checks the divider arithmetic with worked numbers.
 */
import { expect, test } from "vitest";
import { dividerLimits, resizeSharePair } from "./split-geometry.ts";

// 360 / 1000 is 0.36, while 360 / 600 would be 0.6 and is capped at half.
test("cells keep 360 pixels, or half of what there is", () => {
  expect(dividerLimits(1000, 1)).toEqual({ min: 0.36, max: 0.64 });
  expect(dividerLimits(600, 1)).toEqual({ min: 0.5, max: 0.5 });
});

// The pair holds 0.5, and 0.75 of that is 0.375.
test("a divider moves only the two cells beside it", () => {
  expect(resizeSharePair([0.25, 0.25, 0.5], 0, 0.75)).toEqual([0.375, 0.125, 0.5]);
});
