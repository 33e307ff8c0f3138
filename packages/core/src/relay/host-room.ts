import { Listeners } from "../listeners.ts";
import { arr, num, rec } from "../loose-values.ts";
import type { PeerEndReason, RelayState } from "./channel-end.ts";
import { CoopError } from "./coop-error.ts";
import { crowdingOut } from "./crowding.ts";
import { FrameType, type HandshakeBody, handshakeFrame, readHandshake } from "./frames.ts";
import { GuestSlot } from "./guest-slot.ts";
import { readHello } from "./hello.ts";
import type { HostRoomOptions } from "./host-room-options.ts";
import { knownPeers } from "./known-peers.ts";
import { HandshakeState } from "./noise/handshake-state.ts";
import { acceptedPsks, provenKey } from "./noise/pre-shared-keys.ts";
import { Peer } from "./peer.ts";
import { Reconnection } from "./reconnection.ts";
import { RelayLink } from "./relay-link.ts";
import {
  CloseCode,
  DEFAULT_LIMITS,
  hostHeaders,
  isRoomId,
  roomPrologue,
  socketUrl,
} from "./relay-protocol.ts";
import { DEFAULT_TIMING, type RelayTiming } from "./relay-timing.ts";

/** Ends once the relay let the host in. */
export async function openHostRoom(options: HostRoomOptions): Promise<HostRoom> {
  const room = new HostRoom(options);
  await room.start();
  return room;
}

/**
 * The host's side of a room. It lets in whoever proves one of the room's pre-shared keys, and comes
 * back by itself when it loses the relay; the guests' sessions go on then.
 */
export class HostRoom {
  readonly roomId: string;
  readonly #options: HostRoomOptions;
  readonly #timing: RelayTiming;
  readonly #isKnown: (publicKey: Uint8Array) => boolean;
  #psks: readonly Uint8Array[];
  #members: number;
  /** As the relay said last. */
  #places = DEFAULT_LIMITS.participants - 1;
  /** Runs while a full room waits for somebody's handshake. */
  #crowded?: NodeJS.Timeout;
  #state: RelayState = "reconnecting";
  #link: RelayLink | null = null;
  #started = false;
  /** Ends the wait for the relay's first word on a new link. */
  #welcomed: () => void = () => {};
  readonly #reconnection: Reconnection;
  /** The guests' connections that the relay announced, by slot. */
  readonly #slots = new Map<number, GuestSlot>();
  readonly #peers = new Map<number, Peer>();
  /** Close codes by slot, for when the link is back. */
  readonly #pendingKicks = new Map<number, number>();
  readonly #onPeer = new Listeners<Peer>();
  readonly #onPeerLeft = new Listeners<{ peer: Peer; reason: PeerEndReason }>();
  readonly #onRelayState = new Listeners<RelayState>();

