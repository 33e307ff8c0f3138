/*
 * Turns a streamed response into stream events. A refused response ends in a single error finish;
 * otherwise the data of each server-sent event is parsed and handed to the caller's reply, whose
 * events are passed on in order. Nothing is remembered here between events, so any such state
 * belongs to the reply.
 */
import { parseJson, rec, str } from "../loose-values.ts";
import type { StreamedPost } from "./http/provider-request.ts";
import { parseSSE, WHOLE_BODY } from "./http/sse-reader.ts";
import type { ProviderInstance, StreamEvent } from "./model-adapter.ts";
import { wholeBodyError } from "./provider-errors.ts";

interface Reply {
  read(type: string, event: Readonly<Record<string, unknown>>): Iterable<StreamEvent>;
}

/** The reply of a service whose every event names its type, or its refusal. */
export async function* readTypedEvents(
  instance: ProviderInstance,
  response: StreamedPost,
  reply: Reply,
  signal: AbortSignal,
): AsyncGenerator<StreamEvent, void, undefined> {
  if (!response.ok) {
    yield { type: "finish", reason: "error", error: response.error };
    return;
  }
  for await (const events of parseSSE(response.body, signal, true)) {
    for (const { event, data } of events) {
      // The service sent one body in place of a stream, which counts as an error and ends the
      // reply.
      if (event === WHOLE_BODY) {
        yield { type: "finish", reason: "error", error: wholeBodyError(instance, data) };
        return;
      }
      const told = parseJson(data);
      // The type inside the data wins over the event's own name. Data that can't be parsed is
      // skipped and the stream goes on.
      if (told !== undefined) yield* reply.read(str(rec(told).type) ?? event, rec(told));
    }
  }
}
