import { setImmediate } from "node:timers/promises";
import type { Clock } from "./clock.ts";

/** For tests: a clock whose waits take no time, but pass it. */
export class ScriptedClock implements Clock {
  readonly waits: number[] = [];
  /** A request that may take so long is given up after a moment. */
  impatientAtMs = 0;
  #time = 1_800_000_000_000;
  readonly #ticks = new Set<() => void>();

  now = () => this.#time;
  sleep = async (ms: number) => {
    this.waits.push(ms);
    this.pass(ms);
    // Whoever waits in a loop lets the others go on.
    await setImmediate();
  };
  timeout = (ms: number) => AbortSignal.timeout(ms === this.impatientAtMs ? 50 : 5000);
  every = (_ms: number, tick: () => void) => {
    this.#ticks.add(tick);
    return () => this.#ticks.delete(tick);
  };

  pass(ms: number): void {
    this.#time += ms;
    for (const tick of this.#ticks) tick();
  }
}

/** For tests: a clock whose waits end only when the test lets the time pass. */
export class HeldClock implements Pick<Clock, "now" | "sleep"> {
  #time = Date.now();
  readonly #waits = new Set<{ readonly until: number; readonly end: () => void }>();

  now = () => this.#time;
  sleep = (ms: number, signal?: AbortSignal) =>
    new Promise<void>((end) => {
      this.#waits.add({ until: this.#time + ms, end });
      signal?.addEventListener("abort", () => end(), { once: true });
    });

  pass(ms: number): void {
    this.#time += ms;
    for (const { until, end } of this.#waits) if (until <= this.#time) end();
  }
}
