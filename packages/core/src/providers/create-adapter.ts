/*
 * Turns a provider's configuration into an adapter whose images are kept within that provider's
 * policy. The type picks a loader, the loaded factory builds the family's adapter, and
 * withImageLimits wraps it. Both sides share one BlobOverlay: the wrapper receives it, and the
 * family reads its blobs through it.
 */
import type { ProviderType } from "@velmora/protocol/models";
import { BlobOverlay } from "./images/blob-overlay.ts";
import { withImageLimits } from "./images/image-limits.ts";
import { imagePolicyOf } from "./images/image-policies.ts";
import type { AdapterDeps, ModelAdapter, ProviderInstance } from "./model-adapter.ts";

type CreateAdapter = (instance: ProviderInstance, deps: AdapterDeps) => ModelAdapter;

/** Loaded for the first provider of their kind: most people have one or two. */
const FAMILIES: Readonly<Record<ProviderType, () => Promise<CreateAdapter>>> = {
  "openai-compatible": async () =>
    (await import("./openai-compatible/openai-compatible-adapter.ts"))
      .createOpenAICompatibleAdapter,
  ollama: async () => (await import("./ollama/ollama-adapter.ts")).createOllamaAdapter,
  llamacpp: async () => (await import("./llamacpp/llamacpp-adapter.ts")).createLlamaCppAdapter,
  anthropic: async () => (await import("./anthropic/anthropic-adapter.ts")).createAnthropicAdapter,
  openai: async () => (await import("./openai/openai-adapter.ts")).createOpenAIAdapter,
  chatgpt: async () => (await import("./chatgpt/chatgpt-adapter.ts")).createChatGptAdapter,
  copilot: async () => (await import("./copilot/copilot-adapter.ts")).createCopilotAdapter,
  "claude-code": async () =>
    (await import("../claude-code/claude-code-adapter.ts")).createClaudeCodeAdapter,
  shared: async () => (await import("./shared-adapter.ts")).createSharedAdapter,
  mistral: async () => (await import("./mistral/mistral-adapter.ts")).createMistralAdapter,
  "mistral-vibe": async () => (await import("./mistral/mistral-adapter.ts")).createMistralAdapter,
};

/** The adapter of a provider, which only sends images that the provider takes. */
export async function createAdapter(
  instance: ProviderInstance,
  deps: AdapterDeps,
): Promise<ModelAdapter> {
  // The import runs before anything is built, so a module that fails to load rejects createAdapter
  // itself.
  const createFamilyAdapter = await FAMILIES[instance.type]();
  const overlay = new BlobOverlay(deps.readBlob);
  // Only the family reads through the overlay. The wrapper gets the plain deps.readBlob beside it,
  // so the two readers must not be swapped.
  const family = createFamilyAdapter(instance, { ...deps, readBlob: overlay.read });
  const limited = (adapter: ModelAdapter) =>
    withImageLimits(adapter, overlay, imagePolicyOf(instance), deps.readBlob);
  const { forUser } = family;
  // Without forUser the result has none either, so its presence still tells what the family can
  // do.
  if (!forUser) return limited(family);
  return {
    ...limited(family),
    // The method was taken off its object, so call gives it back its this. The adapter for a user
    // is a new one and has to be wrapped again, or its images would skip the policy.
    forUser: async (userId) => limited(await forUser.call(family, userId)),
  };
}
