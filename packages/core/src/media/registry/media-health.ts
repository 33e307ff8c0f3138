import type { ProviderStatus } from "@velmora/protocol/models";
import type { Clock } from "../../clock.ts";
import { checkError } from "../../providers/registry/check-error.ts";
import { HEALTH_TIMEOUT_MS, providerStatus } from "../../providers/registry/provider-health.ts";
import { unwell } from "../../providers/unwell.ts";
import type { ImageAdapter, ListedMediaModel } from "../media-adapter.ts";
import type { MediaAdapterCache, ReachableMedia } from "./media-adapter-cache.ts";
import type { MediaModelCache } from "./media-model-cache.ts";

/** For listing models and reading workflows. */
export const LISTING_TIMEOUT_MS = 20_000;

interface MediaHealthDeps {
  readonly adapters: Pick<MediaAdapterCache, "get">;
  readonly models: MediaModelCache;
  /** False for a provider that was removed while it was being checked. */
  readonly exists: (providerId: string) => boolean;
  readonly clock: Clock;
}

/** How each media provider was at its last check. */
export class MediaHealth {
  readonly #deps: MediaHealthDeps;
  readonly #statuses = new Map<string, ProviderStatus>();

  constructor(deps: MediaHealthDeps) {
    this.#deps = deps;
  }

  /** Undefined for a provider that was never checked. */
  status(providerId: string): ProviderStatus | undefined {
    return this.#statuses.get(providerId);
  }

  forget(providerId: string): void {
    this.#statuses.delete(providerId);
  }

  /** Reads the models of a provider that is well; those of another one stay as they were known. */
  async check(provider: ReachableMedia): Promise<void> {
    const { id, baseUrl } = provider.config;
    const { adapters, models, exists, clock } = this.#deps;
    let timeoutMs = HEALTH_TIMEOUT_MS;
    let status: ProviderStatus;
    try {
      const adapter = await adapters.get(provider);
      const health = await adapter.health(clock.timeout(timeoutMs));
      let listed: ListedMediaModel[] = [];
      if (health.ok) {
        timeoutMs = LISTING_TIMEOUT_MS;
        listed = await adapter.listModels(clock.timeout(timeoutMs));
        if (exists(id)) models.replace(id, listed);
      }
      status = providerStatus(id, health, listed.length, clock.now());
    } catch (failure) {
      const error = checkError(failure, baseUrl, timeoutMs);
      status = providerStatus(id, unwell(error), 0, clock.now());
    }
    if (exists(id)) this.#statuses.set(id, status);
  }
}

/** Tries out a provider that somebody is about to save. Nothing of it is kept. */
export async function checkMediaDraft(
  { id, baseUrl }: { readonly id: string; readonly baseUrl: string },
  makeAdapter: () => Promise<ImageAdapter>,
  clock: Clock,
): Promise<{ readonly status: ProviderStatus; readonly models: readonly ListedMediaModel[] }> {
  let health = unwell("");
  let models: readonly ListedMediaModel[] = [];
  try {
    const adapter = await makeAdapter();
    health = await adapter.health(clock.timeout(HEALTH_TIMEOUT_MS));
    if (health.ok) {
      models = await adapter.listModels(clock.timeout(LISTING_TIMEOUT_MS)).catch(() => []);
    }
  } catch (failure) {
    health = unwell(checkError(failure, baseUrl, HEALTH_TIMEOUT_MS));
  }
  return { status: providerStatus(id, health, models.length, clock.now()), models };
}
