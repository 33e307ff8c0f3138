import type { ProviderStatus } from "@velmora/protocol/models";
import type { Clock } from "../../clock.ts";
import type { HealthResult, ListedModel, ModelAdapter } from "../model-adapter.ts";
import { checkError } from "./check-error.ts";
import { DISCOVERY_TIMEOUT_MS, HEALTH_TIMEOUT_MS, providerStatus } from "./provider-health.ts";

/** Tries out a provider that somebody is about to save. Nothing of it is kept. */
export async function checkDraft(
  { id, baseUrl }: { readonly id: string; readonly baseUrl: string },
  makeAdapter: () => Promise<ModelAdapter>,
  clock: Clock,
): Promise<{ readonly status: ProviderStatus; readonly models: readonly ListedModel[] }> {
  let health: HealthResult;
  let models: readonly ListedModel[] = [];
  try {
    const adapter = await makeAdapter();
    health = await adapter.health(clock.timeout(HEALTH_TIMEOUT_MS));
    if (health.ok) {
      models = await adapter.listModels(clock.timeout(DISCOVERY_TIMEOUT_MS)).catch(() => []);
    }
  } catch (failure) {
    const error = checkError(failure, baseUrl, HEALTH_TIMEOUT_MS);
    health = { ok: false, latencyMs: null, warnings: [], error };
  }
  return { status: providerStatus(id, health, models.length, clock.now()), models };
}
