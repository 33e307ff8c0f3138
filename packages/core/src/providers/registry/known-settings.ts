/** Of text or of media. */
interface Provider {
  readonly id: string;
}

interface CheckedSettings {
  readonly providers: readonly Provider[];
  readonly models: unknown;
}

export interface SettingsNews {
  /** Providers that are new or edited, by hand in the settings file too. */
  readonly changed: readonly string[];
  readonly removed: readonly string[];
  /** Defaults, aliases or overrides of models. */
  readonly models: boolean;
}

/** The settings of providers and models that were last acted on. */
export class KnownSettings {
  readonly #providers = new Map<string, string>();
  #models = "";

  /** What is new in the settings; from now on that is known. */
  update({ providers, models }: CheckedSettings): SettingsNews {
    const ids = new Set(providers.map(({ id }) => id));
    const removed = [...this.#providers.keys()].filter((id) => !ids.has(id));
    const changed = providers.filter((each) => this.#providers.get(each.id) !== keyOf(each));
    const modelsKey = JSON.stringify(models);
    const news = {
      changed: changed.map(({ id }) => id),
      removed,
      models: modelsKey !== this.#models,
    };
    for (const id of removed) this.#providers.delete(id);
    for (const provider of changed) this.expect(provider);
    this.#models = modelsKey;
    return news;
  }

  /** An edit that its author acts on: it will be no news. */
  expect(provider: Provider): void {
    this.#providers.set(provider.id, keyOf(provider));
  }

  expectRemoval(providerId: string): void {
    this.#providers.delete(providerId);
  }
}

/** The same whatever the order in which the fields were written. */
function keyOf(provider: Provider): string {
  return JSON.stringify(Object.entries(provider).sort(([a], [b]) => (a < b ? -1 : 1)));
}
