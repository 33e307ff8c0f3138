/*
 * Keeps a WebSocket to the server open, replacing it after each loss, while the base class queues
 * packed messages and tells listeners about the link. Each socket's close event plans the next
 * try, so failed tries continue the chain by themselves.
 */
import type { RpcMessage } from "@velmora/protocol/rpc/jsonrpc";
import { QueuedTransport } from "./queued-transport.ts";
import { reconnectDelay } from "./reconnect-delay.ts";

/** Where the server that gave out this page takes its calls. */
export function webSocketAddress(baseUrl: string): string {
  // No leading slash, so a page under "/app/" calls "/app/api/ws" and not the root.
  const url = new URL("api/ws", baseUrl);
  url.protocol = url.protocol === "https:" ? "wss:" : "ws:";
  return url.href;
}

/** Over a WebSocket, one message in each text frame. */
export class WebSocketTransport extends QueuedTransport<string> {
  readonly #address: string;
  #socket: WebSocket;
  #attempt = 0;
  #retry: ReturnType<typeof setTimeout> | undefined;
  #closed = false;

  constructor(address: string) {
    super();
    this.#address = address;
    this.#socket = this.#connect();
  }

  /** For a connection that serves one purpose: the page's own is never closed. */
  close(): void {
    // Set before the socket closes, since its close event would otherwise plan another try.
    // Clearing the timer covers a try that is still waiting.
    this.#closed = true;
    clearTimeout(this.#retry);
    this.#socket.close();
  }

  protected pack(message: RpcMessage): string {
    return JSON.stringify(message);
  }

  #connect(): WebSocket {
    const socket = new WebSocket(this.#address);
    socket.addEventListener("open", () => {
      this.#attempt = 0;
      this.linkUp((text) => socket.send(text));
    });
    socket.addEventListener("message", ({ data }) => {
      const message = parsed(data);
      if (message !== undefined) this.received(message);
    });
    // Also fires for a try that never opened; the delays then grow as 250, 500, 1,000 ms, up to 10
    // seconds.
    socket.addEventListener("close", () => {
      this.linkDown();
      if (this.#closed) return;
      this.#retry = setTimeout(
        () => {
          this.#socket = this.#connect();
        },
        reconnectDelay(this.#attempt++),
      );
    });
    return socket;
  }
}

function parsed(text: unknown): unknown {
  try {
    return JSON.parse(String(text));
  } catch {
    return undefined;
  }
}
