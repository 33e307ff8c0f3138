/*
 * Steps a fake clock across the edge of a 100 ms window, then backwards.
 */
import { expect, test } from "vitest";
import { RecentTimes } from "./recent-times.ts";

test("what happened counts for a while, and no longer when the clock is set back", () => {
  let now = 1_000;
  const failures = new RecentTimes(100, () => now);
  failures.add("ada");
  now += 99;
  failures.add("ada");
  expect(failures.count("ada")).toBe(2);
  // At 1,100 the time 1,000 is exactly one window old and drops out; 1,099 still counts.
  now += 1;
  expect(failures.count("ada")).toBe(1);
  now -= 500;
  expect(failures.count("ada")).toBe(0);
});
