import type { MessageError } from "@velmora/protocol/messages";
import type { ChatRequest, ProviderInstance, StreamEvent } from "./model-adapter.ts";
import { exceptionError } from "./provider-errors.ts";

/** A million tokens, more than any model writes. A server that runs wild must not fill the memory. */
const MOST_CHARS = 4_000_000;

/**
 * Makes sure that a reply ends with exactly one `finish`, whatever the adapter's own sequence does:
 * go on after its end, throw, just stop, or never stop.
 * @param run starts the adapter's sequence; called when the first event is wanted
 */
export async function* guardStream(
  request: Pick<ChatRequest, "signal">,
  instance: ProviderInstance,
  run: () => AsyncIterable<StreamEvent>,
): AsyncGenerator<StreamEvent, void, undefined> {
  let pulling = true;
  let chars = 0;
  try {
    for await (const event of run()) {
      chars += writtenChars(event);
      if (chars > MOST_CHARS) throw new Error(`${instance.name} doesn’t stop writing.`);
      pulling = false;
      yield event;
      if (event.type === "finish") return;
      pulling = true;
    }
  } catch (failure) {
    // Closing the sequence can fail too, but by then the reply is over.
    if (pulling) yield ending(request.signal, instance, exceptionError(failure, instance));
    return;
  }
  yield ending(request.signal, instance, {
    code: "stream_truncated",
    message: `${instance.name} closed the stream before the response finished`,
    retryable: true,
  });
}

export function writtenChars(event: StreamEvent): number {
  if (event.type === "text" || event.type === "thinking") return event.delta.length;
  return event.type === "tool_call_delta" ? event.json.length : 0;
}

/** A cancellation explains whatever went wrong with the connection at the same moment. */
function ending(signal: AbortSignal, instance: ProviderInstance, error: MessageError): StreamEvent {
  if (!signal.aborted) return { type: "finish", reason: "error", error };
  const timedOut = signal.reason instanceof Error && signal.reason.name === "TimeoutError";
  if (!timedOut) return { type: "finish", reason: "aborted" };
  return { type: "finish", reason: "error", error: exceptionError(signal.reason, instance) };
}
