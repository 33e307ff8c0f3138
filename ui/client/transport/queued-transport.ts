import type { RpcMessage } from "@velmora/protocol/rpc/jsonrpc";
import { createSignal } from "../signal.ts";
import type { RpcTransport } from "./rpc-transport.ts";

/** What all transports share: messages sent while there is no link wait, and go out first. */
export abstract class QueuedTransport<Packet> implements RpcTransport {
  readonly #message = createSignal<unknown>();
  readonly #close = createSignal();
  readonly #reconnect = createSignal();
  readonly #status = createSignal<boolean>();
  #waiting: Packet[] = [];
  #post: ((packet: Packet) => void) | null = null;
  #hasBeenUp = false;

  /** What goes over the link; made at once, so that a later change of the message isn't sent. */
  protected abstract pack(message: RpcMessage): Packet;

  send(message: RpcMessage): void {
    const packet = this.pack(message);
    if (this.#post) this.#post(packet);
    else this.#waiting.push(packet);
  }

  onMessage = this.#message.on;
  onClose = this.#close.on;
  onReconnect = this.#reconnect.on;
  onStatus = this.#status.on;

  protected get isUp(): boolean {
    return this.#post !== null;
  }

  protected received(message: unknown): void {
    this.#message.emit(message);
  }

  protected linkUp(post: (packet: Packet) => void): void {
    this.#post = post;
    const waiting = this.#waiting;
    this.#waiting = [];
    for (const packet of waiting) post(packet);
    this.#status.emit(true);
    if (this.#hasBeenUp) this.#reconnect.emit();
    this.#hasBeenUp = true;
  }

  /** The link went down, or a try to bring it up failed. */
  protected linkDown(): void {
    const wasUp = this.isUp;
    this.#post = null;
    if (wasUp) this.#close.emit();
    this.#status.emit(false);
  }
}
