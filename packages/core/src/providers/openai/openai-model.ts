import { listedModel } from "../known-models/listed-model.ts";
import { openaiCatalog } from "../known-models/model-catalog.ts";
import type { ListedModel, ProviderInstance } from "../model-adapter.ts";

const CHAT = /^(?:gpt-|chatgpt-|o\d)/;
const NOT_CHAT =
  /audio|realtime|transcribe|tts|image|search|embedding|instruct|moderation|computer-use/;

/** The service lists nothing but ids, and models of every kind. */
export function openaiModel(instance: ProviderInstance, id: string): ListedModel | undefined {
  if (!CHAT.test(id) || NOT_CHAT.test(id)) return undefined;
  const known = openaiCatalog(id);
  if (known) return listedModel(instance, id, { ...known, source: "catalog" });
  return listedModel(instance, id, {
    displayName: id,
    contextLength: 128_000,
    maxOutput: 16_384,
    capabilities: { tools: "native", vision: false, pdf: false, reasoning: "none", caching: true },
    source: "default",
  });
}
