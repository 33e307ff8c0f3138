/*
 * Ties one provider instance to Mistral's model list, health probe and chat stream. Listing the
 * models fills a map of facts by id, and each streamed request looks its model up there to learn
 * how reasoning and PDFs are to be sent. That map and the set of unreadable images live as long as
 * the adapter, so what one call learns serves the later ones.
 */
import { guardStream } from "../guard-stream.ts";
import { apiUrl } from "../http/api-url.ts";
import { bearer, jsonHeaders, probe, requestJson } from "../http/provider-request.ts";
import type { AdapterDeps, ModelAdapter, ProviderInstance } from "../model-adapter.ts";
import { factsOfUnlisted, type MistralModelFacts, mistralModels } from "./mistral-models.ts";
import { runMistral } from "./run-mistral.ts";
import { vibeBudget } from "./vibe-budget.ts";

/** For Mistral's API, with a key of its own or with that of a Mistral Vibe subscription. */
export function createMistralAdapter(instance: ProviderInstance, deps: AdapterDeps): ModelAdapter {
  const modelsUrl = apiUrl(instance.baseUrl, "/v1/models");
  const headers = jsonHeaders(instance, bearer(instance));
  const listedFacts = new Map<string, MistralModelFacts>();
  const unreadable = new Set<string>();
  return {
    type: instance.type,
    listModels: async (signal) => {
      const answer = await requestJson(deps, instance, modelsUrl, { headers, signal });
      const models = mistralModels(instance, answer, Date.now());
      for (const { model, aliases, facts } of models) {
        for (const id of [model.modelId, ...aliases]) listedFacts.set(id, facts);
      }
      return models.map(({ model }) => model);
    },
    health: (signal) => probe(deps, instance, modelsUrl, headers, signal),
    stream: (request) => {
      // Streaming works without a listing before it: an id that listModels has not stored gets its
      // facts from the catalog alone.
      const facts = listedFacts.get(request.model) ?? factsOfUnlisted(request.model);
      const run = { instance, deps, facts, unreadable };
      return guardStream(request, instance, () => runMistral(run, request));
    },
    ...(instance.type === "mistral-vibe" && {
      planUsage: (signal: AbortSignal) => vibeBudget(instance, deps, signal),
    }),
  };
}
