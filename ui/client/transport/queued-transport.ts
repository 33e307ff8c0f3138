import type { RpcMessage } from "@velmora/protocol/rpc/jsonrpc";
import type { RpcTransport } from "./rpc-transport.ts";

type Handlers<Value> = Set<(value: Value) => void>;

/** What all transports share: messages sent while there is no link wait, and go out first. */
export abstract class QueuedTransport<Packet> implements RpcTransport {
  readonly #onMessage: Handlers<unknown> = new Set();
  readonly #onClose: Handlers<void> = new Set();
  readonly #onReconnect: Handlers<void> = new Set();
  readonly #onStatus: Handlers<boolean> = new Set();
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

  onMessage(handler: (message: unknown) => void) {
    return added(this.#onMessage, handler);
  }
  onClose(handler: () => void) {
    return added(this.#onClose, handler);
  }
  onReconnect(handler: () => void) {
    return added(this.#onReconnect, handler);
  }
  onStatus(handler: (up: boolean) => void) {
    return added(this.#onStatus, handler);
  }

  protected get isUp(): boolean {
    return this.#post !== null;
  }

  protected received(message: unknown): void {
    tell(this.#onMessage, message);
  }

  protected linkUp(post: (packet: Packet) => void): void {
    this.#post = post;
    const waiting = this.#waiting;
    this.#waiting = [];
    for (const packet of waiting) post(packet);
    tell(this.#onStatus, true);
    if (this.#hasBeenUp) tell(this.#onReconnect, undefined);
    this.#hasBeenUp = true;
  }

  /** The link went down, or a try to bring it up failed. */
  protected linkDown(): void {
    const wasUp = this.isUp;
    this.#post = null;
    if (wasUp) tell(this.#onClose, undefined);
    tell(this.#onStatus, false);
  }
}

function added<Value>(handlers: Handlers<Value>, handler: (value: Value) => void): () => void {
  handlers.add(handler);
  return () => void handlers.delete(handler);
}

function tell<Value>(handlers: Handlers<Value>, value: Value): void {
  for (const handler of [...handlers]) handler(value);
}
