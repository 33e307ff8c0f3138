/*
 * Opens a WebSocket and offers its messages as an async iteration. The event handlers put messages
 * in a queue and wake the reader, which empties the queue and then sleeps until the next message
 * or the close. Aborting the signal ends the connection at any stage.
 */
import { WebSocket } from "ws";
import type { MediaSocket, OpenSocket } from "./media-socket.ts";

/** Previews of a whole clip are the largest messages that come. */
const MAX_MESSAGE_BYTES = 256 * 1_048_576;

export const openSocket: OpenSocket = async (url, signal) => {
  signal.throwIfAborted();
  const socket = new DirectSocket(url, signal);
  await socket.opening;
  return socket;
};

class DirectSocket implements MediaSocket {
  readonly opening: Promise<void>;
  readonly #socket: WebSocket;
  readonly #messages: (string | Uint8Array)[] = [];
  /**
   * There is room for one waiting reader, so only one loop may iterate over a socket at a time.
   */
  #wakeReader = () => {};
  #isClosed = false;
  #failure: Error | undefined;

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
      // The ws library may deliver a message as one buffer or as a list of fragments; both become
      // one buffer here.
      const bytes = Array.isArray(data) ? Buffer.concat(data) : Buffer.from(data as ArrayBuffer);
      this.#messages.push(isBinary ? bytes : bytes.toString());
      this.#wakeReader();
    });
    socket.on("error", () => {
      // After an abort no failure is kept, so a running iteration ends quietly while a pending
      // opening rejects with the signal's reason. Once the socket has opened, the rejection has no
      // effect.
      this.#failure = signal.aborted
        ? undefined
        : new Error(`The connection to ${new URL(url).host} failed.`);
      opening.reject(this.#failure ?? signal.reason);
    });
    socket.on("close", () => {
      this.#isClosed = true;
      signal.removeEventListener("abort", abort);
      // Without this a reader that sleeps when the connection ends would wait forever.
      this.#wakeReader();
    });
  }

  send(text: string): void {
    // Text sent before the opening or after the close is dropped without an error.
    if (this.#socket.readyState === WebSocket.OPEN) this.#socket.send(text);
  }

  close(): void {
    this.#socket.close();
  }

  async *[Symbol.asyncIterator](): AsyncGenerator<string | Uint8Array> {
    for (;;) {
      // The queue goes before the closed flag, so messages that arrived ahead of a close or
      // failure are still delivered.
      const message = this.#messages.shift();
      if (message !== undefined) {
        yield message;
      } else if (this.#isClosed) {
        if (this.#failure) throw this.#failure;
        return;
      } else {
        await new Promise<void>((wake) => {
          this.#wakeReader = wake;
        });
      }
    }
  }
}
