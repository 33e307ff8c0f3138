import type { Effort } from "@velmora/protocol/models";
import { openaiCatalog } from "../known-models/model-catalog.ts";
import { ALL_EFFORTS, clampEffort, providerEffort } from "../known-models/provider-efforts.ts";
import { systemText } from "../message-content.ts";
import type { ChatRequest } from "../model-adapter.ts";
import type { InputItem } from "./responses-input.ts";

/** Keeps nothing at the service, so the model's reasoning comes to us, encrypted, and goes back from here. */
export function buildResponsesBody(
  request: ChatRequest,
  input: readonly InputItem[],
): Record<string, unknown> {
  const { model, maxOutputTokens, temperature, effort, tools, toolChoice } = request;
  const known = openaiCatalog(model);
  const reasons = known ? known.capabilities.reasoning !== "none" : Boolean(effort);
  return {
    model,
    instructions: systemText(request.system) || undefined,
    input,
    stream: true,
    store: false,
    max_output_tokens: maxOutputTokens,
    ...(tools?.length && {
      tools: tools.map(({ name, description, inputSchema }) => ({
        type: "function",
        name,
        description,
        parameters: inputSchema,
        strict: false,
      })),
      tool_choice: wireToolChoice(toolChoice),
    }),
    ...(reasons && { include: ["reasoning.encrypted_content"] }),
    ...(reasons && effort && { reasoning: reasoningOf(effort, known?.effortLevels) }),
    // Models that reason refuse a temperature, and an unknown one may be such a model.
    temperature: known && !reasons ? temperature : undefined,
  };
}

function reasoningOf(effort: Effort, levels: readonly string[] | undefined): object {
  const level = providerEffort(effort);
  // A model that nobody knows may be one without the highest.
  const asked = level === "max" && !levels?.length ? "xhigh" : level;
  return { effort: clampEffort(asked, levels, ALL_EFFORTS), summary: "auto" };
}

function wireToolChoice(choice: ChatRequest["toolChoice"]): unknown {
  if (typeof choice === "object") return { type: "function", name: choice.name };
  return choice === "none" ? choice : undefined;
}
