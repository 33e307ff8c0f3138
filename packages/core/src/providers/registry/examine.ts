import type { ProviderStatus } from "@velmora/protocol/models";
import type { Clock } from "../../clock.ts";
import type { HealthResult } from "../model-adapter.ts";
import { unwell } from "../unwell.ts";
import { checkError } from "./check-error.ts";

export const HEALTH_TIMEOUT_MS = 6000;

interface Examination<Adapter, Found> {
  readonly baseUrl: string;
  readonly adapter: () => Promise<Adapter>;
  /** What is asked of a provider that is well. When this fails, the provider isn't. */
  readonly discover: (adapter: Adapter, signal: AbortSignal) => Promise<Found>;
  /** For all that is discovered. */
  readonly timeoutMs: number;
  readonly clock: Clock;
}

interface Examined<Found> {
  readonly health: HealthResult;
  readonly found?: Found;
}

/** How a provider of text or of media is, and what it has. Never fails. */
export async function examine<
  Adapter extends { health(signal: AbortSignal): Promise<HealthResult> },
  Found,
>(examination: Examination<Adapter, Found>): Promise<Examined<Found>> {
  const { baseUrl, discover, clock } = examination;
  let timeoutMs = HEALTH_TIMEOUT_MS;
  try {
    const adapter = await examination.adapter();
    const health = await adapter.health(clock.timeout(timeoutMs));
    if (!health.ok) return { health };
    timeoutMs = examination.timeoutMs;
    return { health, found: await discover(adapter, clock.timeout(timeoutMs)) };
  } catch (failure) {
    return { health: unwell(checkError(failure, baseUrl, timeoutMs)) };
  }
}

export function providerStatus(
  providerId: string,
  health: HealthResult,
  modelCount: number,
  checkedAt: number,
): ProviderStatus {
  return { ...health, warnings: [...health.warnings], providerId, modelCount, checkedAt };
}
