/*
 * Builds the body of a streamed Ollama chat from the request, its converted messages and what is
 * known of the model. Whether and how the model thinks follows from the effort together with the
 * model's capabilities and levels.
 */
import type { Effort } from "@velmora/protocol/models";
import { DEFAULT_CONTEXT } from "../known-models/model-catalog.ts";
import { BASIC_EFFORTS, basicEffort, clampEffort } from "../known-models/provider-efforts.ts";
import type { ChatRequest } from "../model-adapter.ts";
import { functionTools } from "../openai-compatible/chat-completions-body.ts";
import type { OllamaMessage } from "./ollama-messages.ts";
import type { OllamaShowInfo } from "./show-info.ts";

export function ollamaBody(
  request: ChatRequest,
  messages: readonly OllamaMessage[],
  info: OllamaShowInfo | null,
): Record<string, unknown> {
  const { model, contextLength, maxOutputTokens, temperature, effort } = request;
  return {
    model,
    messages,
    stream: true,
    options: {
      num_ctx: contextLength ?? DEFAULT_CONTEXT,
      num_predict: maxOutputTokens,
      temperature,
    },
    tools: functionTools(request),
    think: thinkParam(effort, info),
  };
}

/** Undefined leaves the choice to the server, which refuses the field for some models. */
function thinkParam(
  effort: Effort | null | undefined,
  info: Pick<OllamaShowInfo, "capabilities" | "thinkLevels"> | null,
): boolean | string | undefined {
  const { capabilities = [], thinkLevels = [] } = info ?? {};
  const thinks = capabilities.includes("thinking");
  // An empty list means that the server didn't tell, so an effort still counts then; a filled list
  // without thinking rules it out.
  if (capabilities.length > 0 && !thinks) return undefined;
  const hasLevels = thinkLevels.length > 0;
  // Without an effort, a thinking model with no levels gets `false`, one with levels gets
  // undefined.
  if (!effort) return thinks && !hasLevels ? false : undefined;
  return hasLevels ? clampEffort(basicEffort(effort), thinkLevels, BASIC_EFFORTS) : true;
}
