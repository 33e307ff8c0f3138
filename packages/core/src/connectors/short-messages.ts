import { FLOODED, FloodWatch } from "./flood-watch.ts";

const MAX_MESSAGE_BYTES = 32 * 1024 * 1024;
/** What ends an event of a stream. */
const BLANK_LINES = ["\n\n", "\r\n\r\n", "\r\r"];

/** Ends answers that would fill the memory: a message is read as a whole, however long it gets. */
export function withShortMessages(send: typeof fetch): typeof fetch {
  return async (input, init) => {
    const response = await send(input, init);
    if (!response.body) return response;
    const isStream = response.headers.get("content-type")?.startsWith("text/event-stream");
    const body = response.body.pipeThrough(messageLimit(isStream ? BLANK_LINES : []));
    return new Response(body, response);
  };
}

function messageLimit(ends: readonly string[]): TransformStream<Uint8Array, Uint8Array> {
  /** The end of the last piece, as an event's end may come in two. */
  let before = Buffer.alloc(0);
  /** The length of the message that isn't over yet. */
  let open = 0;
  const watch = new FloodWatch();
  return new TransformStream({
    transform(piece, controller) {
      const bytes = Buffer.concat([before, piece]);
      before = Buffer.from(bytes.subarray(-3));
      const end = Math.max(-1, ...ends.map((blank) => bytes.lastIndexOf(blank)));
      open = end < 0 ? open + piece.length : bytes.length - end;
      if (open > MAX_MESSAGE_BYTES) throw new Error("The server’s answer is too long.");
      if (ends.length > 0 && watch.isFlooded(piece)) throw new Error(FLOODED);
      controller.enqueue(piece);
    },
  });
}
