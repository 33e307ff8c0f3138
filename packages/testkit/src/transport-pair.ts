import type { MessageTransport } from "@velmora/protocol/rpc/jsonrpc";

export interface TransportPair {
  readonly client: Required<MessageTransport>;
  readonly server: Required<MessageTransport>;
  /** Tells both ends that the connection was lost; what they send afterwards arrives again. */
  disconnect(): void;
}

/** Two ends of one connection within a process; each message arrives as a copy and a moment later. */
export function transportPair(): TransportPair {
  const client = new End();
  const server = new End();
  return {
    client: client.sendingTo(server),
    server: server.sendingTo(client),
    disconnect: () => {
      client.closed();
      server.closed();
    },
  };
}

class End {
  readonly #messages = new Set<(message: unknown) => void>();
  readonly #closes = new Set<() => void>();

  sendingTo(other: End): Required<MessageTransport> {
    return {
      send: (message) => {
        const copy = structuredClone(message);
        queueMicrotask(() => other.received(copy));
      },
      onMessage: (handler) => added(this.#messages, handler),
      onClose: (handler) => added(this.#closes, handler),
    };
  }

  received(message: unknown): void {
    for (const handler of [...this.#messages]) handler(message);
  }

  closed(): void {
    for (const handler of [...this.#closes]) handler();
  }
}

function added<Handler>(handlers: Set<Handler>, handler: Handler): () => void {
  handlers.add(handler);
  return () => handlers.delete(handler);
}
