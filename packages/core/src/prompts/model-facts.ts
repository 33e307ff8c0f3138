/*
 * Gathers what a model is told about its own name, maker and provider. The maker is looked up by
 * id in an ordered list of patterns, and the provider's type is only a fallback for ids that match
 * none.
 */
import { type ModelInfo, PROVIDER_LABELS, type ProviderType } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";

/** What a model is told about itself. */
export interface ModelFacts {
  readonly name: string;
  readonly ref: string;
  /** Null when nobody can tell from the id. */
  readonly developer: string | null;
  /**
   * The provider's own name with its kind in brackets, just the kind when both are equal, or the
   * provider's id when no provider is given.
   */
  readonly servedBy: string;
}

export function modelFacts(
  model: Pick<ModelInfo, "ref" | "displayName" | "modelId" | "providerId">,
  provider?: Pick<ProviderConfig, "type" | "name"> | null,
): ModelFacts {
  const label = provider ? PROVIDER_LABELS[provider.type] : model.providerId;
  return {
    name: model.displayName,
    ref: model.ref,
    developer: modelDeveloper(model.modelId, provider?.type),
    servedBy: provider && provider.name !== label ? `${provider.name} (${label})` : label,
  };
}

/**
 * The id outranks the provider: a `claude` id behind an `openai` provider still gives Anthropic.
 * An unmatched id gets a developer only from the types `anthropic` and `openai`.
 */
export function modelDeveloper(modelId: string, providerType?: ProviderType): string | null {
  // DEVELOPERS is a const declared further down, so this must not be called while the module is
  // still loading. The patterns carry no `g` flag, which would make `test` remember its position
  // between calls.
  const known = DEVELOPERS.find(([pattern]) => pattern.test(modelId));
  if (known) return known[1];
  if (providerType === "anthropic") return "Anthropic";
  return providerType === "openai" ? "OpenAI" : null;
}

/**
 * The first pattern that matches decides: models made from another one, such as
 * `deepseek-r1-distill-llama`, carry both names.
 */
const DEVELOPERS: readonly (readonly [pattern: RegExp, developer: string])[] = [
  [/nemotron/i, "NVIDIA"],
  [/deepseek/i, "DeepSeek"],
  [/claude/i, "Anthropic"],
  [/gpt-oss/i, "OpenAI"],
  [/(^|[/_-])(gpt|chatgpt|codex|o[1-9])\b/i, "OpenAI"],
  [/(^|[/_-])(meta-)?(code)?llama(\d|[-:.]|$)/i, "Meta"],
  [/(^|[/_-])qw(en|q)/i, "Alibaba Cloud (Qwen team)"],
  [/(^|[/_-])gem(ma|ini)/i, "Google"],
  [/(^|[/_-])(mistral|mixtral|magistral|devstral|codestral|ministral|pixtral)/i, "Mistral AI"],
  [/(^|[/_-])phi[-\d]/i, "Microsoft"],
  [/(^|[/_-])granite/i, "IBM"],
  [/(^|[/_-])(command-r|c4ai|aya)/i, "Cohere"],
  [/(^|[/_-])(chat)?glm/i, "Zhipu AI"],
  [/(^|[/_-])kimi/i, "Moonshot AI"],
  [/(^|[/_-])olmo/i, "Ai2"],
  [/(^|[/_-])grok/i, "xAI"],
];
