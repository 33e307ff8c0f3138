/** Which system prompt a model gets when nobody chose one. */
import type { PromptSize, PromptTier, ProviderType } from "@velmora/protocol/models";
import { anthropicCatalog, openaiCatalog } from "./model-catalog.ts";

/** The smallest window for the standard prompt of a compact model. */
const STANDARD_MIN_CONTEXT = 64_000;

/** Models that follow the full prompt, by how their names begin. */
const FRONTIER: readonly RegExp[] = [
  /^deepseek-(?:v3|v4|r1|r2|chat|reasoner)/,
  /^kimi-k2/,
  /^qwen3(?:\.\d+)?-(?:coder-)?(?:480b|235b|max|plus)/,
  /^qwen3-coder-plus/,
  /^glm-(?:4\.[5-9]|5)(?!.*air)/,
  /^gpt-oss-120b/,
  /^gemini-[\d.]+-pro/,
  /^grok-[3-9]/,
  /^mistral-(?:large|medium|vibe-cli-latest)/,
  /^zai-glm-5/,
  /^claude-/,
];

/** The words by which makers name their small models. */
const ECONOMY =
  /(?:^|[-_.])(?:mini|nano|micro|haiku|flash|lite|small|tiny|air|instant|fast|luna)(?:$|[-_.])/;

export function tierFor(type: ProviderType, modelId: string): PromptTier {
  if (type === "anthropic" || type === "openai") return "full";
  const name = bareName(modelId);
  if (anthropicCatalog(name) || openaiCatalog(name)) return "full";
  return FRONTIER.some((pattern) => pattern.test(name)) ? "full" : "compact";
}

export function promptSizeFor(
  modelId: string,
  tier: PromptTier,
  contextLength: number,
): PromptSize {
  if (tier === "full") return "standard";
  const roomy = contextLength >= STANDARD_MIN_CONTEXT;
  return roomy && !ECONOMY.test(bareName(modelId)) ? "standard" : "light";
}

/** Without the maker's path, and with the variant that local servers put after a colon. */
function bareName(modelId: string): string {
  return modelId
    .slice(modelId.lastIndexOf("/") + 1)
    .toLowerCase()
    .replaceAll(":", "-");
}
