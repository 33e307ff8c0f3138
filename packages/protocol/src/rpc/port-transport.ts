import type { MessageTransport } from "./jsonrpc.ts";

/** What the message ports of browsers and of Node.js have in common. */
interface Port {
  postMessage(message: unknown): void;
  addEventListener(type: string, listener: (event: object) => void): void;
  removeEventListener(type: string, listener: (event: object) => void): void;
  start(): void;
}

/** Messages travel over a port as structured copies, without being written as text. */
export function portTransport(port: Port): MessageTransport {
  const listen = (type: string, listener: (event: object) => void) => {
    port.addEventListener(type, listener);
    return () => port.removeEventListener(type, listener);
  };
  return {
    send: (message) => port.postMessage(message),
    onMessage: (handler) => {
      const stop = listen("message", (event) => "data" in event && handler(event.data));
      // What came before the first listener waits in the port until now.
      port.start();
      return stop;
    },
    onClose: (handler) => listen("close", () => handler()),
  };
}
