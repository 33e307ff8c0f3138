import { arr, num, rec } from "../../loose-values.ts";
import { guardStream } from "../guard-stream.ts";
import { apiUrl } from "../http/api-url.ts";
import { jsonHeaders, postStream, probe, requestJson } from "../http/provider-request.ts";
import { anthropicCatalog } from "../known-models/model-catalog.ts";
import type {
  AdapterDeps,
  ChatRequest,
  ListedModel,
  ModelAdapter,
  ProviderInstance,
  StreamEvent,
} from "../model-adapter.ts";
import { readTypedEvents } from "../read-typed-events.ts";
import { buildAnthropicBody } from "./anthropic-body.ts";
import { anthropicModel } from "./anthropic-model.ts";
import { AnthropicReply } from "./anthropic-reply.ts";

/** For Anthropic's Messages API. */
export function createAnthropicAdapter(
  instance: ProviderInstance,
  deps: AdapterDeps,
): ModelAdapter {
  const url = (path: string) => apiUrl(instance.baseUrl, path);
  const headers = jsonHeaders(instance, {
    ...(instance.apiKey && { "x-api-key": instance.apiKey }),
    "anthropic-version": "2023-06-01",
  });
  /** What the service itself last said of its models. */
  const listed = new Map<string, ListedModel>();
  const bodyOf = (request: ChatRequest) =>
    buildAnthropicBody(
      request,
      deps.readBlob,
      listed.get(request.model) ?? anthropicCatalog(request.model),
    );

  async function* run(request: ChatRequest): AsyncGenerator<StreamEvent, void, undefined> {
    const body = { ...(await bodyOf(request)), stream: true };
    const { signal } = request;
    const response = await postStream(deps, instance, url("/v1/messages"), headers, body, signal);
    yield* readTypedEvents(response, new AnthropicReply(instance), signal);
  }

  return {
    type: instance.type,
    listModels: async (signal) => {
      const options = { headers, signal };
      const answer = await requestJson(deps, instance, url("/v1/models?limit=1000"), options);
      const models = arr(rec(answer).data).flatMap(
        (entry) => anthropicModel(instance, entry) ?? [],
      );
      for (const model of models) listed.set(model.modelId, model);
      return models;
    },
    health: (signal) => probe(deps, instance, url("/v1/models?limit=1"), headers, signal),
    stream: (request) => guardStream(request, instance, () => run(request)),
    countTokens: async (request) => {
      const body = countedFields(await bodyOf(request));
      const answer = await requestJson(deps, instance, url("/v1/messages/count_tokens"), {
        method: "POST",
        headers,
        body,
        signal: request.signal,
      });
      const tokens = num(rec(answer).input_tokens);
      if (tokens === undefined) throw new Error("count_tokens returned no input_tokens");
      return tokens;
    },
  };
}

/** The only fields that counting takes. */
function countedFields(body: Record<string, unknown>): Record<string, unknown> {
  const { model, messages, system, tools, tool_choice, thinking } = body;
  return { model, messages, system, tools, tool_choice, thinking };
}
