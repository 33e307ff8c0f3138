import type { Clock } from "../clock.ts";
import { unlessAborted } from "../unless-aborted.ts";

export interface SearchClock extends Pick<Clock, "now" | "sleep" | "timeout"> {
  /** From 0 up to but excluding 1. */
  random(): number;
}

/** How much longer than the gap a family waits at most, so that requests don't look like clockwork. */
const JITTER = 0.35;

/** Spaces the requests to each family of engines, and runs only so many at once over all of them. */
export class Limiter {
  readonly #clock: SearchClock;
  readonly #maxInFlight: number;
  /** When the family's next request may start. */
  readonly #nextAt = new Map<string, number>();
  readonly #waiting = new Set<() => void>();
  #active = 0;

  constructor(clock: SearchClock, maxInFlight = 2) {
    this.#clock = clock;
    this.#maxInFlight = maxInFlight;
  }

  /** How long a request to the family would wait for its turn. */
  waitFor(family: string): number {
    return Math.max(0, (this.#nextAt.get(family) ?? 0) - this.#clock.now());
  }

  pause(family: string, ms: number): void {
    this.#nextAt.set(family, Math.max(this.#nextAt.get(family) ?? 0, this.#clock.now() + ms));
  }

  async run<Result>(
    family: string,
    gapMs: number,
    signal: AbortSignal,
    task: () => Promise<Result>,
  ): Promise<Result> {
    const waitMs = this.waitFor(family);
    const gap = Math.round(gapMs * (1 + JITTER * this.#clock.random()));
    // Reserved before the wait: who comes now lines up behind this request.
    this.#nextAt.set(family, this.#clock.now() + waitMs + gap);
    if (waitMs > 0) await this.#clock.sleep(waitMs, signal);
    signal.throwIfAborted();
    await this.#takeSlot(signal);
    try {
      return await task();
    } finally {
      this.#leaveSlot();
    }
  }

  async #takeSlot(signal: AbortSignal): Promise<void> {
    if (this.#active < this.#maxInFlight) {
      this.#active += 1;
      return;
    }
    const { promise: handedOver, resolve } = Promise.withResolvers<void>();
    this.#waiting.add(resolve);
    try {
      await unlessAborted(handedOver, signal);
    } catch (error) {
      // The request before may have been cancelled at the same moment, and left its slot to this one.
      if (!this.#waiting.delete(resolve)) this.#leaveSlot();
      throw error;
    }
  }

  #leaveSlot(): void {
    const [next] = this.#waiting;
    if (!next) {
      this.#active -= 1;
      return;
    }
    this.#waiting.delete(next);
    next();
  }
}
