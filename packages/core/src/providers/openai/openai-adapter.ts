import { arr, rec, str } from "../../loose-values.ts";
import { guardStream } from "../guard-stream.ts";
import { apiUrl } from "../http/api-url.ts";
import { bearer, jsonHeaders, postStream, probe, requestJson } from "../http/provider-request.ts";
import type {
  AdapterDeps,
  ChatRequest,
  ModelAdapter,
  ProviderInstance,
  StreamEvent,
} from "../model-adapter.ts";
import { readTypedEvents } from "../read-typed-events.ts";
import { openaiModel } from "./openai-model.ts";
import { buildResponsesBody } from "./responses-body.ts";
import { type InputItem, toResponsesInput } from "./responses-input.ts";
import { ResponsesReply } from "./responses-reply.ts";

/**
 * For OpenAI's Responses API. Other services that speak it are reached through a `fetch` that
 * rewrites the requests.
 */
export function createOpenAIAdapter(
  instance: ProviderInstance,
  deps: Pick<AdapterDeps, "fetch" | "readBlob">,
): ModelAdapter {
  const url = (path: string) => apiUrl(instance.baseUrl, path);
  const headers = jsonHeaders(instance, bearer(instance));

  async function* run(request: ChatRequest): AsyncGenerator<StreamEvent, void, undefined> {
    const { messages, signal } = request;
    const input = await toResponsesInput(messages, instance.type, deps.readBlob);
    const post = (items: readonly InputItem[]) => {
      const body = buildResponsesBody(request, items);
      return postStream(deps, instance, url("/v1/responses"), headers, body, signal);
    };
    let response = await post(input);
    if (!response.ok && /encrypted.content|reasoning input items/i.test(response.error.message)) {
      // Only the account for which a model reasoned can send it back, and only to one that reasons.
      // Either may have changed.
      const readable = input.filter(({ type }) => type !== "reasoning");
      if (readable.length < input.length) response = await post(readable);
    }
    yield* readTypedEvents(instance, response, new ResponsesReply(instance), signal);
  }

  return {
    type: instance.type,
    listModels: async (signal) => {
      const answer = await requestJson(deps, instance, url("/v1/models"), { headers, signal });
      return arr(rec(answer).data)
        .flatMap((entry) => str(rec(entry).id) ?? [])
        .sort()
        .flatMap((id) => openaiModel(instance, id) ?? []);
    },
    health: (signal) => probe(deps, instance, url("/v1/models"), headers, signal),
    stream: (request) => guardStream(request, instance, () => run(request)),
  };
}
