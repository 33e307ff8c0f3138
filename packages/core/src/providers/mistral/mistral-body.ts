/*
 * Builds the body of a chat request from the shared chat completions body, overriding the fields
 * in which Mistral differs. The reasoning kind among the model's facts decides which effort value
 * goes out, if any.
 */
import type { Effort } from "@velmora/protocol/models";
import { ALL_EFFORTS, clampEffort, providerEffort } from "../known-models/provider-efforts.ts";
import type { ChatRequest } from "../model-adapter.ts";
import { chatCompletionsBody } from "../openai-compatible/chat-completions-body.ts";
import type { MistralReasoning } from "./mistral-catalog.ts";
import type { MistralMessage } from "./mistral-messages.ts";

export function mistralBody(
  request: ChatRequest,
  messages: readonly MistralMessage[],
  reasoning: MistralReasoning,
): Record<string, unknown> {
  const { temperature, effort, queue } = request;
  // The overrides must follow the spread to win. JSON.stringify drops keys that are undefined, so
  // stream_options is not sent.
  return {
    ...chatCompletionsBody(request, messages),
    stream_options: undefined,
    // Our scale goes up to 2, the service's up to 1.5.
    temperature: temperature && Math.min(temperature, 1.5),
    reasoning_effort: reasoningEffort(reasoning, effort),
    prompt_cache_key: queue?.owner || undefined,
  };
}

function reasoningEffort(
  reasoning: MistralReasoning,
  effort: Effort | null | undefined,
): string | undefined {
  switch (reasoning.kind) {
    case "none":
      return undefined;
    case "toggle":
      // A null or missing effort goes out as an explicit "none"; "low" and "max" alike become
      // "high".
      return effort ? "high" : "none";
    case "levels":
      return effort
        ? clampEffort(providerEffort(effort), reasoning.levels, ALL_EFFORTS)
        : undefined;
  }
}
