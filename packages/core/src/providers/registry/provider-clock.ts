import { setTimeout as timer } from "node:timers/promises";

/** Time as the checks of providers see it. None of its timers keeps the process alive. */
export interface ProviderClock {
  now(): number;
  sleep(ms: number): Promise<void>;
  /** A signal that ends a request after so long. */
  timeout(ms: number): AbortSignal;
  /** Calls `tick` again and again, until the function that it answers is called. */
  every(ms: number, tick: () => void): () => void;
}

export const systemClock: ProviderClock = {
  now: () => Date.now(),
  sleep: (ms) => timer(ms, undefined, { ref: false }),
  timeout: (ms) => AbortSignal.timeout(ms),
  every: (ms, tick) => {
    const interval = setInterval(tick, ms).unref();
    return () => clearInterval(interval);
  },
};
