import { CoopError, offlineError } from "../coop-error.ts";
import { SEAL_BYTES, type TransportSession } from "../noise/transport-session.ts";
import type { RelayLink } from "../relay-link.ts";
import { CHUNK_BYTES, CHUNK_HEADER, writeChunk } from "./chunks.ts";
import { encode } from "./message-bytes.ts";

/** Where frames go now, and what seals them. */
export interface OutboxRoute {
  readonly link: Pick<RelayLink, "writable" | "send">;
  readonly session: TransportSession;
  /** A host's slot byte. */
  readonly prefix: Uint8Array;
}

const MAX_PENDING_SENDS = 1024;
const MAX_ID = 0xffff_ffff;

interface Sending {
  readonly message: unknown;
  readonly sent: PromiseWithResolvers<void>;
}

/**
 * Sends messages one after another. One that the link lost on the way fails, and the next tries
 * its own luck: nothing is sent again by itself.
 */
export class Outbox {
  readonly #route: () => OutboxRoute | null;
  #queue: Sending[] = [];
  #pumping = false;
  #nextId = 1;

  /** `route` answers null while nothing can be sent. */
  constructor(route: () => OutboxRoute | null) {
    this.#route = route;
  }

  /** Ends once the operating system has the whole message. */
  send(message: unknown): Promise<void> {
    if (this.#queue.length >= MAX_PENDING_SENDS) {
      const busy = "Too many co-op messages are waiting; wait for earlier sends.";
      return Promise.reject(new CoopError("busy", busy));
    }
    const sent = Promise.withResolvers<void>();
    this.#queue.push({ message, sent });
    if (!this.#pumping) void this.#pump();
    return sent.promise;
  }

  /** Gives up all that waits. */
  fail(error: Error): void {
    const waiting = this.#queue;
    this.#queue = [];
    for (const { sent } of waiting) sent.reject(error);
  }

  async #pump(): Promise<void> {
    this.#pumping = true;
    for (let first = this.#queue[0]; first; first = this.#queue[0]) {
      const { message, sent } = first;
      const settle = await this.#write(message).then(
        () => sent.resolve,
        (error: unknown) => () => sent.reject(error),
      );
      // Gone already if all was given up meanwhile.
      if (this.#queue[0] === first) this.#queue.shift();
      settle();
    }
    this.#pumping = false;
  }

  async #write(message: unknown): Promise<void> {
    const route = this.#route();
    if (!route) throw offlineError();
    const { bytes, compressed } = await encode(message);
    const id = this.#nextId;
    this.#nextId = (id % MAX_ID) + 1;
    const count = Math.max(1, Math.ceil(bytes.length / CHUNK_BYTES));
    let lastSend = Promise.resolve();
    for (let index = 0; index < count; index++) {
      const data = bytes.subarray(index * CHUNK_BYTES, (index + 1) * CHUNK_BYTES);
      await route.link.writable(route.prefix.length + SEAL_BYTES + CHUNK_HEADER + data.length);
      this.#refuseOtherRoute(route);
      const chunk = writeChunk({ compressed, id, index, count, data });
      lastSend = route.link.send(route.session.sealData(route.prefix, chunk));
      // Only the last one's failure counts: a broken link lets no later chunk through.
      lastSend.catch(() => {});
    }
    await lastSend;
  }

  /** Nobody could put a message together that came half over another link or session. */
  #refuseOtherRoute({ link, session }: OutboxRoute): void {
    const now = this.#route();
    if (now?.link !== link || now.session !== session) throw offlineError();
  }
}
