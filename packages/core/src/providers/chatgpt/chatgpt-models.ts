import type { ModelInfo } from "@velmora/protocol/models";
import { arr, num, rec, str } from "../../loose-values.ts";
import { listedModel } from "../known-models/listed-model.ts";
import { openaiCatalog } from "../known-models/model-catalog.ts";
import type { ListedModel, ProviderInstance } from "../model-adapter.ts";

/** What accounts usually have, for when their list can't be read. */
export const FALLBACK_MODELS = [
  "gpt-5.6-sol",
  "gpt-5.6-terra",
  "gpt-5.6-luna",
  "gpt-5.5",
  "gpt-5.4",
  "gpt-5.4-mini",
] as const;

const LAST = 1_000_000;

type Entry = Readonly<Record<string, unknown>>;

/** An account's models, in the service's own order. */
export function chatgptModels(
  instance: ProviderInstance,
  answer: unknown,
  source: ModelInfo["source"] = "detected",
): ListedModel[] {
  const named = arr(rec(answer).models)
    .map(rec)
    .filter((entry) => str(entry.slug));
  const visible = named.filter(({ visibility }) => visibility === "list");
  return (visible.length > 0 ? visible : named)
    .toSorted((a, b) => (num(a.priority) ?? LAST) - (num(b.priority) ?? LAST))
    .map((entry) => chatgptModel(instance, entry, source));
}

function chatgptModel(
  instance: ProviderInstance,
  entry: Entry,
  source: ModelInfo["source"],
): ListedModel {
  const id = str(entry.slug) ?? "";
  const known = openaiCatalog(id);
  const levels = arr(entry.supported_reasoning_levels).flatMap(
    (level) => str(level) ?? str(rec(level).effort) ?? [],
  );
  return listedModel(instance, id, {
    displayName: str(entry.display_name) ?? known?.displayName ?? id,
    contextLength: num(entry.context_window) ?? known?.contextLength ?? 272_000,
    maxOutput: known?.maxOutput ?? 128_000,
    capabilities: known?.capabilities ?? {
      tools: "native",
      vision: true,
      pdf: false,
      reasoning: levels.length > 0 ? "effort" : "none",
      caching: true,
    },
    effortLevels: known?.effortLevels ?? levels,
    tier: "full",
    source: known ? "catalog" : source,
  });
}
