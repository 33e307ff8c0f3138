import type { MessageError } from "@velmora/protocol/messages";
import { parseJson, rec } from "../../loose-values.ts";
import { guardStream } from "../guard-stream.ts";
import { postStream } from "../http/provider-request.ts";
import { parseSSE } from "../http/sse-reader.ts";
import type { AdapterDeps, ChatRequest, ProviderInstance, StreamEvent } from "../model-adapter.ts";
import { chatCompletionsBody } from "./chat-completions-body.ts";
import { toChatCompletionsMessages } from "./chat-completions-messages.ts";
import { ChatCompletionsReply } from "./chat-completions-reply.ts";

/** What differs between the services that speak Chat Completions. */
export interface ChatCompletionsConfig {
  readonly instance: ProviderInstance;
  readonly deps: Pick<AdapterDeps, "fetch" | "readBlob">;
  readonly url: string;
  /** Called once for each request. */
  readonly headers: () => Readonly<Record<string, string>>;
  /** Laid over the body; an undefined field removes the usual one. */
  readonly extraBody?: (request: ChatRequest) => Readonly<Record<string, unknown>>;
  /** A better explanation of a refused request than the usual one. */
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
  { instance, deps, url, headers, extraBody, mapHttpError }: ChatCompletionsConfig,
  request: ChatRequest,
): AsyncGenerator<StreamEvent, void, undefined> {
  const { signal } = request;
  const messages = await toChatCompletionsMessages(request, instance.type, deps.readBlob);
  const body = { ...chatCompletionsBody(request, messages), ...extraBody?.(request) };
  const response = await postStream(deps, instance, url, headers(), body, signal);
  if (!response.ok) {
    const { status, error } = response;
    const explained = mapHttpError?.(status, error, request) ?? error;
    yield { type: "finish", reason: "error", error: explained };
    return;
  }
  const reply = new ChatCompletionsReply(instance);
  for await (const events of parseSSE(response.body, signal)) {
    for (const { data } of events) {
      const chunk = parseJson(data);
      if (chunk === undefined) continue;
      // Each piece of a reply passes here: `yield*` would take twice as long.
      for (const event of reply.read(rec(chunk))) yield event;
    }
  }
  yield* reply.end();
}
