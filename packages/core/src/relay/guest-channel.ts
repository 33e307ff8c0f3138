import { Listeners } from "../listeners.ts";
import { rec } from "../loose-values.ts";
import { messageOf } from "../message-of.ts";
import type { ChannelEnd, GuestEndReason } from "./channel-end.ts";
import { CoopError } from "./coop-error.ts";
import { fingerprint } from "./fingerprint.ts";
import { FrameType } from "./frames.ts";
import { endReason, joinFailure } from "./guest-close.ts";
import { type AnsweredHandshake, GuestHandshakes, type GuestSession } from "./guest-handshakes.ts";
import { readHello } from "./hello.ts";
import type { JoinRoomOptions, JoinStatus } from "./join-room-options.ts";
import { keyBytes } from "./known-peers.ts";
import { isConfirmation } from "./messages/chunks.ts";
import { Inbox } from "./messages/inbox.ts";
import { Outbox } from "./messages/outbox.ts";
import { acceptedPsk } from "./noise/pre-shared-keys.ts";
import { encodeKey, sameKey } from "./noise/static-key.ts";
import { Reconnection } from "./reconnection.ts";
import { RelayLink } from "./relay-link.ts";
import { isRoomId, socketUrl } from "./relay-protocol.ts";
import { DEFAULT_TIMING, type RelayTiming } from "./relay-timing.ts";

const JOIN_MS = 120_000;

/** Ends once the host has let this guest in. */
export async function joinRoom(options: JoinRoomOptions): Promise<GuestChannel> {
  const channel = new GuestChannel(options);
  await channel.start();
  return channel;
}

/**
 * A guest's side of a room. After the first join it comes back by itself. While the host is away
 * its session is kept, and goes on if the host still knows it.
 */
export class GuestChannel implements ChannelEnd<GuestEndReason> {
  readonly roomId: string;
  readonly #options: JoinRoomOptions;
  readonly #timing: RelayTiming;
  #psk: Uint8Array;
  /** The only one accepted: given, or that of the first session. */
  #hostKey: Uint8Array | null;
  #link: RelayLink | null = null;
  #hostPresent = false;
  readonly #handshakes: GuestHandshakes;
  /** Waits for the host's confirmation. */
  #pending: GuestSession | null = null;
  #session: GuestSession | null = null;
  #handshakeHash: Uint8Array = new Uint8Array();
  #ready = false;
  #closed = false;
  /** Until the first session is confirmed. */
  #join: PromiseWithResolvers<void> | null = null;
  #hadSession = false;
  #stepTimer?: NodeJS.Timeout;
  readonly #reconnection: Reconnection;
  readonly #inbox = new Inbox();
  readonly #outbox = new Outbox(() => this.#route());
  readonly #onClose = new Listeners<GuestEndReason>();
  readonly #onHost = new Listeners<boolean>();
  readonly #onReconnected = new Listeners<void>();

