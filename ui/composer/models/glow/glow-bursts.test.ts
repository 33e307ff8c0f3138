/*
 * Checks where a new burst lands and how strong it may be, with fixed draws in place of chance.
 */
import { expect, test } from "vitest";
import { newBurst } from "./glow-bursts.ts";

test("bursts start beside the thumb, in the middle of the track", () => {
  for (const draw of [0, 0.5, 0.999]) {
    const { column, row, strength } = newBurst({ width: 100, height: 20 }, 9, 1, () => draw);
    // 100 pixels make 25 columns: draw 0 gives 25, held to 24, and 0.999 gives 24.001, rounded
    // down.
    expect(column).toBe(24);
    expect([1, 2, 3]).toContain(row);
    expect(strength).toBeLessThanOrEqual(1);
  }
});
