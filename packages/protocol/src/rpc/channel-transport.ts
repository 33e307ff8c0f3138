import type { Port } from "../channel.ts";
import type { MessageTransport } from "./jsonrpc.ts";

/** Carries one RPC connection over a port of the channel between two processes. */
export function channelTransport(port: Port): Required<MessageTransport> {
  return {
    send: (message) => port.post(message),
    onMessage: (handler) => port.onMessage((message) => handler(message)),
    onClose: (handler) => port.onClose(handler),
  };
}
