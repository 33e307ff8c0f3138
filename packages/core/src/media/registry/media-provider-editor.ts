import { ImageProviderConfig, type ImageProviderDraft } from "@velmora/protocol/images";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { isPersonalProviderId } from "@velmora/protocol/models";
import { withoutTrailingSlashes } from "../../providers/http/api-url.ts";
import type { KnownSettings } from "../../providers/registry/known-settings.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import type { SettingsService } from "../../settings/settings-service.ts";

interface MediaProviderEditorDeps {
  readonly settings: Pick<SettingsService, "effective" | "set">;
  readonly secrets: Pick<SecretStore, "set" | "delete">;
  readonly known: KnownSettings;
  readonly isTextProvider: (id: string) => boolean;
}

/** Writes an admin's changes to the list of media providers. */
export class MediaProviderEditor {
  readonly #deps: MediaProviderEditorDeps;
  /** Each edit writes the whole list, so the next one has to see it. */
  readonly #edits = new KeyedQueue<"providers">();

  constructor(deps: MediaProviderEditorDeps) {
    this.#deps = deps;
  }

  /** @param key a new key; without one the provider keeps the one that it has */
  save(draft: ImageProviderDraft, key: string | undefined): Promise<ImageProviderConfig> {
    const { settings, secrets, known, isTextProvider } = this.#deps;
    const { id, name } = draft;
    return this.#edits.run("providers", async () => {
      if (isTextProvider(id)) {
        throw new Error(`"${id}" is already a text provider's id: choose another.`);
      }
      if (isPersonalProviderId(id)) {
        throw new Error(`"${id}" can't be a provider id: choose another.`);
      }
      if (key) {
        const label = `${name} API key`;
        await secrets.set({ id: keyIdOf(id), label, kind: "api_key", value: key });
      }
      const { imageProviders } = settings.effective;
      const stored = imageProviders.findIndex((each) => each.id === id);
      const apiKey = key ? `\${secret:${keyIdOf(id)}}` : imageProviders[stored]?.apiKey;
      const config = configFrom(draft, apiKey);
      // The change of the settings comes back as news, which would check the provider once more.
      known.expect(config);
      await settings.set(
        "global",
        ["imageProviders"],
        stored === -1 ? [...imageProviders, config] : imageProviders.with(stored, config),
      );
      return config;
    });
  }

  remove(id: string): Promise<void> {
    const { settings, secrets, known } = this.#deps;
    return this.#edits.run("providers", async () => {
      known.expectRemoval(id);
      const rest = settings.effective.imageProviders.filter((each) => each.id !== id);
      await settings.set("global", ["imageProviders"], rest);
      secrets.delete(keyIdOf(id));
    });
  }
}

const keyIdOf = (providerId: string) => `image-provider-${providerId}`;

/** Parsed, which drops what only drafts have and leaves it just as the settings will read it. */
function configFrom(
  { apiKey: _given, ...draft }: ImageProviderDraft,
  apiKey: string | undefined,
): ImageProviderConfig {
  const baseUrl = withoutTrailingSlashes(draft.baseUrl);
  return ImageProviderConfig.parse({ ...draft, baseUrl, ...(apiKey && { apiKey }) });
}
