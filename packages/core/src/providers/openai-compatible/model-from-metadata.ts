import { presetOf } from "@velmora/protocol/provider-presets";
import { num, rec, str, strings } from "../../loose-values.ts";
import { listedModel } from "../known-models/listed-model.ts";
import { DEFAULT_CONTEXT } from "../known-models/model-catalog.ts";
import { modelKinds } from "../known-models/model-kinds.ts";
import { BASIC_EFFORTS } from "../known-models/provider-efforts.ts";
import type { ListedModel, ProviderInstance } from "../model-adapter.ts";

const NON_CHAT = /embed|whisper|tts|dall-e|moderation|rerank|transcri/i;

const DEFAULT_MAX_OUTPUT = 8192;

/** One entry of a models list; null for a model that doesn't chat. */
export function modelFromMetadata(instance: ProviderInstance, entry: unknown): ListedModel | null {
  const model = rec(entry);
  const id = str(model.id);
  const { inputs, chats } = modelKinds(entry);
  if (!id || NON_CHAT.test(id) || !chats) return null;
  const provider = rec(model.top_provider);
  const declared = firstCount(
    model.context_length,
    model.max_model_len,
    model.context_window,
    model.max_context_length,
    provider.context_length,
  );
  const contextLength = declared ?? DEFAULT_CONTEXT;
  const parameters = strings(model.supported_parameters);
  const reasons = parameters.includes("reasoning") || parameters.includes("reasoning_effort");
  const detected = declared !== undefined || inputs.length > 0 || parameters.length > 0;
  return listedModel(instance, id, {
    displayName: str(model.name) ?? id,
    contextLength,
    maxOutput:
      firstCount(provider.max_completion_tokens) ?? Math.min(contextLength, DEFAULT_MAX_OUTPUT),
    capabilities: {
      tools: toolSupport(instance, parameters),
      vision: inputs.includes("image"),
      pdf: inputs.includes("file"),
      reasoning: reasons ? "effort" : "none",
      caching: false,
    },
    source: detected ? "detected" : "default",
    ...(reasons && { effortLevels: [...BASIC_EFFORTS] }),
    ...(isFree(id, rec(model.pricing)) && { free: true }),
  });
}

function toolSupport(
  { baseUrl }: ProviderInstance,
  parameters: readonly string[],
): ListedModel["capabilities"]["tools"] {
  if (parameters.length === 0 || parameters.includes("tools")) return "native";
  // OpenRouter sends a request with tools only to endpoints that take them.
  return presetOf(baseUrl) === "openrouter" ? "none" : "prompted";
}

function isFree(id: string, { prompt, completion }: Readonly<Record<string, unknown>>): boolean {
  return id.endsWith(":free") || (prompt === "0" && completion === "0");
}

/** Some servers say 0 for what they don't know. */
function firstCount(...values: readonly unknown[]): number | undefined {
  return values.map(num).find((value) => value !== undefined && value > 0);
}
