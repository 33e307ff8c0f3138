/*
 * Checks systemClock with real timers: a sleep resolves instead of failing, whether its signal
 * fires during the wait or before it, and an interval stays silent once ended.
 */
import { expect, test, vi } from "vitest";
import { systemClock } from "./clock.ts";

test("a wait ends at once with the run, a repeated call with its end", async () => {
  const stop = new AbortController();
  const waits = [1, 60_000].map((ms) => systemClock.sleep(ms, stop.signal));
  await waits[0];
  stop.abort();
  await Promise.all([...waits, systemClock.sleep(60_000, stop.signal)]);

  const tick = vi.fn();
  const end = systemClock.every(1, tick);
  await vi.waitUntil(() => tick.mock.calls.length > 1);
  end();
  const calls = tick.mock.calls.length;
  await systemClock.sleep(10, new AbortController().signal);
  expect(tick).toHaveBeenCalledTimes(calls);
});
