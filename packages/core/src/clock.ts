import { setTimeout as timer } from "node:timers/promises";

/** Time as services see it. None of its timers keeps the process alive. */
export interface Clock {
  now(): number;
  /** Ends at once, without failing, when the signal fires. */
  sleep(ms: number, signal?: AbortSignal): Promise<void>;
  /** A signal that ends a request after so long. */
  timeout(ms: number): AbortSignal;
  /** Calls `tick` again and again, until the function that it answers is called. */
  every(ms: number, tick: () => void): () => void;
}

export const systemClock: Clock = {
  now: () => Date.now(),
  sleep: (ms, signal) =>
    timer(ms, undefined, { signal, ref: false }).catch((error: unknown) => {
      if (!signal?.aborted) throw error;
    }),
  timeout: (ms) => AbortSignal.timeout(ms),
  every: (ms, tick) => {
    const interval = setInterval(tick, ms).unref();
    return () => clearInterval(interval);
  },
};
