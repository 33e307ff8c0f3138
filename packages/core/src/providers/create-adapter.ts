import { createClaudeCodeAdapter } from "../claude-code/claude-code-adapter.ts";
import { createAnthropicAdapter } from "./anthropic/anthropic-adapter.ts";
import { createChatGptAdapter } from "./chatgpt/chatgpt-adapter.ts";
import { createCopilotAdapter } from "./copilot/copilot-adapter.ts";
import { BlobOverlay } from "./images/blob-overlay.ts";
import { withImageLimits } from "./images/image-limits.ts";
import { IMAGE_POLICIES } from "./images/image-policies.ts";
import { createLlamaCppAdapter } from "./llamacpp/llamacpp-adapter.ts";
import { createMistralAdapter } from "./mistral/mistral-adapter.ts";
import type { AdapterDeps, ModelAdapter, ProviderInstance } from "./model-adapter.ts";
import { createOllamaAdapter } from "./ollama/ollama-adapter.ts";
import { createOpenAIAdapter } from "./openai/openai-adapter.ts";
import { createOpenAICompatibleAdapter } from "./openai-compatible/openai-compatible-adapter.ts";
import { createSharedAdapter } from "./shared-adapter.ts";

/** The adapter of a provider, which only sends images that the provider takes. */
export function createAdapter(instance: ProviderInstance, deps: AdapterDeps): ModelAdapter {
  const overlay = new BlobOverlay(deps.readBlob);
  const family = createFamilyAdapter(instance, { ...deps, readBlob: overlay.read });
  const limited = (adapter: ModelAdapter) =>
    withImageLimits(adapter, overlay, IMAGE_POLICIES[instance.type], deps.readBlob);
  const { forUser } = family;
  if (!forUser) return limited(family);
  return {
    ...limited(family),
    forUser: async (userId) => limited(await forUser.call(family, userId)),
  };
}

function createFamilyAdapter(instance: ProviderInstance, deps: AdapterDeps): ModelAdapter {
  switch (instance.type) {
    case "openai-compatible":
      return createOpenAICompatibleAdapter(instance, deps);
    case "ollama":
      return createOllamaAdapter(instance, deps);
    case "llamacpp":
      return createLlamaCppAdapter(instance, deps);
    case "anthropic":
      return createAnthropicAdapter(instance, deps);
    case "openai":
      return createOpenAIAdapter(instance, deps);
    case "chatgpt":
      return createChatGptAdapter(instance, deps);
    case "copilot":
      return createCopilotAdapter(instance, deps);
    case "claude-code":
      return createClaudeCodeAdapter(instance, deps);
    case "shared":
      return createSharedAdapter(instance, deps);
    case "mistral":
    case "mistral-vibe":
      return createMistralAdapter(instance, deps);
  }
}
