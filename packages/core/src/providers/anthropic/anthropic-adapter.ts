/*
 * Serves one provider instance of the Messages API: it lists models, probes health, streams
 * replies and counts tokens. Streaming and counting get their body and headers from the same
 * helper, so they share its hints and its handling of thinking. Two things are kept between calls:
 * the models last listed, and whether thinking may be bound, which can go from true to false but
 * not back. No order of calls is required, because the catalog gives the hints for a model that
 * hasn't been listed.
 */
import type { Message } from "@velmora/protocol/messages";
import { arr, num, rec } from "../../loose-values.ts";
import { guardStream } from "../guard-stream.ts";
import { apiUrl } from "../http/api-url.ts";
import {
  jsonHeaders,
  mergedHeaders,
  postStream,
  probe,
  requestJson,
} from "../http/provider-request.ts";
import { anthropicCatalog } from "../known-models/model-catalog.ts";
import type {
  AdapterDeps,
  ChatRequest,
  ListedModel,
  ModelAdapter,
  ProviderInstance,
  StreamEvent,
} from "../model-adapter.ts";
import { ProviderHttpError } from "../provider-errors.ts";
import { readTypedEvents } from "../read-typed-events.ts";
import { BINDING_BETA, buildAnthropicBody } from "./anthropic-body.ts";
import { anthropicModel } from "./anthropic-model.ts";
import { AnthropicReply } from "./anthropic-reply.ts";

/** For Anthropic's Messages API. */
export function createAnthropicAdapter(
  instance: ProviderInstance,
  deps: Pick<AdapterDeps, "fetch" | "readBlob">,
): ModelAdapter {
  const url = (path: string) => apiUrl(instance.baseUrl, path);
  const headers = jsonHeaders(instance, {
    ...(instance.apiKey && { "x-api-key": instance.apiKey }),
    "anthropic-version": "2023-06-01",
  });
  /** What the service itself last said of its models. */
  const listed = new Map<string, ListedModel>();
  /** Until the service refuses to hear about it: others that speak this API may not know it. */
  let bindsThinking = true;

  // Reads bindsThinking anew on each call, so a retry made after the flag was cleared builds a
  // body without the field.
  const requestOf = async (request: ChatRequest) => {
    const body = await buildAnthropicBody(request, {
      providerType: instance.type,
      readBlob: deps.readBlob,
      hints: listed.get(request.model) ?? anthropicCatalog(request.model),
      bindsThinking,
    });
    if (!("block_binding" in rec(body.thinking))) return { body, headers };
    // An instance may have set beta names of its own, and these must survive: "a" becomes "a,"
    // followed by BINDING_BETA. With none set, filter drops the undefined and no stray comma is
    // left.
    const betas = [headers["anthropic-beta"], BINDING_BETA].filter(Boolean).join(",");
    return { body, headers: mergedHeaders(headers, { "anthropic-beta": betas }) };
  };

  async function* run(request: ChatRequest): AsyncGenerator<StreamEvent, void, undefined> {
    const { signal } = request;
    const post = async (messages: readonly Message[] = request.messages) => {
      const sent = await requestOf({ ...request, messages });
      const body = { ...sent.body, stream: true };
      return postStream(deps, instance, url("/v1/messages"), sent.headers, body, signal);
    };
    let response = await post();
    // The check below looks at whichever response came last, so both retries can happen in one
    // run, which makes three posts at the most.
    if (!response.ok && bindsThinking && REFUSES_BINDING.test(response.error.message)) {
      bindsThinking = false;
      response = await post();
    }
    if (!response.ok && UNFIT_THINKING.test(response.error.message)) {
      // Taking the thinking out can also cost the request its budget: buildAnthropicBody sets none
      // when the last message holds tool results and the turn didn't begin with thinking.
      response = await post(withoutThinking(request.messages));
    }
    yield* readTypedEvents(instance, response, new AnthropicReply(instance), signal);
  }

  const count = async (request: ChatRequest): Promise<unknown> => {
    const sent = await requestOf(request);
    return requestJson(deps, instance, url("/v1/messages/count_tokens"), {
      method: "POST",
      headers: sent.headers,
      body: countedFields(sent.body),
      signal: request.signal,
    });
  };

  return {
    type: instance.type,
    listModels: async (signal) => {
      const options = { headers, signal };
      const answer = await requestJson(deps, instance, url("/v1/models?limit=1000"), options);
      // An entry without an id gives undefined, which the empty array turns into nothing.
      const models = arr(rec(answer).data).flatMap(
        (entry) => anthropicModel(instance, entry) ?? [],
      );
      // Entries are replaced but never removed, so a model that a later listing omits keeps its
      // old hints.
      for (const model of models) listed.set(model.modelId, model);
      return models;
    },
    health: (signal) => probe(deps, instance, url("/v1/models?limit=1"), headers, signal),
    stream: (request) => guardStream(request, instance, () => run(request)),
    countTokens: async (request) => {
      // Here a refusal arrives as a thrown error and not as a response to look at. Only the
      // refusal of the binding is retried, and only once; a second failure goes to the caller.
      const answer = await count(request).catch((failure) => {
        if (!(failure instanceof ProviderHttpError) || !bindsThinking) throw failure;
        if (!REFUSES_BINDING.test(failure.message)) throw failure;
        bindsThinking = false;
        return count(request);
      });
      const tokens = num(rec(answer).input_tokens);
      if (tokens === undefined) throw new Error("count_tokens returned no input_tokens");
      return tokens;
    },
  };
}

const REFUSES_BINDING = /block_binding|thinking-binding-controls|anthropic-beta/i;

/**
 * \W+ lets quotes or backticks stand around the words, so "`signature` in `thinking` block"
 * matches too.
 */
const UNFIT_THINKING = /signature\W+in\W+thinking\W+block/i;

/**
 * Makes copies, so the caller's history keeps its thinking. A message left without parts is
 * skipped later by toAnthropicMessages.
 */
function withoutThinking(messages: readonly Message[]): Message[] {
  return messages.map((message) => ({
    ...message,
    parts: message.parts.filter(({ type }) => type !== "thinking"),
  }));
}

/** The only fields that counting takes. */
function countedFields(body: Record<string, unknown>): Record<string, unknown> {
  // Leaves out max_tokens, temperature and output_config, which buildAnthropicBody may have set
  // for a stream.
  const { model, messages, system, tools, tool_choice, thinking } = body;
  return { model, messages, system, tools, tool_choice, thinking };
}
