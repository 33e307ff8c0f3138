/*
 * Checks that requests made during a run collapse into a single further run, with promises that
 * the test ends by hand.
 */
import { expect, test, vi } from "vitest";
import { oneAtATime } from "./one-at-a-time.ts";

test("many requests during a run make one more, which begins after it", async () => {
  const ends: (() => void)[] = [];
  const ask = oneAtATime(() => new Promise<void>((resolve) => ends.push(resolve)), 0);
  // The first call starts a run at once; the other four only set the same flag.
  for (let count = 0; count < 5; count++) ask();
  expect(ends).toHaveLength(1);
  ends[0]?.();
  await vi.waitFor(() => expect(ends).toHaveLength(2));
  ends[1]?.();
  // Long enough for an unwanted third run to show itself.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(ends).toHaveLength(2);
  ask();
  expect(ends).toHaveLength(3);
});
