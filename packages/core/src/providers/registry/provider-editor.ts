import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { isPersonalProviderId } from "@velmora/protocol/models";
import type { ProviderDraft } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { isPersonalSecret } from "../../secrets/personal-secrets.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import type { SettingsService } from "../../settings/settings-service.ts";
import { withoutTrailingSlashes } from "../http/api-url.ts";
import type { KnownSettings } from "./known-settings.ts";

interface ProviderEditorDeps {
  readonly settings: Pick<SettingsService, "effective" | "set">;
  readonly secrets: Pick<SecretStore, "set" | "delete">;
  readonly known: KnownSettings;
  readonly isPersonal: (id: string) => boolean;
}

/** Writes an admin's changes to the list of providers. */
export class ProviderEditor {
  readonly #deps: ProviderEditorDeps;
  /** Each edit writes the whole list, so the next one has to see it. */
  readonly #edits = new KeyedQueue<"providers">();

  constructor(deps: ProviderEditorDeps) {
    this.#deps = deps;
  }

  /** @param key a new key; without one the provider keeps the one that it has */
  save(draft: ProviderDraft, key: string | undefined): Promise<ProviderConfig> {
    const { settings, secrets, known, isPersonal } = this.#deps;
    const { id, name } = draft;
    const keyId = keyIdOf(id);
    // Settings can't refer to a person's own secret, which the key would be taken for.
    if (isPersonalProviderId(id) || isPersonal(id) || isPersonalSecret(keyId)) {
      throw new Error(`"${id}" can't be a provider id: choose another.`);
    }
    return this.#edits.run("providers", async () => {
      if (key) {
        await secrets.set({ id: keyId, label: `${name} API key`, kind: "api_key", value: key });
      }
      const { providers } = settings.effective;
      const stored = providers.findIndex((each) => each.id === id);
      const apiKey = key ? `\${secret:${keyId}}` : providers[stored]?.apiKey;
      const config = configFrom(draft, apiKey);
      // The change of the settings comes back as news, which would check the provider once more.
      known.expect(config);
      await settings.set(
        "global",
        ["providers"],
        stored === -1 ? [...providers, config] : providers.with(stored, config),
      );
      return config;
    });
  }

  remove(id: string): Promise<void> {
    const { settings, secrets, known } = this.#deps;
    return this.#edits.run("providers", async () => {
      known.expectRemoval(id);
      const rest = settings.effective.providers.filter((each) => each.id !== id);
      await settings.set("global", ["providers"], rest);
      secrets.delete(keyIdOf(id));
    });
  }
}

const keyIdOf = (providerId: string) => `provider-${providerId}`;

function configFrom(draft: ProviderDraft, apiKey: string | undefined): ProviderConfig {
  const { id, type, name, baseUrl, headers, enabled } = draft;
  const { vramGiB, parallelRequests, modelsAtOnce } = draft;
  return {
    id,
    type,
    name,
    baseUrl: withoutTrailingSlashes(baseUrl),
    headers,
    enabled,
    ...(apiKey && { apiKey }),
    ...(vramGiB && { vramGiB }),
    ...(parallelRequests && { parallelRequests }),
    ...(modelsAtOnce && { modelsAtOnce }),
  };
}
