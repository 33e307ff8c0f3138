import type { CoopContract } from "@velmora/protocol/coop-contract";
import {
  appError,
  type EventName,
  isRecord,
  isResponse,
  type MessageTransport,
  type RpcMessage,
} from "@velmora/protocol/rpc/jsonrpc";
import type { CoopFrame } from "@velmora/protocol/rpc/peer-contract";
import { Listeners } from "../../listeners.ts";
import { CoopError } from "../../relay/coop-error.ts";
import type { PeerPort } from "../../relay/coop-transport.ts";

/** What host and guest have in common of the channel between them. */
export type CoopChannel = Pick<PeerPort, "send" | "onMessage" | "onClose">;

export interface Lane extends Required<MessageTransport> {
  /** Ends once the message has left this computer, or is lost; never fails. */
  send(message: RpcMessage): Promise<void>;
}

/** Whoever misses one of these notices it by its number, and reads the session anew. */
const NUMBERED: readonly string[] = ["session.event", "child.event"] satisfies EventName<
  typeof CoopContract
>[];
/** Numbered events for a connection that is further behind are dropped. */
const MAX_WAITING = 1024;

/**
 * Splits a channel into its two conversations: on `coop` the guest calls the host, on `peer` the
 * host calls the guest. Whoever listens must begin in the same moment, or misses what came early.
 */
export function lanes(channel: CoopChannel): Readonly<Record<CoopFrame["lane"], Lane>> {
  const listeners = { coop: new Listeners<unknown>(), peer: new Listeners<unknown>() };
  channel.onMessage((frame) => {
    if (!isRecord(frame) || !isRecord(frame.message)) return;
    if (frame.lane === "coop" || frame.lane === "peer") listeners[frame.lane].tell(frame.message);
  });
  let waiting = 0;
  let last = Promise.resolve();
  const enqueue = (frame: CoopFrame) => {
    if (waiting >= MAX_WAITING && isNumbered(frame.message)) return last;
    waiting++;
    last = last.then(() => send(channel, frame)).then(() => void waiting--);
    return last;
  };
  const lane = (name: CoopFrame["lane"]): Lane => ({
    send: (message) => enqueue({ lane: name, message }),
    onMessage: (handler) => listeners[name].add(handler),
    onClose: (handler) => channel.onClose(handler),
  });
  return { coop: lane("coop"), peer: lane("peer") };
}

async function send(channel: CoopChannel, { lane, message }: CoopFrame): Promise<void> {
  try {
    await channel.send({ lane, message });
  } catch (error) {
    // The link is down, and whoever waits learns it when the channel closes or is there again. An
    // answer that no link can carry is different: its caller would wait for ever.
    const isTooLarge = error instanceof CoopError && error.code === "too_large";
    if (isTooLarge && isResponse(message) && "result" in message) {
      await send(channel, { lane, message: tooLarge(message) });
    }
  }
}

const isNumbered = (message: RpcMessage) =>
  "method" in message && NUMBERED.includes(message.method);

function tooLarge({ id }: Extract<RpcMessage, { result: unknown }>): RpcMessage {
  const { code, message, data } = appError("too_large", "That’s too large to send to a guest.");
  return { jsonrpc: "2.0", id, error: { code, message, data } };
}
