import { presetOf } from "@velmora/protocol/provider-presets";
import { arr, rec, str } from "../../loose-values.ts";
import { apiUrl, rootUrl } from "../http/api-url.ts";
import { bearer, jsonHeaders, probe, requestJson } from "../http/provider-request.ts";
import type { AdapterDeps, ModelAdapter, ProviderInstance } from "../model-adapter.ts";
import { isLocalServer } from "../model-server.ts";
import { streamChatCompletions } from "./chat-completions.ts";
import { type LmStudioModel, lmStudioModels, withLmStudioFacts } from "./lm-studio.ts";
import { modelFromMetadata } from "./model-from-metadata.ts";
import { zenAdapters, zenModel, zenRoot } from "./opencode-zen.ts";
import { OPENROUTER_ATTRIBUTION } from "./openrouter-attribution.ts";

/** For every server, hosted or local, that speaks Chat Completions. */
export function createOpenAICompatibleAdapter(
  instance: ProviderInstance,
  deps: AdapterDeps,
): ModelAdapter {
  const { baseUrl } = instance;
  const url = apiUrl(baseUrl, "/v1/chat/completions");
  const headers = () => requestHeaders(instance);
  const config = { instance, deps, url, headers, ways: new Map() };
  const isZen = presetOf(baseUrl) === "opencode-zen";
  const makerOf = isZen ? zenAdapters(instance, deps) : () => undefined;

  /** LM Studio tells more of its models in a list of its own. */
  const lmStudioFacts = async (signal?: AbortSignal): Promise<readonly LmStudioModel[]> => {
    if (!isLocalServer(baseUrl)) return [];
    const listUrl = rootUrl(baseUrl, "/api/v1/models");
    const options = { headers: headers(), signal };
    const answer = await requestJson(deps, instance, listUrl, options).catch(() => null);
    return lmStudioModels(answer) ?? [];
  };

  return {
    type: instance.type,
    listModels: async (signal) => {
      const [answer, facts] = await Promise.all([
        requestJson(deps, instance, modelsUrlOf(baseUrl), { headers: headers(), signal }),
        lmStudioFacts(signal),
      ]);
      return arr(rec(answer).data)
        .map((entry) => withLmStudioFacts(entry, facts))
        .flatMap((entry) => {
          const id = str(rec(entry).id) ?? "";
          const model = isZen ? zenModel(instance, id, entry) : modelFromMetadata(instance, entry);
          return model ?? [];
        });
    },
    health: (signal) => probe(deps, instance, modelsUrlOf(baseUrl), headers(), signal),
    stream: (request) =>
      makerOf(request.model)?.stream(request) ?? streamChatCompletions(config, request),
  };
}

function requestHeaders(instance: ProviderInstance): Record<string, string> {
  const attribution = presetOf(instance.baseUrl) === "openrouter" ? OPENROUTER_ATTRIBUTION : {};
  const configured = { ...attribution, ...instance.headers };
  return jsonHeaders({ headers: configured }, bearer(instance));
}

function modelsUrlOf(baseUrl: string): string {
  // OpenCode Zen lists the models of all makers beside them.
  const isZen = presetOf(baseUrl) === "opencode-zen";
  return apiUrl(isZen ? zenRoot(baseUrl) : baseUrl, "/v1/models");
}
