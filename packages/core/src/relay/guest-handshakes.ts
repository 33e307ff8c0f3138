import { FrameType, handshakeFrame, readHandshake } from "./frames.ts";
import { HandshakeState } from "./noise/handshake-state.ts";
import { TransportSession } from "./noise/transport-session.ts";
import type { KeyPair } from "./noise/x25519.ts";
import { roomPrologue } from "./relay-protocol.ts";

/** What a handshake made on this side. It holds once the host confirms it. */
export interface GuestSession {
  readonly transport: TransportSession;
  readonly handshakeHash: Uint8Array;
  readonly hostKey: Uint8Array;
}

/** A handshake in which the host has shown its key. */
export interface AnsweredHandshake {
  readonly hostKey: Uint8Array;
  /** Tells the host who comes, and proves the pre-shared key. */
  finish(): { readonly frame: Uint8Array; readonly session: GuestSession };
}

const MAX_ATTEMPT = 0xffff_ffff;
const NO_PREFIX = new Uint8Array();

/** A guest's handshakes, one at a time, each with a number that the host repeats. */
export class GuestHandshakes {
  readonly #staticKey: KeyPair;
  readonly #prologue: Uint8Array;
  readonly #hello: Uint8Array;
  #current: HandshakeState | null = null;
  #attempt = 0;

  constructor(staticKey: KeyPair, roomId: string, hello: Uint8Array) {
    this.#staticKey = staticKey;
    this.#prologue = roomPrologue(roomId);
    this.#hello = hello;
  }

  /** Whether one waits for the host's answer. */
  get isGoing(): boolean {
    return this.#current !== null;
  }

  /** Answers the first frame. */
  begin(psk: Uint8Array): Uint8Array {
    this.#attempt = (this.#attempt % MAX_ATTEMPT) + 1;
    this.#current = new HandshakeState({
      initiator: true,
      staticKey: this.#staticKey,
      psk,
      prologue: this.#prologue,
    });
    return this.#frame(FrameType.hello1, this.#current.writeMessage());
  }

  forget(): void {
    this.#current = null;
  }

  /** Null for whatever doesn't answer the newest handshake. */
  read(body: Uint8Array): AnsweredHandshake | null {
    const answer = readHandshake(body);
    const handshake = this.#current;
    if (!handshake || answer?.attempt !== this.#attempt) return null;
    this.#current = null;
    try {
      handshake.readMessage(answer.message);
    } catch {
      return null;
    }
    const hostKey = handshake.remoteStatic;
    return hostKey && { hostKey, finish: () => this.#finish(handshake, hostKey) };
  }

  #finish(handshake: HandshakeState, hostKey: Uint8Array) {
    const frame = this.#frame(FrameType.hello3, handshake.writeMessage(this.#hello));
    const transport = new TransportSession(handshake.split());
    return { frame, session: { transport, handshakeHash: handshake.handshakeHash, hostKey } };
  }

  #frame(type: number, message: Uint8Array): Uint8Array {
    return handshakeFrame(NO_PREFIX, type, { attempt: this.#attempt, message });
  }
}
