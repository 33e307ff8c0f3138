import { type Chunk, MAX_CHUNKS, readChunk } from "./chunks.ts";
import {
  decode,
  MAX_MESSAGE_BYTES,
  type MessageBytes,
  SMALL_MESSAGE_BYTES,
} from "./message-bytes.ts";

const MAX_EARLY_MESSAGES = 64;
const MAX_EARLY_BYTES = 8 * 1024 * 1024;
/** One message of any size, and others beside it. */
const MAX_WAITING_BYTES = 2 * MAX_MESSAGE_BYTES;

type Listener = (message: unknown) => void;

/** A message whose last chunk isn't here yet. */
interface Unfinished {
  readonly first: Chunk;
  readonly parts: Uint8Array[];
  bytes: number;
}

/**
 * Puts messages together again and hands them on in order. Whatever doesn't fit is dropped without
 * a word: the other side may send anything.
 */
export class Inbox {
  /** Anybody with an invite can send something. */
  #maxBytes = SMALL_MESSAGE_BYTES;
  #unfinished: Unfinished | null = null;
  /** Of messages that are whole, and that those before them keep waiting. */
  #waitingBytes = 0;
  #deliveries = Promise.resolve();
  readonly #listeners = new Set<Listener>();
  /** What came before anybody listened. */
  #early: { readonly message: unknown; readonly bytes: number }[] = [];
  #firstListener: Listener | null = null;
  #closed = false;

  /** The other side is somebody who may send large messages. */
  letIn(): void {
    this.#maxBytes = MAX_MESSAGE_BYTES;
  }

  /** Takes a plain message that may be a chunk. */
  chunk(plaintext: Uint8Array): void {
    const chunk = readChunk(plaintext);
    if (!chunk || this.#closed) return;
    const unfinished = chunk.index === 0 ? { first: chunk, parts: [], bytes: 0 } : this.#unfinished;
    this.#unfinished = null;
    if (!unfinished || !isNext(chunk, unfinished)) return;
    unfinished.parts.push(chunk.data);
    unfinished.bytes += chunk.data.length;
    if (unfinished.bytes > this.#maxBytes) return;
    if (unfinished.parts.length < chunk.count) {
      this.#unfinished = unfinished;
      return;
    }
    // Who sends faster than messages can be read would fill the memory.
    if (this.#waitingBytes + unfinished.bytes > MAX_WAITING_BYTES) return;
    const bytes = Buffer.concat(unfinished.parts);
    const { compressed } = unfinished.first;
    this.#waitingBytes += bytes.length;
    this.#deliveries = this.#deliveries.then(async () => {
      await this.#deliver({ bytes, compressed });
      this.#waitingBytes -= bytes.length;
    });
  }

  listen(listener: Listener): () => void {
    const own = (message: unknown) => {
      try {
        listener(message);
      } catch {
        // The others get the message all the same.
      }
    };
    this.#listeners.add(own);
    if (this.#early.length > 0 && !this.#firstListener) {
      this.#firstListener = own;
      queueMicrotask(() => this.#deliverEarly());
    }
    return () => {
      this.#listeners.delete(own);
    };
  }

  /** Frames may be missing from here on, so what was begun can't be finished. */
  reset(): void {
    this.#unfinished = null;
  }

  close(): void {
    this.#closed = true;
    this.#unfinished = null;
    this.#early = [];
    this.#listeners.clear();
  }

  async #deliver(received: MessageBytes): Promise<void> {
    let message: unknown;
    try {
      message = await decode(received, this.#maxBytes);
    } catch {
      return;
    }
    if (this.#closed) return;
    this.#deliverEarly();
    if (this.#listeners.size === 0) this.#hold(message, received.bytes.length);
    for (const listener of [...this.#listeners]) listener(message);
  }

  #hold(message: unknown, bytes: number): void {
    const held = this.#early.reduce((sum, early) => sum + early.bytes, 0);
    if (this.#early.length < MAX_EARLY_MESSAGES && held + bytes <= MAX_EARLY_BYTES)
      this.#early.push({ message, bytes });
  }

  /** Newer messages wait for these, so that the first listener gets all in order. */
  #deliverEarly(): void {
    const listener = this.#firstListener;
    if (!listener) return;
    const early = this.#early;
    this.#early = [];
    this.#firstListener = null;
    for (const { message } of early) listener(message);
  }
}

function isNext({ id, index, count }: Chunk, { first, parts }: Unfinished): boolean {
  const valid = count <= MAX_CHUNKS && index < count;
  return valid && id === first.id && count === first.count && index === parts.length;
}
