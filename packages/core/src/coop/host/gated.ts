import {
  appError,
  CANCEL_METHOD,
  isNotification,
  isRecord,
  isRequest,
  isResponse,
  type RpcRequest,
} from "@velmora/protocol/rpc/jsonrpc";
import type { Lane } from "../lanes/lanes.ts";

/** Requests of one guest that run, or whose answers wait for room on the channel. */
const AT_ONCE = 4;
const MAX_WAITING = 256;
/** In all that waits, which is about one large upload. */
const MAX_WAITING_CHARS = 64 * 1024 * 1024;

/**
 * Takes a few of the other side's requests at a time. Each counts until its answer has left this
 * computer, so that somebody who asks faster than they read fills no memory but their own.
 */
export function gated(lane: Lane): Lane {
  let open = 0;
  let waitingChars = 0;
  const waiting: { readonly request: RpcRequest; readonly chars: number; run(): void }[] = [];

  const next = () => {
    while (open < AT_ONCE) {
      const first = waiting.shift();
      if (!first) return;
      waitingChars -= first.chars;
      open++;
      first.run();
    }
  };
  const ask = (request: RpcRequest, run: () => void) => {
    const chars = textIn(request.params);
    if (waiting.length >= MAX_WAITING || waitingChars + chars > MAX_WAITING_CHARS) {
      const { code, message, data } = tooMany();
      void lane.send({ jsonrpc: "2.0", id: request.id, error: { code, message, data } });
      return;
    }
    waitingChars += chars;
    waiting.push({ request, chars, run });
    next();
  };
  /** One that runs is for the server to cancel. */
  const cancel = (id: unknown) => {
    const index = waiting.findIndex(({ request }) => request.id === id);
    const [dropped] = index === -1 ? [] : waiting.splice(index, 1);
    waitingChars -= dropped?.chars ?? 0;
  };

  return {
    ...lane,
    send: async (message) => {
      await lane.send(message);
      if (!isResponse(message)) return;
      open--;
      next();
    },
    onMessage: (handler) =>
      lane.onMessage((message) => {
        if (isRequest(message)) {
          ask(message, () => handler(message));
          return;
        }
        const isCancel = isNotification(message) && message.method === CANCEL_METHOD;
        if (isCancel && isRecord(message.params)) cancel(message.params.id);
        handler(message);
      }),
  };
}

const tooMany = () =>
  appError("rate_limited", "Too many requests at once: wait until the earlier ones are answered.");

/** How much text a value holds, which is nearly all that large ones consist of. */
function textIn(value: unknown): number {
  if (typeof value === "string") return value.length;
  if (typeof value !== "object" || value === null) return 0;
  return Object.values(value).reduce((sum: number, inside) => sum + textIn(inside), 0);
}
