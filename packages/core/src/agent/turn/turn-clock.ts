import { setTimeout as timer } from "node:timers/promises";

/** Time and chance as a turn sees them. None of its timers keeps the process alive. */
export interface TurnClock {
  now(): number;
  /** A fraction from 0 up to, but not including, 1. */
  random(): number;
  /** Ends at once, without failing, when the signal fires. */
  sleep(ms: number, signal: AbortSignal): Promise<void>;
  /** Calls `tick` again and again, until the function that it answers is called. */
  every(ms: number, tick: () => void): () => void;
}

export const systemClock: TurnClock = {
  now: () => Date.now(),
  random: () => Math.random(),
  sleep: (ms, signal) =>
    timer(ms, undefined, { signal, ref: false }).catch((error: unknown) => {
      if (!signal.aborted) throw error;
    }),
  every: (ms, tick) => {
    const interval = setInterval(tick, ms).unref();
    return () => clearInterval(interval);
  },
};
