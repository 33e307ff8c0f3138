/*
 * Merges an admin's override into a listed model, field by field, with the provider's value
 * wherever the override has none. The context length is settled first, since the prompt size is
 * worked out from it and the tier in turn from the prompt size.
 */
import { type ModelInfo, type PromptSize, tierOfSize } from "@velmora/protocol/models";
import type { ModelOverride } from "@velmora/protocol/settings";
import { promptSizeFor } from "../known-models/prompt-tier.ts";
import type { ListedModel } from "../model-adapter.ts";

/** These leave a model what its provider says it is. */
const NOT_ABOUT_THE_MODEL: readonly string[] = ["manual", "systemPrompt"];

/** A model as an admin wants it. */
export function applyOverrides(
  model: ListedModel,
  overrides: Readonly<Record<string, ModelOverride>>,
): ModelInfo {
  const override = overrides[model.ref] ?? {};
  const contextLength = override.contextLength ?? model.contextLength;
  const promptSizeAuto = promptSizeFor(model.modelId, model.tier, contextLength);
  // An explicit size comes first, then one derived from promptTier, then the automatic one. For a
  // model of 32,000 tokens with promptTier "full" that gives "standard", while promptSizeAuto
  // stays "light".
  const promptSize =
    override.promptSize ?? sizeOfOlderOverride(override, model, contextLength) ?? promptSizeAuto;
  const { temperature } = override;
  // What counts is that a field is present, not that it differs: { hidden: false } already makes
  // the source "override".
  const isChanged = Object.keys(override).some((field) => !NOT_ABOUT_THE_MODEL.includes(field));
  return {
    ...model,
    displayName: override.displayName ?? model.displayName,
    contextLength,
    maxOutput: override.maxOutputTokens ?? model.maxOutput,
    capabilities: {
      ...model.capabilities,
      tools: override.toolCalling ?? model.capabilities.tools,
      vision: override.vision ?? model.capabilities.vision,
    },
    tier: tierOfSize(promptSize),
    promptSize,
    promptSizeAuto,
    source: isChanged ? "override" : model.source,
    hidden: override.hidden ?? false,
    favorite: override.favorite ?? false,
    order: override.order ?? 1000,
    ...(temperature !== undefined && { temperature }),
  };
}

function sizeOfOlderOverride(
  { promptTier }: ModelOverride,
  { modelId }: ListedModel,
  contextLength: number,
): PromptSize | undefined {
  // Undefined lets the caller fall through to the automatic size.
  if (!promptTier) return undefined;
  return promptTier === "compact" ? "light" : promptSizeFor(modelId, promptTier, contextLength);
}
