import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import { HeldClock } from "../scripted-clock.ts";
import { Limiter } from "./limiter.ts";

const never = new AbortController().signal;

function trialLimiter(maxInFlight: number, random = 0) {
  const held = new HeldClock();
  const clock = Object.assign(held, { random: () => random, timeout: AbortSignal.timeout });
  const limiter = new Limiter(clock, maxInFlight);
  const started: string[] = [];
  const ends = new Map<string, () => void>();
  /** A request that runs until its end is called. */
  const run = (name: string, family = name, signal = never) =>
    limiter.run(family, 4_000, signal, () => {
      started.push(name);
      return new Promise<void>((end) => ends.set(name, end));
    });
  return { clock, limiter, started, ends, run };
}

test("requests to one family line up, each a gap and some luck after the one before", async () => {
  const { clock, limiter, started, run } = trialLimiter(9, 0.5);
  for (const name of ["a", "b", "c"]) void run(name, "duck");
  void run("other");
  await setImmediate();
  expect(started).toEqual(["a", "other"]);
  expect(limiter.waitFor("duck")).toBe(3 * 4_700);
  clock.pass(4_699);
  await setImmediate();
  expect(started).toHaveLength(2);
  clock.pass(1);
  await setImmediate();
  expect(started).toEqual(["a", "other", "b"]);
});

test("a cancelled request leaves its place to the next, even in the moment when it gets one", async () => {
  const { started, ends, run } = trialLimiter(1);
  const stop = new AbortController();
  void run("first");
  const second = run("second", "second", stop.signal);
  void run("third");
  await setImmediate();
  stop.abort(new Error("Stopped."));
  ends.get("first")?.();
  await expect(second).rejects.toThrow("Stopped.");
  await setImmediate();
  expect(started).toEqual(["first", "third"]);
});
