/*
 * Carries out one chat request: converts the messages, posts the body and passes the streamed
 * chunks through MistralReply as events. A failed response becomes a single finish event with an
 * error. The exception is a refusal over an unreadable image, where the image is marked in the
 * shared set and the request is made once more without it.
 */
import type { Message } from "@velmora/protocol/messages";
import { parseJson, rec } from "../../loose-values.ts";
import { apiUrl } from "../http/api-url.ts";
import { bearer, jsonHeaders } from "../http/provider-request.ts";
import { parseSSE } from "../http/sse-reader.ts";
import { toBase64 } from "../images/data-url.ts";
import { imagesOf } from "../images/message-images.ts";
import type { AdapterDeps, ChatRequest, ProviderInstance, StreamEvent } from "../model-adapter.ts";
import { classifyError } from "../provider-errors.ts";
import { mistralBody } from "./mistral-body.ts";
import { mistralHttpError } from "./mistral-errors.ts";
import { toMistralMessages } from "./mistral-messages.ts";
import type { MistralModelFacts } from "./mistral-models.ts";
import { MistralReply } from "./mistral-reply.ts";
import { ReplyOutline } from "./reply-outline.ts";

export interface MistralRun {
  readonly instance: ProviderInstance;
  readonly deps: AdapterDeps;
  readonly facts: MistralModelFacts;
  /** The images that the service couldn't read, by their SHA-256. */
  readonly unreadable: Set<string>;
}

const UNREADABLE_IMAGE =
  /could not be loaded as a valid image|not a valid image|unable to (?:load|decode|open) (?:the )?image/i;

/**
 * The second run passes false for mayAskAgain, so a repeated refusal is reported and can't lead to
 * endless requests.
 */
export async function* runMistral(
  run: MistralRun,
  request: ChatRequest,
  mayAskAgain = true,
): AsyncGenerator<StreamEvent, void, undefined> {
  const { instance, deps, facts, unreadable } = run;
  const { signal } = request;
  const messages = await toMistralMessages(request, {
    providerType: instance.type,
    readBlob: deps.readBlob,
    pdf: facts.pdf,
    thinking: facts.reasoning.kind !== "none",
    unreadable,
  });
  const body = mistralBody(request, messages, facts.reasoning);
  const outline = new ReplyOutline(instance, body, deps.log);
  const response = await deps.fetch(apiUrl(instance.baseUrl, "/v1/chat/completions"), {
    method: "POST",
    headers: jsonHeaders(instance, bearer(instance)),
    body: JSON.stringify(body),
    signal,
  });

  if (!response.ok || !response.body) {
    // The body can be read only once, so this text serves both the image check and the error
    // message. A failure while reading counts as an empty text.
    const text = await response.text().catch(() => "");
    const blamesImage = response.status === 400 && UNREADABLE_IMAGE.test(text);
    // Asking again makes sense only if an image was newly marked; otherwise the same request would
    // go out and fail the same way. The marking changes the set in place, which is how the second
    // run comes to replace the image with a note.
    if (mayAskAgain && blamesImage && (await blameImages(run, request.messages, text)) > 0) {
      outline.log("HTTP 400", "an image could not be read: asking again without it");
      yield* runMistral(run, request, false);
      return;
    }
    // An ok response gets here only if it has no body, and then there is no HTTP error to
    // interpret.
    const error = response.ok
      ? classifyError(instance, undefined, "", "empty response body")
      : mistralHttpError(instance, response, text);
    const told = `error=${error.code}: ${error.message.slice(0, 500)}`;
    outline.log(`HTTP ${response.status}`, told);
    yield { type: "finish", reason: "error", error };
    return;
  }

  const reply = new MistralReply(instance, outline, request.maxOutputTokens);
  for await (const events of parseSSE(response.body, signal)) {
    for (const { data } of events) {
      const chunk = parseJson(data);
      // Data that is not JSON, such as a closing [DONE] marker, is passed over.
      if (chunk !== undefined) yield* reply.read(rec(chunk));
    }
  }
  yield* reply.end();
}

/** An error quotes the beginning of the image that it means. Answers how many images are newly known by it. */
async function blameImages(
  { deps, unreadable }: MistralRun,
  messages: readonly Message[],
  errorText: string,
): Promise<number> {
  const before = unreadable.size;
  // The set makes sure that an image used in several messages is read and compared once.
  for (const blob of new Set(imagesOf(messages).map((image) => image.blob))) {
    if (unreadable.has(blob)) continue;
    // 160 base64 characters stand for the first 120 bytes. Images that begin with the same 120
    // bytes can't be told apart here and are all marked.
    const start = toBase64(await deps.readBlob(blob)).slice(0, 160);
    // An empty blob gives an empty start, which every text includes; without the first check it
    // would be blamed for any such error.
    if (start && errorText.includes(start)) unreadable.add(blob);
  }
  return unreadable.size - before;
}
