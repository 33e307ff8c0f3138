import { Listeners } from "../listeners.ts";
import type { ChannelEnd, PeerEndReason } from "./channel-end.ts";
import { CoopError } from "./coop-error.ts";
import { fingerprint } from "./fingerprint.ts";
import type { Hello } from "./hello.ts";
import { confirmation } from "./messages/chunks.ts";
import { Inbox } from "./messages/inbox.ts";
import { Outbox } from "./messages/outbox.ts";
import type { HandshakeState } from "./noise/handshake-state.ts";
import { encodeKey } from "./noise/static-key.ts";
import { TransportSession } from "./noise/transport-session.ts";
import type { RelayLink } from "./relay-link.ts";

export interface AdmittedGuest {
  readonly slot: number;
  readonly handshake: HandshakeState;
  readonly remoteStatic: Uint8Array;
  readonly hello: Hello;
  readonly known: boolean;
  readonly pskIndex: number;
  /** The key is one that only somebody has who was let in before. */
  readonly isMember: boolean;
}

/** What a peer needs of its room. */
export interface PeerRoom {
  /** The room's current one. */
  readonly link: () => RelayLink | null;
  readonly remove: () => void;
}

/** A guest that the host let in. Its session outlives the host's own links to the relay. */
export class Peer implements ChannelEnd<PeerEndReason> {
  readonly slot: number;
  readonly remoteStatic: Uint8Array;
  readonly remoteKey: string;
  readonly handshakeHash: Uint8Array;
  readonly fingerprint: readonly string[];
  readonly hello: Hello;
  /** Whether the room knew the guest's device key. */
  readonly known: boolean;
  /** Which of the room's keys the guest proved. */
  readonly pskIndex: number;
  #isIn: boolean;
  readonly #room: PeerRoom;
  readonly #session: TransportSession;
  readonly #prefix: Uint8Array;
  readonly #inbox = new Inbox();
  readonly #outbox = new Outbox(() => this.#route());
  readonly #onClose = new Listeners<PeerEndReason>();
  #ended = false;

  constructor(guest: AdmittedGuest, room: PeerRoom) {
    this.slot = guest.slot;
    this.remoteStatic = guest.remoteStatic;
    this.remoteKey = encodeKey(guest.remoteStatic);
    this.handshakeHash = guest.handshake.handshakeHash;
    this.fingerprint = fingerprint(this.handshakeHash);
    this.hello = guest.hello;
    this.known = guest.known;
    this.pskIndex = guest.pskIndex;
    this.#isIn = guest.isMember;
    this.#session = new TransportSession(guest.handshake.split());
    this.#prefix = Uint8Array.of(guest.slot);
    this.#room = room;
  }

  /** No stranger, but somebody whom the host has let in. */
  get isIn(): boolean {
    return this.#isIn;
  }

  get open(): boolean {
    return !this.#ended;
  }

  send(message: unknown): Promise<void> {
    return this.#ended ? Promise.reject(guestLeft()) : this.#outbox.send(message);
  }

  /** For whoever knows the guest: they may send large messages from now on. */
  letIn(): void {
    this.#isIn = true;
    this.#inbox.letIn();
  }

  onMessage(listener: (message: unknown) => void): () => void {
    return this.#inbox.listen(listener);
  }

  onClose(listener: (reason: PeerEndReason) => void): () => void {
    return this.#onClose.add(listener);
  }

  /** Removes the guest from the room. */
  close(): void {
    // By then the slot may be somebody else's.
    if (!this.#ended) this.#room.remove();
  }

  /** For the room: tells the guest that its session holds. */
  confirm(link: RelayLink): void {
    link.post(this.#session.sealData(this.#prefix, confirmation));
  }

  /** For the room: a data frame's body. */
  receive(body: Uint8Array): void {
    const plaintext = this.#session.openData(body);
    if (plaintext) this.#inbox.chunk(plaintext);
  }

  /** For the room: its link broke, and frames got lost. */
  interrupted(): void {
    this.#inbox.reset();
  }

  /** For the room. */
  end(reason: PeerEndReason): void {
    if (this.#ended) return;
    this.#ended = true;
    this.#inbox.close();
    this.#outbox.fail(guestLeft());
    this.#onClose.tell(reason);
  }

  #route() {
    const link = this.#room.link();
    if (!link?.open || this.#ended) return null;
    return { link, session: this.#session, prefix: this.#prefix };
  }
}

const guestLeft = () => new CoopError("closed", "This guest has left.");
