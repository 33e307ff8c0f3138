import { BACKEND_PORT, PORT_CLOSED } from "@velmora/protocol/desktop-bridge";
import type { RpcMessage } from "@velmora/protocol/rpc/jsonrpc";
import { QueuedTransport } from "./queued-transport.ts";
import { reconnectDelay } from "./reconnect-delay.ts";

/** Over a message port that the desktop shell hands to this window, and a new one after each loss. */
export class DesktopPortTransport extends QueuedTransport<RpcMessage> {
  readonly #askForPort: () => void;
  #port: MessagePort | null = null;
  #attempt = 0;

  constructor(askForPort: () => void) {
    super();
    this.#askForPort = askForPort;
    window.addEventListener("message", (event) => {
      const port = event.ports[0];
      const isOurs = event.source === window && event.data?.type === BACKEND_PORT;
      if (isOurs && port) this.#connected(port);
    });
    askForPort();
  }

  protected pack(message: RpcMessage): RpcMessage {
    return message;
  }

  #connected(port: MessagePort): void {
    this.#port = port;
    port.addEventListener("message", ({ data }) => {
      if (data === PORT_CLOSED) {
        this.#closed(port);
        return;
      }
      // Only a message proves that a backend is there: a port alone may lead to one that crashes.
      this.#attempt = 0;
      this.received(data);
    });
    port.addEventListener("close", () => this.#closed(port));
    port.start();
    this.linkUp((message) => port.postMessage(message));
  }

  #closed(port: MessagePort): void {
    if (port !== this.#port) return;
    this.#port = null;
    this.linkDown();
    setTimeout(this.#askForPort, reconnectDelay(this.#attempt++));
  }
}
