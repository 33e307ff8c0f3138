import type { ProviderStatus } from "@velmora/protocol/models";
import type { Clock } from "../../clock.ts";
import { examine, providerStatus } from "../../providers/registry/examine.ts";
import type { ModelCache } from "../../providers/registry/model-cache.ts";
import type { ListedMediaModel } from "../media-adapter.ts";
import type { MediaAdapterCache, ReachableMedia } from "./media-adapter-cache.ts";

/** For listing models and reading workflows. */
export const LISTING_TIMEOUT_MS = 20_000;

interface MediaHealthDeps {
  readonly adapters: Pick<MediaAdapterCache, "get">;
  readonly models: ModelCache<ListedMediaModel>;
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
    const { health, found = [] } = await examine({
      baseUrl,
      adapter: () => adapters.get(provider),
      discover: async (adapter, signal) => {
        const listed = await adapter.listModels(signal);
        if (exists(id)) models.replace(id, listed);
        return listed;
      },
      timeoutMs: LISTING_TIMEOUT_MS,
      clock,
    });
    if (exists(id)) this.#statuses.set(id, providerStatus(id, health, found.length, clock.now()));
  }
}
