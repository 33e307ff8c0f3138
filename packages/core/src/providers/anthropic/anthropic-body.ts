import type { CatalogEntry } from "../known-models/model-catalog.ts";
import { ALL_EFFORTS, clampEffort, providerEffort } from "../known-models/provider-efforts.ts";
import type { AdapterDeps, ChatRequest } from "../model-adapter.ts";
import {
  type AnthropicMessage,
  type Cacheable,
  isResult,
  isThinking,
  type TextBlock,
  toAnthropicMessages,
} from "./anthropic-messages.ts";
import { applyCacheControl } from "./cache-breakpoints.ts";
import { allowsSampling, usesBudgetThinking } from "./claude-version.ts";

/** What is known of how a model reasons. */
export type ModelHints = Pick<CatalogEntry, "capabilities" | "effortLevels">;

const BUDGETS = { low: 4000, medium: 10_000, high: 20_000, xhigh: 32_000, max: 48_000 } as const;
/** The smallest that the service takes; as much is left for the answer beside it. */
const MIN_BUDGET = 1024;

export interface AnthropicBodyOptions {
  readonly providerType: string;
  readonly readBlob: AdapterDeps["readBlob"];
  readonly hints: ModelHints | undefined;
  /** Whether the service may be told what to do with thinking that no longer fits. */
  readonly bindsThinking: boolean;
}

export async function buildAnthropicBody(
  request: ChatRequest,
  { providerType, readBlob, hints, bindsThinking }: AnthropicBodyOptions,
): Promise<Record<string, unknown>> {
  const { model, maxOutputTokens, temperature, toolChoice } = request;
  const system = request.system
    .filter(({ text }) => text.trim() !== "")
    .map(({ text, cache = false }) => ({ block: { type: "text", text } as TextBlock, cache }));
  const tools = (request.tools ?? []).map(
    ({ name, description, inputSchema }): Cacheable & Record<string, unknown> => ({
      name,
      description,
      input_schema: inputSchema,
    }),
  );
  const messages = await toAnthropicMessages(request.messages, providerType, readBlob);
  applyCacheControl({ system, tools, messages });
  const thinking = thinkingFields(request, hints, messages, bindsThinking);
  return {
    model,
    max_tokens: maxOutputTokens,
    system: system.length > 0 ? system.map(({ block }) => block) : undefined,
    tools: tools.length > 0 ? tools : undefined,
    tool_choice: tools.length > 0 && toolChoice === "none" ? { type: "none" } : undefined,
    messages,
    ...thinking,
    temperature: !thinking?.thinking && allowsSampling(model) ? upToOne(temperature) : undefined,
  };
}

/**
 * Thinking is signed together with all that stood before it. When the prompt, the tools or earlier
 * messages have changed, the service would refuse the whole conversation.
 */
const DROP_UNFIT = { prefix_mismatch_behavior: "drop_block" } as const;

/** Without this header the service doesn't know that field. */
export const BINDING_BETA = "thinking-binding-controls-2026-08-01";

type ProviderEffort = ReturnType<typeof providerEffort>;

/** Our scale goes up to 2, the service's up to 1. */
function upToOne(temperature: number | undefined): number | undefined {
  return temperature && Math.min(temperature, 1);
}

function thinkingFields(
  { model, effort, beside, maxOutputTokens }: ChatRequest,
  hints: ModelHints | undefined,
  messages: readonly AnthropicMessage[],
  bindsThinking: boolean,
): Record<string, unknown> | undefined {
  const fallback = usesBudgetThinking(model) ? "budget" : "effort";
  const reasoning = hints?.capabilities.reasoning ?? fallback;
  const takesLevel = reasoning !== "none" && reasoning !== "budget";
  const configOf = (level: ProviderEffort) => ({
    output_config: { effort: clampEffort(level, hints?.effortLevels, ALL_EFFORTS) },
  });
  if (beside && takesLevel) return configOf("low");
  if (!effort) return undefined;
  if (reasoning === "none") return undefined;
  const level = providerEffort(effort);
  if (takesLevel) {
    const thinking = { type: "adaptive", display: "summarized" };
    return {
      thinking: bindsThinking ? { ...thinking, block_binding: DROP_UNFIT } : thinking,
      ...configOf(level),
    };
  }
  const budget = Math.min(BUDGETS[level], maxOutputTokens - MIN_BUDGET);
  if (budget < MIN_BUDGET || startedWithoutThinking(messages)) return undefined;
  return { thinking: { type: "enabled", budget_tokens: budget } };
}

/**
 * Whether the model is to go on with a turn that began without its thinking: another model began it,
 * or thinking was off. The service then refuses a budget.
 */
function startedWithoutThinking(messages: readonly AnthropicMessage[]): boolean {
  if (!messages.at(-1)?.content.some(isResult)) return false;
  const asked = messages
    .slice(0, -1)
    .findLastIndex(({ role, content }) => role === "user" && !content.every(isResult));
  const [first] = messages[asked + 1]?.content ?? [];
  return first !== undefined && !isThinking(first);
}
