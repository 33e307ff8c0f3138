import { presetOf } from "@velmora/protocol/provider-presets";
import { arr, rec, str } from "../../loose-values.ts";
import { apiUrl, rootUrl } from "../http/api-url.ts";
import { bearer, jsonHeaders, probe, requestJson } from "../http/provider-request.ts";
import type { AdapterDeps, ModelAdapter, ProviderInstance } from "../model-adapter.ts";
import { isLocalServer } from "../model-server.ts";
import { streamChatCompletions } from "./chat-completions.ts";
import { lmStudioIds, lmStudioModels } from "./lm-studio.ts";
import { modelFromMetadata } from "./model-from-metadata.ts";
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

  /** What LM Studio serves besides chat models; its common list doesn't tell them apart. */
  const decisionModels = async (signal?: AbortSignal): Promise<ReadonlySet<string>> => {
    if (!isLocalServer(baseUrl)) return new Set();
    const listUrl = rootUrl(baseUrl, "/api/v1/models");
    const options = { headers: headers(), signal };
    const answer = await requestJson(deps, instance, listUrl, options).catch(() => null);
    return lmStudioIds((lmStudioModels(answer) ?? []).filter(({ type }) => type === "decision"));
  };

  return {
    type: instance.type,
    listModels: async (signal) => {
      const [answer, excluded] = await Promise.all([
        requestJson(deps, instance, modelsUrlOf(baseUrl), { headers: headers(), signal }),
        decisionModels(signal),
      ]);
      return arr(rec(answer).data)
        .filter((entry) => !excluded.has(str(rec(entry).id) ?? ""))
        .flatMap((entry) => modelFromMetadata(instance, entry) ?? []);
    },
    health: (signal) => probe(deps, instance, modelsUrlOf(baseUrl), headers(), signal),
    stream: (request) => streamChatCompletions(config, request),
  };
}

function requestHeaders(instance: ProviderInstance): Record<string, string> {
  const attribution = presetOf(instance.baseUrl) === "openrouter" ? OPENROUTER_ATTRIBUTION : {};
  const configured = { ...attribution, ...instance.headers };
  return jsonHeaders({ headers: configured }, bearer(instance));
}

function modelsUrlOf(baseUrl: string): string {
  // OpenCode Zen lists the models of all its APIs beside them.
  const isZen = presetOf(baseUrl) === "opencode-zen";
  const base = isZen ? baseUrl.replace(/\/openai(?=\/v\d+[a-z\d]*(?:\/|$)|$)/i, "") : baseUrl;
  return apiUrl(base, "/v1/models");
}
