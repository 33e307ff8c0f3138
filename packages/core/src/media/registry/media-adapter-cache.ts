import { createHash } from "node:crypto";
import type { ImageProviderConfig } from "@velmora/protocol/images";
import type { Resolvers } from "../../secrets/interpolate.ts";
import type { ImageAdapter, ImageAdapterDeps, ImageInstance } from "../media-adapter.ts";
import { mediaInstance } from "./media-instance.ts";

export type CreateMediaAdapter = (instance: ImageInstance, deps: ImageAdapterDeps) => ImageAdapter;

/** A provider and the way to it: straight from here, or through its owner's computer. */
export interface ReachableMedia {
  readonly config: ImageProviderConfig;
  readonly deps: ImageAdapterDeps;
  /** Whose it is and where it runs: an adapter made for one way isn't used for another. */
  readonly route?: readonly string[];
  /** The owner's own key. Without this, the settings say which key it is. */
  readonly ownKey?: string | undefined;
}

/**
 * The adapter of each provider. One is kept until anything about its provider changes, a secret's
 * value included, since it may know things about its server that take time to learn.
 */
export class MediaAdapterCache {
  readonly #create: CreateMediaAdapter;
  readonly #resolvers: Resolvers;
  readonly #adapters = new Map<string, { readonly key: string; readonly adapter: ImageAdapter }>();

  constructor(create: CreateMediaAdapter, resolvers: Resolvers) {
    this.#create = create;
    this.#resolvers = resolvers;
  }

  async get({ config, deps, route = [], ownKey }: ReachableMedia): Promise<ImageAdapter> {
    const instance = await this.instance(config, ownKey);
    // Hashed, since the instance holds the provider's key.
    const key = createHash("sha256")
      .update(JSON.stringify([instance, ...route]))
      .digest("hex");
    const cached = this.#adapters.get(config.id);
    if (cached?.key === key) return cached.adapter;
    const adapter = this.#create(instance, deps);
    this.#adapters.set(config.id, { key, adapter });
    return adapter;
  }

  /** An adapter for one look at a draft, which nobody else gets. */
  async forDraft({ config, deps, ownKey }: ReachableMedia): Promise<DraftAdapter> {
    const instance = await this.instance(config, ownKey);
    return { adapter: this.#create(instance, deps), instance };
  }

  instance(config: ImageProviderConfig, key?: string): Promise<ImageInstance> {
    return mediaInstance(config, key, this.#resolvers);
  }

  forget(providerId: string): void {
    this.#adapters.delete(providerId);
  }
}

export interface DraftAdapter {
  readonly adapter: ImageAdapter;
  readonly instance: ImageInstance;
}
