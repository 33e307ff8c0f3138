/*
 * Checks with fake timers that a burst of requests gives one run at once and one more afterwards.
 */
import { afterEach, expect, test, vi } from "vitest";
import { atMostEvery } from "./at-most-every.ts";

afterEach(() => vi.useRealTimers());

test("many requests run at once, then rarely, and none is lost at the end", () => {
  vi.useFakeTimers();
  const run = vi.fn();
  const { request, cancel } = atMostEvery(50, run);
  request();
  expect(run).toHaveBeenCalledTimes(1);
  for (let index = 0; index < 10; index++) request();
  expect(run).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(500);
  expect(run).toHaveBeenCalledTimes(2);

  // The first request runs at once as the third call; the second is still due when cancelled.
  request();
  request();
  cancel();
  vi.advanceTimersByTime(500);
  expect(run).toHaveBeenCalledTimes(3);
});
