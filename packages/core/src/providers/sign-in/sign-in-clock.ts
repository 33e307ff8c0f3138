import { setTimeout as timer } from "node:timers/promises";

/** Time as sign-ins see it. None of its timers keeps the process alive. */
export interface SignInClock {
  now(): number;
  /** Ends at once, without failing, when the signal fires. */
  sleep(ms: number, signal: AbortSignal): Promise<void>;
}

export const systemClock: SignInClock = {
  now: () => Date.now(),
  sleep: (ms, signal) =>
    timer(ms, undefined, { signal, ref: false }).catch((error: unknown) => {
      if (!signal.aborted) throw error;
    }),
};
