import { parseJson, rec, str } from "../loose-values.ts";
import type { StreamedPost } from "./http/provider-request.ts";
import { parseSSE } from "./http/sse-reader.ts";
import type { StreamEvent } from "./model-adapter.ts";

interface Reply {
  read(type: string, event: Readonly<Record<string, unknown>>): Iterable<StreamEvent>;
}

/** The reply of a service whose every event names its type, or its refusal. */
export async function* readTypedEvents(
  response: StreamedPost,
  reply: Reply,
  signal: AbortSignal,
): AsyncGenerator<StreamEvent, void, undefined> {
  if (!response.ok) {
    yield { type: "finish", reason: "error", error: response.error };
    return;
  }
  for await (const events of parseSSE(response.body, signal)) {
    for (const { event, data } of events) {
      const told = parseJson(data);
      if (told !== undefined) yield* reply.read(str(rec(told).type) ?? event, rec(told));
    }
  }
}
