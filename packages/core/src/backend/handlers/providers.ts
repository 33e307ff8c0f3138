import type { ProviderType } from "@velmora/protocol/models";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { modelOp } from "../error-wrappers.ts";
import type { HandlerFamily } from "../handler-family.ts";
import type { Services } from "../services.ts";

/** Their servers refuse everything without a key. */
const NEED_KEY: ReadonlySet<ProviderType> = new Set([
  "anthropic",
  "openai",
  "mistral",
  "mistral-vibe",
]);

export const providerHandlers: HandlerFamily = (services) => {
  const { providers, settings } = services;
  return {
    "providers.status": () => providers.statusList(),
    "providers.detect": () => providers.detect(),
    "providers.test": (draft) => providers.test(draft),

    "providers.save": (draft) => {
      const { id, type, name, apiKey, apiKeyFromEnv } = draft;
      const saved = settings.effective.providers.find((provider) => provider.id === id);
      if (NEED_KEY.has(type) && !apiKey && !apiKeyFromEnv && !saved?.apiKey) {
        throw appError("missing_key", `${name} needs an API key.`);
      }
      return modelOp(() => providers.save(draft));
    },

    "providers.remove": async ({ id }) => {
      const provider = settings.effective.providers.find((one) => one.id === id);
      if (provider) await letGo(services, provider);
      await providers.remove(id);
      return { ok: true };
    },

    "providers.refresh": ({ id }) => providers.refresh(id),
  };
};

/** Ends what other services keep for a provider: its sign-in, and its shares. */
async function letGo(
  { platform, chatGpt, copilot, claudeCode, shareHost, sharedLinks }: Services,
  { id, type }: { readonly id: string; readonly type: ProviderType },
): Promise<void> {
  if (type === "chatgpt") await chatGpt.signOut();
  if (type === "copilot") await copilot.signOut();
  // On a server, each person has a sign-in of their own there.
  if (type === "claude-code" && platform.surface === "desktop") await claudeCode.signOut(null);
  await shareHost.providerRemoved(id);
  if (type === "shared") await sharedLinks.remove(id);
}
