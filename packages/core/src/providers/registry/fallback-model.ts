/*
 * Derives limits and capabilities from the provider's type alone and passes them through
 * `listedModel`, so a model id without a listing can still be described.
 */
import type { ProviderConfig } from "@velmora/protocol/settings";
import { listedModel } from "../known-models/listed-model.ts";
import { DEFAULT_CONTEXT } from "../known-models/model-catalog.ts";
import type { ListedModel } from "../model-adapter.ts";

/** What is assumed of a model that its provider never listed. */
export function fallbackModel(
  provider: Pick<ProviderConfig, "id" | "type">,
  modelId: string,
): ListedModel {
  const isAnthropic = provider.type === "anthropic";
  // For example, `openai` gets 200,000 tokens of context, vision and effort levels, but no pdf or
  // caching, which need `anthropic`.
  const isFrontier = isAnthropic || provider.type === "openai";
  return listedModel(provider, modelId, {
    displayName: modelId,
    contextLength: isFrontier ? 200_000 : DEFAULT_CONTEXT,
    maxOutput: isFrontier ? 32_000 : 8192,
    capabilities: {
      tools: "native",
      vision: isFrontier,
      pdf: isAnthropic,
      reasoning: isFrontier ? "effort" : "none",
      caching: isAnthropic,
    },
    source: "default",
  });
}
