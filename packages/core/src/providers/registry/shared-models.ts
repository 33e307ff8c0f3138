/*
 * Joins the models that the providers have listed with those that the settings add by hand, and
 * lays the settings over both. `list` takes the enabled providers' models through that one path,
 * marks those of unreachable providers and sorts the lot, while `listed` and `unlisted` answer for
 * a single model in the same way. Nothing is kept between calls: settings and cache are read each
 * time, so a changed setting shows at the next call.
 */
import { type ModelInfo, parseModelRef } from "@velmora/protocol/models";
import { presetOf } from "@velmora/protocol/provider-presets";
import type { ProviderConfig, SettingsSchema } from "@velmora/protocol/settings";
import type { ListedModel } from "../model-adapter.ts";
import { applyOverrides } from "./apply-overrides.ts";
import { byPlace } from "./by-place.ts";
import { calculated } from "./context-calculation.ts";
import { fallbackModel } from "./fallback-model.ts";
import type { ModelCache } from "./model-cache.ts";

interface SharedModelsDeps {
  readonly settings: () => Pick<SettingsSchema, "providers" | "models">;
  readonly cache: ModelCache<ListedModel>;
  readonly isUnreachable: (config: ProviderConfig) => boolean;
}

/** The models of the configured providers, as the settings want them. */
export class SharedModels {
  readonly #deps: SharedModelsDeps;

  constructor(deps: SharedModelsDeps) {
    this.#deps = deps;
  }

  /** In the order in which people see them. */
  list(): ModelInfo[] {
    const { settings, cache, isUnreachable } = this.#deps;
    const { providers, models } = settings();
    const enabled = new Map(
      providers.filter((each) => each.enabled).map((each) => [each.id, each]),
    );
    const away = new Set(providers.filter(isUnreachable).map(({ id }) => id));
    const chosen = chosenRefs(models);

    const listed = cache.of([...enabled.keys()]);
    // A model added by hand that its provider lists as well is taken from the cache alone, so that
    // its ref doesn't appear twice.
    const refs = new Set(listed.map(({ ref }) => ref));
    const added = Object.entries(models.overrides).flatMap(([ref, { manual }]) => {
      const parsed = manual && !refs.has(ref) ? parseModelRef(ref) : null;
      const provider = parsed && enabled.get(parsed.providerId);
      return provider ? [this.#unlisted(provider, parsed.modelId)] : [];
    });
    // Availability is set after the overrides, so no override can make a model of an unreachable
    // provider look available.
    return [...listed, ...added]
      .flatMap((model) => {
        const provider = enabled.get(model.providerId);
        return provider ? [this.#configured(model, provider, chosen)] : [];
      })
      .map((model) => (away.has(model.providerId) ? { ...model, available: false } : model))
      .sort(byPlace);
  }

  /** Undefined for a model that its provider hasn't listed. */
  listed(provider: ProviderConfig, modelId: string): ModelInfo | undefined {
    const model = this.#deps.cache.find(provider.id, modelId);
    return model && this.#configured(model, provider);
  }

  /** What is assumed of a model that its provider may have all the same. */
  unlisted(provider: ProviderConfig, modelId: string): ModelInfo {
    return this.#configured(this.#unlisted(provider, modelId), provider);
  }

  #unlisted(provider: ProviderConfig, modelId: string): ListedModel {
    const model = fallbackModel(provider, modelId);
    const { manual } = this.#deps.settings().models.overrides[model.ref] ?? {};
    return manual ? { ...model, manual } : model;
  }

  /**
   * `list` passes `chosen` in, so that the set is built once and not again for every model.
   */
  #configured(
    model: ListedModel,
    provider: ProviderConfig,
    chosen: ReadonlySet<string> = chosenRefs(this.#deps.settings().models),
  ): ModelInfo {
    const { overrides } = this.#deps.settings().models;
    const info = applyOverrides(calculated(model, provider), overrides);
    // A `hidden` in the overrides wins, whether true or false: only when it is undefined does the
    // rule below decide.
    if (overrides[model.ref]?.hidden !== undefined || presetOf(provider.baseUrl) !== "openrouter") {
      return info;
    }
    // It lists hundreds of models: those that nobody picked would bury the others.
    return { ...info, hidden: !(info.favorite || info.manual || chosen.has(info.ref)) };
  }
}

/**
 * The targets of the aliases count, not their names: an alias "fast" for "p/x" puts "p/x" in the
 * set.
 */
function chosenRefs({ defaults, aliases }: SettingsSchema["models"]): ReadonlySet<string> {
  return new Set([...Object.values(defaults), ...Object.values(aliases)]);
}
