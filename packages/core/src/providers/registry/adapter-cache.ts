import type { ProviderConfig } from "@velmora/protocol/settings";
import type { Resolvers } from "../../secrets/interpolate.ts";
import type { AdapterDeps, ModelAdapter, ProviderInstance } from "../model-adapter.ts";
import type { RequestScheduler } from "../scheduler/request-scheduler.ts";
import { withPromptedTools } from "../tool-calls/prompted-tools.ts";
import { KeptAdapters } from "./kept-adapters.ts";
import { providerAccess } from "./provider-access.ts";
import { providerInstance } from "./provider-instance.ts";
import type { ReachableProvider } from "./reachable-provider.ts";

export type CreateAdapter = (
  instance: ProviderInstance,
  deps: AdapterDeps,
) => ModelAdapter | Promise<ModelAdapter>;

interface AdapterCacheDeps {
  readonly createAdapter: CreateAdapter;
  readonly scheduler: RequestScheduler;
  /** What the settings' references stand for. */
  readonly resolvers: Resolvers;
}

/** The adapter of each provider, whose requests wait for their turn at its server. */
export class AdapterCache {
  readonly #deps: AdapterCacheDeps;
  readonly #kept = new KeptAdapters<Promise<ModelAdapter>>();
  // What is made from an adapter goes with it.
  readonly #personal = new WeakMap<ModelAdapter, Map<string | null, Promise<ModelAdapter>>>();
  readonly #prompted = new WeakMap<ModelAdapter, ModelAdapter>();

  constructor(deps: AdapterCacheDeps) {
    this.#deps = deps;
  }

  async get(provider: ReachableProvider): Promise<ModelAdapter> {
    const { config, deps, server, limits, route = [] } = provider;
    const instance = await this.instance(config, await provider.ownKey?.());
    return this.#kept.get(config.id, [instance, ...route], async () => {
      const bare = await this.#deps.createAdapter(instance, deps);
      return this.#deps.scheduler.wrap(bare, server, limits);
    });
  }

  /** The adapter that acts for one person, where people have sign-ins of their own. */
  forPerson(adapter: ModelAdapter, userId: string | null): Promise<ModelAdapter> {
    if (!adapter.forUser) return Promise.resolve(adapter);
    const people = this.#personal.get(adapter) ?? new Map<string | null, Promise<ModelAdapter>>();
    this.#personal.set(adapter, people);
    const known = people.get(userId);
    if (known) return known;
    const made = adapter.forUser(userId);
    people.set(userId, made);
    made.catch(() => people.delete(userId));
    return made;
  }

  withPromptedTools(adapter: ModelAdapter): ModelAdapter {
    const known = this.#prompted.get(adapter);
    if (known) return known;
    const prompted = withPromptedTools(adapter);
    this.#prompted.set(adapter, prompted);
    return prompted;
  }

  /** An adapter for one look at a draft. It waits in no queue, and nobody else gets it. */
  async forDraft(config: ProviderConfig, deps: AdapterDeps, key?: string): Promise<ModelAdapter> {
    return this.#deps.createAdapter(await this.instance(config, key), deps);
  }

  /** @param key used as it is, in place of the configured reference */
  async instance(config: ProviderConfig, key?: string): Promise<ProviderInstance> {
    return providerInstance(config, await providerAccess(config, key, this.#deps.resolvers));
  }

  forget(providerId: string): void {
    this.#kept.forget(providerId);
  }
}
