/*
 * Turns a pair of callbacks into a port: outgoing frames go to the writer, incoming messages to
 * the listeners. Messages that arrive early are queued until the first listener's microtask runs,
 * then replayed in order. Closing from either side ends in `closed`, which takes effect once.
 */
import type { Frame, Port } from "./channel.ts";

/** One end of a port. It keeps what comes before anybody listens. */
export class PortEnd implements Port {
  readonly #write: (frame: Omit<Frame, "port">) => void;
  readonly #forget: () => void;
  readonly #listeners = new Set<(message: unknown, port: Port | null) => void>();
  readonly #closeListeners = new Set<() => void>();
  /**
   * An array while messages are held back; null from the first delivery on, when they go straight
   * to the listeners.
   */
  #waiting: (readonly [message: unknown, port: Port | null])[] | null = [];
  #isClosed = false;

  constructor(write: (frame: Omit<Frame, "port">) => void, forget: () => void) {
    this.#write = write;
    this.#forget = forget;
  }

  post(message: unknown): void {
    this.send({ message });
  }

  send(frame: Omit<Frame, "port">): void {
    if (!this.#isClosed) this.#write(frame);
  }

  onMessage(listener: (message: unknown, port: Port | null) => void): () => void {
    this.#listeners.add(listener);
    // A moment later, so that the caller has finished what the messages need.
    queueMicrotask(() => this.#deliverWaiting());
    return () => this.#listeners.delete(listener);
  }

  onClose(listener: () => void): () => void {
    if (this.#isClosed) queueMicrotask(listener);
    else this.#closeListeners.add(listener);
    return () => this.#closeListeners.delete(listener);
  }

  close(): void {
    // Must come before `closed()`, which sets the flag that makes `send` drop frames.
    this.send({ closes: true });
    this.closed();
  }

  received(message: unknown, port: Port | null): void {
    if (this.#waiting) this.#waiting.push([message, port]);
    else for (const listener of [...this.#listeners]) listener(message, port);
  }

  closed(): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    this.#forget();
    for (const listener of this.#closeListeners) listener();
  }

  #deliverWaiting(): void {
    const waiting = this.#waiting ?? [];
    // Cleared before the replay, or `received` would queue each message again.
    this.#waiting = null;
    for (const [message, port] of waiting) this.received(message, port);
  }
}
