/*
 * Tries a provider by letting examine build its adapter, ask for its health and list its models,
 * then sums the outcome up as a status with the number of models found. The adapter is passed as a
 * function, so building it is part of what examine runs.
 */
import type { ProviderStatus } from "@velmora/protocol/models";
import type { Clock } from "../../clock.ts";
import type { HealthResult } from "../model-adapter.ts";
import { examine, providerStatus } from "./examine.ts";

interface Adapter<Model> {
  health(signal: AbortSignal): Promise<HealthResult>;
  listModels(signal: AbortSignal): Promise<readonly Model[]>;
}

interface DraftCheck<Model> {
  readonly draft: { readonly id: string; readonly baseUrl: string };
  readonly adapter: () => Promise<Adapter<Model>>;
  /** For the list of its models. */
  readonly timeoutMs: number;
  readonly clock: Clock;
}

/** Tries out a provider that somebody is about to save. Nothing of it is kept. */
export async function checkDraft<Model>({
  draft: { id, baseUrl },
  adapter,
  timeoutMs,
  clock,
}: DraftCheck<Model>): Promise<{
  readonly status: ProviderStatus;
  readonly models: readonly Model[];
}> {
  const { health, found: models = [] } = await examine({
    baseUrl,
    adapter,
    // A list that fails counts as an empty one, so the health result alone tells whether the
    // provider works.
    discover: (each, signal) => each.listModels(signal).catch(() => []),
    timeoutMs,
    clock,
  });
  return { status: providerStatus(id, health, models.length, clock.now()), models };
}
