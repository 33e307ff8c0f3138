import type { ImageProviderConfig } from "@velmora/protocol/images";
import { KeptAdapters } from "../../providers/registry/kept-adapters.ts";
import { providerAccess } from "../../providers/registry/provider-access.ts";
import type { Resolvers } from "../../secrets/interpolate.ts";
import type { ImageAdapter, ImageAdapterDeps, ImageInstance } from "../media-adapter.ts";
import { mediaInstance } from "./media-instance.ts";

export type CreateMediaAdapter = (
  instance: ImageInstance,
  deps: ImageAdapterDeps,
) => ImageAdapter | Promise<ImageAdapter>;

/** A provider and the way to it: straight from here, or through its owner's computer. */
export interface ReachableMedia {
  readonly config: ImageProviderConfig;
  readonly deps: ImageAdapterDeps;
  /** Whose it is and where it runs: an adapter made for one way isn't used for another. */
  readonly route?: readonly string[];
  /** The owner's own key. Without this, the settings say which key it is. */
  readonly ownKey?: string | undefined;
}

/** The adapter of each media provider. */
export class MediaAdapterCache {
  readonly #create: CreateMediaAdapter;
  readonly #resolvers: Resolvers;
  readonly #kept = new KeptAdapters<ImageAdapter | Promise<ImageAdapter>>();

  constructor(create: CreateMediaAdapter, resolvers: Resolvers) {
    this.#create = create;
    this.#resolvers = resolvers;
  }

  async get({ config, deps, route = [], ownKey }: ReachableMedia): Promise<ImageAdapter> {
    const instance = await this.instance(config, ownKey);
    return this.#kept.get(config.id, [instance, ...route], () => this.#create(instance, deps));
  }

  /** An adapter for one look at a draft, which nobody else gets. */
  async forDraft({ config, deps, ownKey }: ReachableMedia): Promise<DraftAdapter> {
    const instance = await this.instance(config, ownKey);
    return { adapter: await this.#create(instance, deps), instance };
  }

  /** @param key used as it is, in place of the configured reference */
  async instance(config: ImageProviderConfig, key?: string): Promise<ImageInstance> {
    return mediaInstance(config, await providerAccess(config, key, this.#resolvers));
  }

  forget(providerId: string): void {
    this.#kept.forget(providerId);
  }
}

export interface DraftAdapter {
  readonly adapter: ImageAdapter;
  readonly instance: ImageInstance;
}