  constructor(options: JoinRoomOptions) {
    if (!isRoomId(options.roomId)) throw new Error("That isn't a co-op room id.");
    this.roomId = options.roomId;
    this.#options = options;
    this.#timing = { ...DEFAULT_TIMING, ...options.timing };
    const hello = Buffer.from(JSON.stringify(options.hello));
    if (!readHello(hello))
      throw new Error("The hello needs a name and a version, in at most 4096 bytes of JSON.");
    this.#handshakes = new GuestHandshakes(options.staticKey, options.roomId, hello);
    this.#psk = acceptedPsk(options.psk);
    this.#hostKey = options.hostKey === undefined ? null : keyBytes(options.hostKey);
    this.#reconnection = new Reconnection({
      connect: () => this.#connect(),
      isOver: (failure) => this.#endedBy(failure),
      backoff: this.#timing.backoff,
    });
  }

  /** Until the host confirms the first session, only its silence makes this side try again. */
  async start(): Promise<void> {
    const { signal, timeoutMs = JOIN_MS } = this.#options;
    const join = Promise.withResolvers<void>();
    this.#join = join;
    const late = new CoopError("timeout", "The host didn't answer in time.");
    const timer = setTimeout(() => this.#failJoin(late), timeoutMs);
    const cancel = () => this.#failJoin(new CoopError("aborted", "Joining was cancelled."));
    signal?.addEventListener("abort", cancel);
    if (signal?.aborted) cancel();
    else this.#connectFirst();
    try {
      await join.promise;
    } finally {
      clearTimeout(timer);
      signal?.removeEventListener("abort", cancel);
    }
  }

  /** Empty until a host key is known. */
  get remoteStatic(): Uint8Array {
    return new Uint8Array(this.#hostKey ?? []);
  }

  get remoteKey(): string {
    return encodeKey(this.remoteStatic);
  }

  get handshakeHash(): Uint8Array {
    return this.#handshakeHash;
  }

  /** Changes with each new session; fails before the first. */
  get fingerprint(): readonly string[] {
    return fingerprint(this.#handshakeHash);
  }

  get open(): boolean {
    return !this.#closed;
  }

  /** Whether messages can go out now. */
  get ready(): boolean {
    return this.#ready;
  }

  /** As far as the relay said. */
  get hostPresent(): boolean {
    return this.#hostPresent;
  }

  send(message: unknown): Promise<void> {
    return this.#closed ? Promise.reject(channelClosed()) : this.#outbox.send(message);
  }

  /** The host has let this guest in, and may send large messages from now on. */
  letIn(): void {
    this.#inbox.letIn();
  }

  onMessage(listener: (message: unknown) => void): () => void {
    return this.#inbox.listen(listener);
  }

  /** Called only if there ever was a session. */
  onClose(listener: (reason: GuestEndReason) => void): () => void {
    return this.#onClose.add(listener);
  }

  /** The host came to the relay, or went. */
  onHost(listener: (present: boolean) => void): () => void {
    return this.#onHost.add(listener);
  }

  /** After a gap, messages can go out again. */
  onReconnected(listener: () => void): () => void {
    return this.#onReconnected.add(listener);
  }

  /** For the next handshake; the session stays as it is. */
  setPsk(psk: Uint8Array): void {
    this.#psk = acceptedPsk(psk);
  }

  close(): void {
    this.#shutDown("closed");
  }

  #connectFirst(): void {
    this.#report("connecting");
    this.#connect().catch((error: unknown) => {
      const failure =
        error instanceof CoopError ? error : new CoopError("network", messageOf(error));
      this.#failJoin(failure);
    });
  }

  async #connect(): Promise<void> {
    const url = socketUrl(this.#options.relayUrl, this.roomId, "guest");
    await RelayLink.open(url, this.#timing, {
      opened: (link) => {
        if (this.#closed) link.close();
        else this.#link = link;
      },
      text: (link, message) => {
        if (link === this.#link) this.#told(link, message);
      },
      binary: (link, frame) => {
        if (link === this.#link) this.#received(frame);
      },
      closed: (link, code) => {
        if (link === this.#link) this.#linkClosed(code);
      },
    });
  }

  #told(link: RelayLink, message: Record<string, unknown>): void {
    if (message.t === "welcome") {
      link.setLimits(rec(message.limits));
      this.#reconnection.succeeded();
      const present = message.host === true;
      this.#hostSeen(present, present);
    } else if (message.t === "host") {
      this.#hostSeen(message.present === true, true);
    }
  }

  #hostSeen(present: boolean, isNews: boolean): void {
    const changed = present !== this.#hostPresent;
    this.#hostPresent = present;
    if (changed && isNews) this.#onHost.tell(present);
    if (!present) {
      this.#forgetHandshake();
      this.#interrupt();
      this.#report("waiting-for-host");
    } else if (this.#session) {
      // The host confirms the session that it kept, if it did.
      if (!this.#ready) this.#awaitHost();
    } else if (!this.#handshakes.isGoing && !this.#pending) {
      this.#startHandshake();
    }
  }

  #startHandshake(): void {
    if (!this.#link?.open || this.#closed) return;
    this.#forgetSession();
    this.#link.post(this.#handshakes.begin(this.#psk));
    this.#report("handshaking");
    this.#awaitHost();
  }

  /** The host's next step must come in time, or all starts again. */
  #awaitHost(): void {
    clearTimeout(this.#stepTimer);
    this.#stepTimer = setTimeout(() => {
      this.#forgetHandshake();
      if (this.#hostPresent && !this.#ready) this.#startHandshake();
    }, this.#timing.handshakeMs).unref();
  }

  #received(frame: Uint8Array): void {
    const body = frame.subarray(1);
    switch (frame[0]) {
      case FrameType.hello2: {
        const answered = this.#handshakes.read(body);
        // Without an answer the timer starts the next handshake.
        if (answered) this.#finishHandshake(answered);
        break;
      }
      case FrameType.data:
        if (this.#pending) this.#confirm(this.#pending, body);
        else if (this.#session) this.#open(this.#session, body);
        break;
      case FrameType.reset:
        if (!this.#session && !this.#pending) break;
        this.#forgetSession();
        if (this.#hostPresent) this.#startHandshake();
    }
  }

  /** A host with another key than before hears nothing more from us. */
  #finishHandshake({ hostKey, finish }: AnsweredHandshake): void {
    if (this.#hostKey && !sameKey(this.#hostKey, hostKey)) {
      this.#hostKeyChanged();
      return;
    }
    const { frame, session } = finish();
    this.#pending = session;
    this.#link?.post(frame);
    this.#awaitHost();
  }

  #hostKeyChanged(): void {
    const message = "The host's device key isn't the one this room was joined with.";
    if (this.#join) this.#failJoin(new CoopError("host_key_changed", message));
    else this.#shutDown("host-key-changed");
  }

  /** Nothing but the host's confirmation makes a new session hold. */
  #confirm(pending: GuestSession, body: Uint8Array): void {
    const plaintext = pending.transport.openData(body);
    if (!plaintext || !isConfirmation(plaintext)) return;
    this.#pending = null;
    this.#session = pending;
    this.#handshakeHash = pending.handshakeHash;
    this.#hostKey ??= pending.hostKey;
    this.#nowReady();
  }

  #open(session: GuestSession, body: Uint8Array): void {
    const plaintext = session.transport.openData(body);
    if (!plaintext) return;
    if (!isConfirmation(plaintext)) this.#inbox.chunk(plaintext);
    else if (!this.#ready) this.#nowReady();
  }

  #nowReady(): void {
    clearTimeout(this.#stepTimer);
    this.#ready = true;
    const join = this.#join;
    this.#join = null;
    this.#hadSession = true;
    if (join) join.resolve();
    else this.#onReconnected.tell();
  }

  #linkClosed(code: number): void {
    this.#link = null;
    this.#forgetHandshake();
    this.#forgetSession();
    const wasPresent = this.#hostPresent;
    this.#hostPresent = false;
    if (this.#join) {
      this.#failJoin(joinFailure(code));
      return;
    }
    if (wasPresent) this.#onHost.tell(false);
    const reason = endReason(code);
    if (reason) this.#shutDown(reason);
    else this.#reconnection.schedule();
  }

  /** Whether a failure to connect again is the channel's end. */
  #endedBy(failure: unknown): boolean {
    const isGone = failure instanceof CoopError && failure.code === "not_found";
    if (isGone) this.#shutDown("room-closed");
    return isGone;
  }

  #forgetHandshake(): void {
    clearTimeout(this.#stepTimer);
    this.#handshakes.forget();
    this.#pending = null;
  }

  #forgetSession(): void {
    this.#interrupt();
    this.#session = null;
    this.#pending = null;
  }

  /** Frames may be missing from here on. */
  #interrupt(): void {
    this.#ready = false;
    this.#inbox.reset();
  }

  #failJoin(error: CoopError): void {
    const join = this.#join;
    if (!join) return;
    this.#join = null;
    this.#shutDown("closed");
    join.reject(error);
  }

  #shutDown(reason: GuestEndReason): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#ready = false;
    this.#reconnection.stop();
    clearTimeout(this.#stepTimer);
    const link = this.#link;
    this.#link = null;
    link?.close();
    this.#inbox.close();
    this.#outbox.fail(channelClosed());
    if (this.#hadSession) this.#onClose.tell(reason);
  }

  /** People hear of the first join only. */
  #report(status: JoinStatus): void {
    if (this.#join) this.#options.onStatus?.(status);
  }

  #route() {
    const link = this.#link;
    if (!this.#ready || !link?.open || !this.#session) return null;
    return { link, session: this.#session.transport, prefix: NO_PREFIX };
  }
}

const NO_PREFIX = new Uint8Array();
const channelClosed = () => new CoopError("closed", "The co-op channel is closed.");
