import { basicEffort } from "../known-models/provider-efforts.ts";
import type { ChatRequest, ToolDefinition } from "../model-adapter.ts";
import type { ModelWays } from "./model-ways.ts";

export function chatCompletionsBody(
  request: ChatRequest,
  messages: readonly object[],
  ways: ModelWays = {},
): Record<string, unknown> {
  const { model, maxOutputTokens, temperature, effort, toolChoice } = request;
  const { without = [], outputField = "max_tokens", mostOutput = maxOutputTokens } = ways;
  const tools = functionTools(request);
  return {
    model,
    messages,
    stream: true,
    stream_options: { include_usage: true },
    ...(outputField && { [outputField]: Math.min(maxOutputTokens, mostOutput) }),
    temperature,
    tools,
    tool_choice:
      tools && typeof toolChoice === "object"
        ? { type: "function", function: { name: toolChoice.name } }
        : undefined,
    reasoning_effort: effort ? basicEffort(effort) : undefined,
    ...Object.fromEntries(without.map((field) => [field, undefined])),
  };
}

/** The request's tools as most services take them; undefined where none may be called. */
export function functionTools({
  tools,
  toolChoice,
}: Pick<ChatRequest, "tools" | "toolChoice">): object[] | undefined {
  if (!tools?.length || toolChoice === "none") return undefined;
  return tools.map(({ name, description, inputSchema }: ToolDefinition) => ({
    type: "function",
    function: { name, description, parameters: inputSchema },
  }));
}
