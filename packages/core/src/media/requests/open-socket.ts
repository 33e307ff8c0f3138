/*
 * Opens a WebSocket and turns what it receives into messages that are read with an async loop. The
 * caller gets the socket only once the connection stands; the listeners push into a queue from the
 * start, and the iterator reads from that queue. The signal counts in both phases: it rejects the
 * opening, or later ends the messages quietly.
 */
import { WebSocket } from "ws";
import { EventQueue } from "../../event-queue.ts";
import type { MediaSocket, OpenSocket } from "./media-socket.ts";

/** Previews of a whole clip are the largest messages that come. */
const MAX_MESSAGE_BYTES = 256 * 1_048_576;

export const openSocket: OpenSocket = async (url, signal) => {
  // A signal that has already fired sends no abort event any more, so the listener in the
  // constructor would never hear of it.
  signal.throwIfAborted();
  const socket = new DirectSocket(url, signal);
  await socket.opening;
  return socket;
};

class DirectSocket implements MediaSocket {
  readonly opening: Promise<void>;
  readonly #socket: WebSocket;
  readonly #messages = new EventQueue<string | Uint8Array>();

  constructor(url: string, signal: AbortSignal) {
    const socket = new WebSocket(url, { maxPayload: MAX_MESSAGE_BYTES });
    const opening = Promise.withResolvers<void>();
    // Ends it without waiting for the server, which may not answer any more.
    const abort = () => socket.terminate();
    this.#socket = socket;
    this.opening = opening.promise;
    signal.addEventListener("abort", abort, { once: true });

    socket.on("open", () => opening.resolve());
    socket.on("message", (data, isBinary) => {
      const bytes = Array.isArray(data) ? Buffer.concat(data) : Buffer.from(data as ArrayBuffer);
      this.#messages.push(isBinary ? bytes : bytes.toString());
    });
    // Terminating a socket that is still connecting raises an error too. So the signal is asked
    // first: after an abort the opening rejects with the signal's reason, and the queue ends
    // without a failure.
    socket.on("error", () => {
      const failure = signal.aborted
        ? undefined
        : new Error(`The connection to ${new URL(url).host} failed.`);
      opening.reject(failure ?? signal.reason);
      this.#messages.end(failure);
    });
    socket.on("close", () => {
      // A signal may outlive many sockets and would otherwise hold on to each of them.
      signal.removeEventListener("abort", abort);
      this.#messages.end();
    });
  }

  send(text: string): void {
    // Text for a connection that is closing or closed is dropped, and the caller isn't told.
    if (this.#socket.readyState === WebSocket.OPEN) this.#socket.send(text);
  }

  close(): void {
    this.#socket.close();
  }

  [Symbol.asyncIterator](): AsyncIterator<string | Uint8Array> {
    return this.#messages[Symbol.asyncIterator]();
  }
}
