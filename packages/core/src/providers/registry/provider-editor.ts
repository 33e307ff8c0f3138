import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { isPersonalProviderId } from "@velmora/protocol/models";
import { isPersonalSecret } from "@velmora/protocol/secret-ids";
import type { SecretStore } from "../../secrets/secret-store.ts";
import type { SettingsService } from "../../settings/settings-service.ts";
import type { KnownSettings } from "./known-settings.ts";

interface ProviderEditorDeps<Config> {
  readonly settings: Pick<SettingsService, "set">;
  /** The list in the settings, for text or for media, and where it stands there. */
  readonly providers: () => readonly Config[];
  readonly section: "providers" | "imageProviders";
  readonly secrets: Pick<SecretStore, "setFor" | "delete">;
  readonly keyIdOf: (providerId: string) => string;
  readonly known: KnownSettings;
}

/** Writes an admin's changes to a list of providers. */
export class ProviderEditor<Config extends { readonly id: string; readonly apiKey?: string }> {
  readonly #deps: ProviderEditorDeps<Config>;
  /** Each edit writes the whole list, so the next one has to see it. */
  readonly #edits = new KeyedQueue<"providers">();

  constructor(deps: ProviderEditorDeps<Config>) {
    this.#deps = deps;
  }

  /**
   * @param key a new key; without one the provider keeps the one that it has
   * @param configFrom makes what the settings will hold, with the reference to the key
   */
  async save(
    { id, name }: { readonly id: string; readonly name: string },
    key: string | undefined,
    configFrom: (apiKey: string | undefined) => Config,
  ): Promise<Config> {
    const { secrets, known } = this.#deps;
    const keyId = this.#deps.keyIdOf(id);
    // Settings can't refer to a person's own secret, which the key would be taken for.
    if (isPersonalProviderId(id) || isPersonalSecret(keyId)) throw unusableId(id);
    return this.#edits.run("providers", async () => {
      const providers = this.#deps.providers();
      const stored = providers.findIndex((each) => each.id === id);
      const config = configFrom(key ? `\${secret:${keyId}}` : providers[stored]?.apiKey);
      // The change of the settings comes back as news, which would check the provider once more.
      known.expect(config);
      const write = () =>
        this.#write(stored === -1 ? [...providers, config] : providers.with(stored, config));
      if (key) {
        const secret = {
          id: keyId,
          label: `${name} API key`,
          kind: "api_key",
          value: key,
        } as const;
        await secrets.setFor(secret, write);
      } else await write();
      return config;
    });
  }

  remove(id: string): Promise<void> {
    const { providers, secrets, keyIdOf, known } = this.#deps;
    return this.#edits.run("providers", async () => {
      known.expectRemoval(id);
      await this.#write(providers().filter((each) => each.id !== id));
      secrets.delete(keyIdOf(id));
    });
  }

  #write(providers: readonly Config[]): Promise<void> {
    return this.#deps.settings.set("global", [this.#deps.section], providers);
  }
}

export const unusableId = (id: string) =>
  new Error(`"${id}" can't be a provider id: choose another.`);
