import { createAnthropicAdapter } from "../anthropic/anthropic-adapter.ts";
import { anthropicModel } from "../anthropic/anthropic-model.ts";
import type { AdapterDeps, ListedModel, ModelAdapter, ProviderInstance } from "../model-adapter.ts";
import { createOpenAIAdapter } from "../openai/openai-adapter.ts";
import { openaiModel } from "../openai/openai-model.ts";
import { modelFromMetadata } from "./model-from-metadata.ts";

const CLAUDE = /^claude-/;
/** The open ones of this maker go on with a word. */
const GPT = /^gpt-\d/;
/** Served in a format that no adapter speaks. */
const GEMINI = /^gemini-/;

/** Where the services for all makers lie, whichever of them was saved. */
export const zenRoot = (baseUrl: string) => baseUrl.replace(/\/openai(?:\/v\d+)?\/*$/i, "");

/** OpenCode Zen serves the models of each maker as that maker does, and the open ones alike. */
export function zenAdapters(
  instance: ProviderInstance,
  deps: Pick<AdapterDeps, "fetch" | "readBlob">,
): (model: string) => ModelAdapter | undefined {
  const at = (maker: string) => ({ ...instance, baseUrl: `${zenRoot(instance.baseUrl)}/${maker}` });
  const claude = createAnthropicAdapter(at("anthropic"), deps);
  const gpt = createOpenAIAdapter(at("openai"), deps);
  return (model) => {
    if (CLAUDE.test(model)) return claude;
    return GPT.test(model) ? gpt : undefined;
  };
}

/** Its list tells little more than names. */
export function zenModel(
  instance: ProviderInstance,
  id: string,
  entry: unknown,
): ListedModel | null {
  if (GEMINI.test(id)) return null;
  if (CLAUDE.test(id)) return anthropicModel(instance, { id }) ?? null;
  if (GPT.test(id)) return openaiModel(instance, id) ?? null;
  return modelFromMetadata(instance, entry);
}
