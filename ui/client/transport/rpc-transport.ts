import type { MessageTransport } from "@velmora/protocol/rpc/jsonrpc";

/** Carries the window's calls, and comes back by itself whenever its link is lost. */
export interface RpcTransport extends Required<MessageTransport> {
  /** Called each time the link is up again, but not for the first time. */
  onReconnect(handler: () => void): () => void;
  /** Called with true when the link comes up and with false when it, or a try, fails. */
  onStatus(handler: (up: boolean) => void): () => void;
}