  constructor(options: HostRoomOptions) {
    if (!isRoomId(options.roomId)) throw new Error("That isn't a co-op room id.");
    this.roomId = options.roomId;
    this.#options = options;
    this.#timing = { ...DEFAULT_TIMING, ...options.timing };
    this.#psks = acceptedPsks(options.psks);
    this.#members = options.members ?? 0;
    this.#isKnown = knownPeers(options.knownPeers);
    this.#reconnection = new Reconnection({
      connect: () => this.#connect(),
      isOver: (failure) => this.#endedBy(failure),
      backoff: this.#timing.backoff,
    });
  }

  /** Later losses of the link are the room's own business. */
  async start(): Promise<void> {
    try {
      await this.#connect();
    } catch (error) {
      this.#shutDown("relay-closed");
      throw error;
    }
  }

  get state(): RelayState {
    return this.#state;
  }

  get peers(): readonly Peer[] {
    return [...this.#peers.values()];
  }

  /** A guest was let in. */
  onPeer(listener: (peer: Peer) => void): () => void {
    return this.#onPeer.add(listener);
  }

  onPeerLeft(listener: (left: { peer: Peer; reason: PeerEndReason }) => void): () => void {
    return this.#onPeerLeft.add(listener);
  }

  onRelayState(listener: (state: RelayState) => void): () => void {
    return this.#onRelayState.add(listener);
  }

  /** For later handshakes; sessions that exist stay. */
  setPsks(psks: readonly Uint8Array[], members = 0): void {
    this.#psks = acceptedPsks(psks);
    this.#members = members;
    this.#keepPlaces();
  }

  /** Has the relay disconnect a guest; the code, from 4010 to 4019, tells it why. */
  kick(slot: number, code: number = CloseCode.removed): void {
    this.#endPeer(slot, "closed");
    this.#dropSlot(slot);
    if (this.#link?.open) postKick(this.#link, slot, code);
    else this.#pendingKicks.set(slot, code);
  }

  /** Leaves the room, which stays at the relay until it's deleted. */
  close(): void {
    this.#shutDown("closed");
  }

  async #connect(): Promise<void> {
    const { relayUrl, hostToken } = this.#options;
    const welcome = Promise.withResolvers<boolean>();
    this.#welcomed = () => welcome.resolve(true);
    const handlers = {
      opened: (link: RelayLink) => {
        if (this.#state !== "closed") this.#link = link;
      },
      text: (link: RelayLink, message: Record<string, unknown>) => {
        if (link === this.#link) this.#told(link, message);
      },
      binary: (link: RelayLink, frame: Uint8Array) => {
        if (link === this.#link) this.#received(link, frame);
      },
      closed: (link: RelayLink, code: number) => {
        if (link === this.#link) this.#linkClosed(code);
      },
    };
    const url = socketUrl(relayUrl, this.roomId, "host");
    const link = await RelayLink.open(url, this.#timing, handlers, hostHeaders(hostToken));
    if (this.#state === "closed") {
      link.close();
      return;
    }
    const timer = setTimeout(() => welcome.resolve(false), this.#timing.handshakeMs);
    void link.ended.then(() => welcome.resolve(false));
    const isIn = await welcome.promise;
    clearTimeout(timer);
    if (isIn) return;
    if (link === this.#link) link.terminate();
    throw new CoopError("network", "The co-op relay didn't let the host in.");
  }

  /** Whether a failure to connect again is the room's end. */
  #endedBy(failure: unknown): boolean {
    const code = failure instanceof CoopError ? failure.code : null;
    if (code === "not_found") this.#shutDown("room-closed");
    if (code === "forbidden") this.#shutDown("relay-closed");
    return this.#state === "closed";
  }

  #linkClosed(code: number): void {
    this.#link = null;
    for (const slot of this.#slots.values()) slot.forget();
    for (const peer of this.peers) peer.interrupted();
    if (!this.#started) return;
    if (code === CloseCode.roomClosed) this.#shutDown("room-closed");
    if (code === CloseCode.replaced) this.#shutDown("relay-closed");
    this.#setState("reconnecting");
    this.#reconnection.schedule();
  }

  #told(link: RelayLink, message: Record<string, unknown>): void {
    const { slot } = message;
    if (message.t === "welcome") {
      const limits = rec(message.limits);
      link.setLimits(limits);
      this.#places = (num(limits.participants) ?? DEFAULT_LIMITS.participants) - 1;
      this.#welcome(link, new Set(arr(message.slots).filter(isSlot)));
    } else if (message.t === "joined" && isSlot(slot)) {
      this.#left(slot);
      this.#slots.set(slot, new GuestSlot(this.#timing.now()));
      this.#keepPlaces();
    } else if (message.t === "left" && isSlot(slot)) {
      this.#left(slot);
      this.#pendingKicks.delete(slot);
    }
  }

  /** The link is up, with these guests connected now. */
  #welcome(link: RelayLink, present: Set<number>): void {
    for (const slot of [...this.#peers.keys(), ...this.#slots.keys()])
      if (!present.has(slot)) this.#left(slot);
    for (const [slot, code] of this.#pendingKicks)
      if (present.delete(slot)) postKick(link, slot, code);
    this.#pendingKicks.clear();
    for (const slot of present) {
      if (!this.#slots.has(slot)) this.#slots.set(slot, new GuestSlot(this.#timing.now()));
      const peer = this.#peers.get(slot);
      if (peer) peer.confirm(link);
      else postReset(link, slot);
    }
    this.#keepPlaces();
    this.#reconnection.succeeded();
    this.#started = true;
    this.#setState("connected");
    this.#welcomed();
  }

  #received(link: RelayLink, frame: Uint8Array): void {
    const [number, type] = frame;
    const slot = number === undefined ? undefined : this.#slots.get(number);
    if (number === undefined || !slot) return;
    const body = frame.subarray(2);
    if (type === FrameType.data) {
      const peer = this.#peers.get(number);
      if (peer) peer.receive(body);
      else postReset(link, number);
      return;
    }
    const handshake = readHandshake(body);
    if (!handshake) return;
    if (type === FrameType.hello1) this.#answer(link, number, slot, handshake);
    if (type === FrameType.hello3) this.#admit(link, number, slot, handshake);
  }

  /**
   * Answers the first message of a handshake. Anybody can send or repeat one, so a session that the
   * slot has stays until a new handshake is complete.
   */
  #answer(link: RelayLink, number: number, slot: GuestSlot, first: HandshakeBody): void {
    if (!slot.mayStart(this.#timing.now())) {
      this.#refuse(number, CloseCode.handshakes);
      return;
    }
    slot.forget();
    const { staticKey } = this.#options;
    const prologue = roomPrologue(this.roomId);
    const handshake = new HandshakeState({ initiator: false, staticKey, prologue });
    try {
      handshake.readMessage(first.message);
      const answer = { attempt: first.attempt, message: handshake.writeMessage() };
      link.post(handshakeFrame(Uint8Array.of(number), FrameType.hello2, answer));
    } catch {
      this.#refuse(number, CloseCode.refused);
      return;
    }
    slot.wait(handshake, first.attempt, this.#timing.handshakeMs);
  }

  /** The guest's last message: it proves a pre-shared key, and says who comes. */
  #admit(link: RelayLink, number: number, slot: GuestSlot, last: HandshakeBody): void {
    if (slot.attempt !== null && slot.attempt !== last.attempt) return;
    const waiting = slot.take();
    if (!waiting) {
      postReset(link, number);
      return;
    }
    const proven = provenKey(waiting, last.message, this.#psks);
    const remoteStatic = proven?.handshake.remoteStatic;
    const hello = proven && readHello(proven.payload);
    if (!proven || !remoteStatic || !hello) {
      this.#refuse(number, CloseCode.refused);
      return;
    }
    this.#endPeer(number, "rejoined");
    // Whoever heard of that may have closed the room, or removed the guest.
    if (this.#slots.get(number) !== slot) return;
    const { handshake, pskIndex } = proven;
    const known = this.#isKnown(remoteStatic);
    const isMember = pskIndex >= this.#psks.length - this.#members;
    const peer = new Peer(
      { slot: number, handshake, remoteStatic, hello, known, pskIndex, isMember },
      { link: () => this.#link, remove: () => this.kick(number) },
    );
    this.#peers.set(number, peer);
    peer.confirm(link);
    this.#onPeer.tell(peer);
    this.#keepPlaces();
  }

  /** Those who were let in must be able to come back, however many strangers know the room. */
  #keepPlaces(): void {
    clearTimeout(this.#crowded);
    const patience = this.#timing.handshakeMs / 4;
    const people = {
      slots: this.#slots,
      peers: this.#peers,
      places: this.#places,
      members: this.#members,
    };
    const isLate = ({ since }: GuestSlot) => this.#timing.now() - since >= patience;
    for (const { slot, code } of crowdingOut(people, isLate)) this.kick(slot, code);
    const isWaiting = this.#slots.size >= this.#places && this.#slots.size > this.#peers.size;
    if (isWaiting) this.#crowded = setTimeout(() => this.#keepPlaces(), patience).unref();
  }

  /** A failed handshake costs no guest the session that it has. */
  #refuse(slot: number, code: number): void {
    if (!this.#peers.has(slot)) this.kick(slot, code);
  }

  #left(slot: number): void {
    this.#endPeer(slot, "left");
    this.#dropSlot(slot);
  }

  #endPeer(slot: number, reason: PeerEndReason): void {
    const peer = this.#peers.get(slot);
    if (!peer) return;
    this.#peers.delete(slot);
    peer.end(reason);
    this.#onPeerLeft.tell({ peer, reason });
  }

  #dropSlot(slot: number): void {
    this.#slots.get(slot)?.forget();
    this.#slots.delete(slot);
  }

  #setState(state: RelayState): void {
    // Whoever hears of a lost guest or link may close the room, which is final.
    if (this.#state === state || this.#state === "closed") return;
    this.#state = state;
    this.#onRelayState.tell(state);
  }

  #shutDown(reason: PeerEndReason): void {
    if (this.#state === "closed") return;
    this.#reconnection.stop();
    clearTimeout(this.#crowded);
    const link = this.#link;
    this.#link = null;
    link?.close();
    for (const slot of [...this.#peers.keys()]) this.#endPeer(slot, reason);
    for (const slot of [...this.#slots.keys()]) this.#dropSlot(slot);
    this.#setState("closed");
  }
}

/** A frame has one byte for it; the relay can't make us keep more guests than that. */
const isSlot = (value: unknown): value is number =>
  typeof value === "number" && Number.isInteger(value) && value >= 0 && value <= 255;

function postKick(link: RelayLink, slot: number, code: number): void {
  link.post(JSON.stringify({ t: "kick", slot, code }));
}

/** Makes the guest start a new handshake. Strangers can ask for any number of these. */
function postReset(link: RelayLink, slot: number): void {
  if (!link.congested) link.post(Uint8Array.of(slot, FrameType.reset));
}
