import type { PlanUsage } from "@velmora/protocol/models";
import type { Clock } from "../../clock.ts";
import type { ModelAdapter } from "../model-adapter.ts";

const KEPT_MS = 30_000;
const TIMEOUT_MS = 10_000;

/** How much of each plan is used. Many windows ask at once, so an answer serves for a while. */
export class PlanReadings {
  readonly #clock: Clock;
  readonly #readings = new Map<string, { at: number; usage: Promise<PlanUsage | null> }>();

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  read(providerId: string, adapter: () => Promise<ModelAdapter>): Promise<PlanUsage | null> {
    const now = this.#clock.now();
    const known = this.#readings.get(providerId);
    if (known && now - known.at < KEPT_MS) return known.usage;
    // An adapter without plans, and one that can't say, have no usage to show.
    const usage = adapter()
      .then((made) => made.planUsage?.(this.#clock.timeout(TIMEOUT_MS)) ?? null)
      .catch(() => null);
    this.#readings.set(providerId, { at: now, usage });
    return usage;
  }
}
