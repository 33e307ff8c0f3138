/*
 * Pins down the rounding of both texts: elapsed time is cut down to whole seconds, while the
 * countdown is rounded up.
 */
import { expect, test } from "vitest";
import { formatTaskDuration, loopScheduleText } from "./task-duration.ts";

test("durations are told to the second", () => {
  // 123,400 ms are 123 whole seconds, and a negative duration counts as zero.
  expect([3_605_000, 123_400, 900, -5].map(formatTaskDuration)).toEqual([
    "1h 0m 5s",
    "2m 3s",
    "0s",
    "0s",
  ]);
});

test("a loop tells when it runs next, while it does", () => {
  const loop = { intervalMs: 300_000, runs: 1, nextAt: 61_001, waiting: false };
  // 61,001 less 1000 leaves 60,001 ms, which rounds up to 61 seconds.
  expect(loopScheduleText(loop, true, 1000)).toBe("Every 5m · 1 run · next in 1m 1s");
  expect(loopScheduleText({ ...loop, waiting: true }, true, 0)).toContain(
    "once the session is idle",
  );
  expect(loopScheduleText(loop, false, 0)).toBe("Every 5m · 1 run");
});
