import type { MessageError } from "@velmora/protocol/messages";
import { parseJson, rec } from "../../loose-values.ts";
import { guardStream } from "../guard-stream.ts";
import { postStream, type StreamedPost } from "../http/provider-request.ts";
import { parseSSE, WHOLE_BODY } from "../http/sse-reader.ts";
import type { AdapterDeps, ChatRequest, ProviderInstance, StreamEvent } from "../model-adapter.ts";
import { streamPrompted } from "../tool-calls/prompted-tools.ts";
import { chatCompletionsBody } from "./chat-completions-body.ts";
import { toChatCompletionsMessages } from "./chat-completions-messages.ts";
import { ChatCompletionsReply } from "./chat-completions-reply.ts";
import { type KnownWays, waysAfter } from "./model-ways.ts";

/** What differs between the services that speak Chat Completions. */
export interface ChatCompletionsConfig {
  readonly instance: ProviderInstance;
  readonly deps: Pick<AdapterDeps, "fetch" | "readBlob">;
  readonly url: string;
  /** What the service's refusals taught; grows with each of them. */
  readonly ways: KnownWays;
  /** Called once for each request. */
  readonly headers: () => Readonly<Record<string, string>>;
  /** Laid over the body; an undefined field removes the usual one. */
  readonly extraBody?: (request: ChatRequest) => Readonly<Record<string, unknown>>;
  /** A better explanation of a refused request than the usual one; such a request isn't asked again. */
  readonly mapHttpError?: (
    status: number,
    error: MessageError,
    request: ChatRequest,
  ) => MessageError | undefined;
}

export function streamChatCompletions(
  config: ChatCompletionsConfig,
  request: ChatRequest,
): AsyncGenerator<StreamEvent, void, undefined> {
  return guardStream(request, config.instance, () => runChatCompletions(config, request));
}

async function* runChatCompletions(
  config: ChatCompletionsConfig,
  request: ChatRequest,
): AsyncGenerator<StreamEvent, void, undefined> {
  const { instance, ways } = config;
  const { model, signal } = request;
  // Once the prompt describes the tools, nothing is left of them here.
  const wantsPrompt = () => ways.get(model)?.promptedTools && usesTools(request);
  const response = wantsPrompt() ? "prompted tools" : await ask(config, request);
  if (response === "prompted tools") {
    yield* streamPrompted((prompted) => runChatCompletions(config, prompted), request);
    return;
  }
  if (!response.ok) {
    yield { type: "finish", reason: "error", error: response.error };
    return;
  }
  const reply = new ChatCompletionsReply(instance);
  for await (const events of parseSSE(response.body, signal, true)) {
    for (const { event: kind, data } of events) {
      if (kind === WHOLE_BODY) yield* reply.readWhole(data);
      const chunk = parseJson(data);
      if (chunk === undefined || kind === WHOLE_BODY) continue;
      // Each piece of a reply passes here: `yield*` would take twice as long.
      for (const event of reply.read(rec(chunk))) yield event;
    }
  }
  yield* reply.end();
}

/** Asks again for each thing that the service wants otherwise. */
async function ask(
  { instance, deps, url, ways, headers, extraBody, mapHttpError }: ChatCompletionsConfig,
  request: ChatRequest,
): Promise<StreamedPost | "prompted tools"> {
  const { model, signal } = request;
  const tried = new Set<string>();
  for (;;) {
    const known = ways.get(model) ?? {};
    const messages = await toChatCompletionsMessages(request, instance.type, deps.readBlob, known);
    const body = { ...chatCompletionsBody(request, messages, known), ...extraBody?.(request) };
    tried.add(JSON.stringify(known));
    const response = await postStream(deps, instance, url, headers(), body, signal);
    if (response.ok) return response;
    const explained = mapHttpError?.(response.status, response.error, request);
    if (explained) return { ...response, error: explained };
    const next = response.status === 429 ? undefined : waysAfter(known, response.error);
    // A service that complains about either way gets no third one.
    if (!next || tried.has(JSON.stringify(next))) return response;
    ways.set(model, next);
    if (next.promptedTools && usesTools(request)) return "prompted tools";
  }
}

function usesTools({ tools, messages }: ChatRequest): boolean {
  const isCall = ({ type }: ChatRequest["messages"][number]["parts"][number]) =>
    type === "tool_call" || type === "tool_result";
  return Boolean(tools?.length) || messages.some(({ parts }) => parts.some(isCall));
}
