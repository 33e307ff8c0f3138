/*
 * Turns an entry of Ollama's model list, with what the server shows of that model, into a
 * `ListedModel`. The context length is settled first, because the output limit depends on it; the
 * record then carries either the figures for an estimate or the reason why there are none. A null
 * `info` is allowed throughout and leads to defaults.
 */
import { estimateContext } from "../known-models/context-estimator.ts";
import { listedModel } from "../known-models/listed-model.ts";
import { DEFAULT_CONTEXT } from "../known-models/model-catalog.ts";
import type { ListedModel, ProviderInstance } from "../model-adapter.ts";
import type { OllamaTag } from "./ollama-server.ts";
import type { OllamaShowInfo } from "./show-info.ts";

/**
 * Bounds the output of models with a long context; a context of 23040 is itself the limit.
 */
const MOST_OUTPUT = 32_768;

/** Whether the model writes replies; on servers that don't tell, all do. */
export function chats(info: OllamaShowInfo | null): boolean {
  const { capabilities = [] } = info ?? {};
  return capabilities.length === 0 || capabilities.includes("completion");
}

export function listedOllamaModel(
  instance: ProviderInstance,
  { name, size }: Pick<OllamaTag, "name" | "size">,
  info: OllamaShowInfo | null,
): ListedModel {
  const { capabilities = [], thinkLevels = [], hostBytes, contextMetadata: metadata } = info ?? {};
  const { vramGiB, parallelRequests, modelsAtOnce } = instance;
  const trained = info?.contextLength ?? DEFAULT_CONTEXT;
  const isRemote = info?.isRemote ?? false;
  // A function, so that nothing is estimated for remote models, which keep their full trained
  // length. Where no estimate comes back, the default bounds the trained length.
  const estimated = () =>
    estimateContext({
      vramGiB,
      parallelRequests,
      modelsAtOnce,
      modelBytes: size,
      hostBytes,
      metadata,
    }) ?? Math.min(trained, DEFAULT_CONTEXT);
  const contextLength = isRemote ? trained : estimated();
  // An empty list means that the server doesn't tell: tools then count as native, whereas a list
  // without `tools` makes them prompted.
  const isKnown = capabilities.length > 0;
  const thinks = capabilities.includes("thinking");
  return listedModel(instance, name, {
    displayName: name,
    contextLength,
    maxOutput: Math.min(contextLength, MOST_OUTPUT),
    ...(!isRemote &&
      (size && metadata
        ? { contextEstimate: { modelBytes: size, ...(hostBytes && { hostBytes }), metadata } }
        : { contextUnsized: unsized(info, size) })),
    capabilities: {
      tools: !isKnown || capabilities.includes("tools") ? "native" : "prompted",
      vision: capabilities.includes("vision"),
      pdf: false,
      reasoning: reasoningSupport(thinks, thinkLevels),
      caching: false,
    },
    source: isKnown ? "detected" : "default",
    ...(thinks && { effortLevels: [...thinkLevels] }),
  });
}

function unsized(
  info: OllamaShowInfo | null,
  size: number | undefined,
): NonNullable<ListedModel["contextUnsized"]> {
  // The order decides the reason: no details at all, then no size, and only then metadata that
  // couldn't be read.
  if (!info) return { reason: "metadata" };
  const { architecture } = info;
  return { reason: size ? "architecture" : "size", ...(architecture && { architecture }) };
}

function reasoningSupport(
  thinks: boolean,
  levels: readonly string[],
): ListedModel["capabilities"]["reasoning"] {
  if (!thinks) return "none";
  return levels.length > 0 ? "effort" : "toggle";
}
