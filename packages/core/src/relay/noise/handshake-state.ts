import type { CipherState } from "./cipher-state.ts";
import { NoiseError } from "./noise-error.ts";
import { SymmetricState } from "./symmetric-state.ts";
import { checkKey, dh, generateKeyPair, KEY_LENGTH, type KeyPair } from "./x25519.ts";

const PROTOCOL_NAME = "Noise_XXpsk3_25519_AESGCM_SHA256";

export interface HandshakeOptions {
  readonly initiator: boolean;
  readonly staticKey: KeyPair;
  /** The host gives it later, to a fork, since any of several may hold. */
  readonly psk?: Uint8Array;
  /** What both sides must agree on before the first message. */
  readonly prologue?: Uint8Array;
  /** Instead of a fresh one. */
  readonly ephemeral?: KeyPair;
}

/** The ciphers of what this side sends and receives after the handshake. */
export interface SplitCiphers {
  readonly send: CipherState;
  readonly receive: CipherState;
}

/**
 * A handshake of the Noise Protocol Framework in three messages, the first and last of which the
 * initiator writes. It shows each side the other's static key, and the responder that the
 * initiator knows a pre-shared key. What fails once is of no use any more.
 */
export class HandshakeState {
  readonly initiator: boolean;
  #symmetric = new SymmetricState(PROTOCOL_NAME);
  readonly #static: KeyPair;
  #ephemeral: KeyPair | null;
  #remoteStatic: Uint8Array | null = null;
  #remoteEphemeral: Uint8Array | null = null;
  readonly #psk: Uint8Array | null;
  /** How many messages were written or read. */
  #step = 0;
  #failed = false;

  constructor({ initiator, staticKey, psk, prologue, ephemeral }: HandshakeOptions) {
    if (psk) checkKey(psk, "The pre-shared key");
    checkKey(staticKey.privateKey, "The static private key");
    checkKey(staticKey.publicKey, "The static public key");
    this.initiator = initiator;
    this.#static = staticKey;
    this.#psk = psk ? new Uint8Array(psk) : null;
    this.#ephemeral = ephemeral ?? null;
    this.#symmetric.mixHash(prologue ?? new Uint8Array());
  }

  get complete(): boolean {
    return this.#step === PATTERN.length;
  }

  get isMyTurn(): boolean {
    return !this.complete && (this.#step % 2 === 0) === this.initiator;
  }

  /** Known to the initiator from the second message on, to the responder from the third on. */
  get remoteStatic(): Uint8Array | null {
    return this.#remoteStatic && new Uint8Array(this.#remoteStatic);
  }

  /** The same on both sides once the handshake is complete, and never the same again. */
  get handshakeHash(): Uint8Array {
    return this.#symmetric.hash;
  }

  writeMessage(payload: Uint8Array = new Uint8Array()): Uint8Array {
    this.#refuseUnlessGoing();
    if (!this.isMyTurn) throw new NoiseError("state", "It's the other side's turn to write.");
    return this.#advance((tokens) => {
      const parts = tokens.map((token) => this.#write(token));
      const message = Buffer.concat([...parts, this.#symmetric.encryptAndHash(payload)]);
      refuseTooLarge(message);
      return message;
    });
  }

  /** Answers the payload. */
  readMessage(message: Uint8Array): Uint8Array {
    this.#refuseUnlessGoing();
    if (this.isMyTurn) throw new NoiseError("state", "It's this side's turn to write.");
    return this.#advance((tokens) => {
      refuseTooLarge(message);
      let rest = message;
      for (const token of tokens) rest = this.#read(token, rest);
      return this.#symmetric.decryptAndHash(rest);
    });
  }

  /** A handshake that goes on from here by itself, so that several pre-shared keys can be tried. */
  fork(psk?: Uint8Array): HandshakeState {
    if (this.#failed) throw new NoiseError("state", FAILED);
    if (psk && this.complete)
      throw new NoiseError("state", "The pre-shared key is already in this handshake.");
    const copy = new HandshakeState({
      initiator: this.initiator,
      staticKey: this.#static,
      psk: psk ?? this.#psk ?? undefined,
      ephemeral: this.#ephemeral ?? undefined,
    });
    copy.#symmetric = this.#symmetric.clone();
    copy.#remoteStatic = this.#remoteStatic;
    copy.#remoteEphemeral = this.#remoteEphemeral;
    copy.#step = this.#step;
    return copy;
  }

  split(): SplitCiphers {
    if (!this.complete) throw new NoiseError("state", "The handshake is not complete yet.");
    const [initiators, responders] = this.#symmetric.split();
    return this.initiator
      ? { send: initiators, receive: responders }
      : { send: responders, receive: initiators };
  }

  #refuseUnlessGoing(): void {
    if (this.#failed) throw new NoiseError("state", FAILED);
    if (this.complete) throw new NoiseError("state", "The handshake is already complete.");
  }

  #advance(takeStep: (tokens: readonly Token[]) => Uint8Array): Uint8Array {
    try {
      const result = takeStep(PATTERN[this.#step] ?? []);
      this.#step++;
      return result;
    } catch (error) {
      this.#failed = true;
      throw error;
    }
  }

  #write(token: Token): Uint8Array {
    switch (token) {
      case "e":
        this.#ephemeral ??= generateKeyPair();
        this.#mixEphemeral(this.#ephemeral.publicKey);
        return this.#ephemeral.publicKey;
      case "s":
        return this.#symmetric.encryptAndHash(this.#static.publicKey);
      default:
        this.#mixSecret(token);
        return new Uint8Array();
    }
  }

  /** Answers what the token left of the message. */
  #read(token: Token, message: Uint8Array): Uint8Array {
    switch (token) {
      case "e": {
        const [key, rest] = cut(message, KEY_LENGTH);
        this.#remoteEphemeral = key;
        this.#mixEphemeral(key);
        return rest;
      }
      case "s": {
        const [sealed, rest] = cut(message, SEALED_KEY_LENGTH);
        this.#remoteStatic = this.#symmetric.decryptAndHash(sealed);
        return rest;
      }
      default:
        this.#mixSecret(token);
        return message;
    }
  }

  /** Patterns with a pre-shared key mix each ephemeral key into the chaining key, too. */
  #mixEphemeral(key: Uint8Array): void {
    this.#symmetric.mixHash(key);
    this.#symmetric.mixKey(key);
  }

  #mixSecret(token: SecretToken): void {
    if (token !== "psk") {
      this.#symmetric.mixKey(this.#sharedSecret(token));
      return;
    }
    if (!this.#psk)
      throw new NoiseError(
        "state",
        "Message 3 needs a pre-shared key: give one, or `fork(psk)` first.",
      );
    this.#symmetric.mixKeyAndHash(this.#psk);
  }

  /** The token's first letter is the initiator's key, its second the responder's. */
  #sharedSecret(token: "ee" | "es" | "se"): Uint8Array {
    const [own, remote] = this.initiator ? [token[0], token[1]] : [token[1], token[0]];
    const ownKey = own === "e" ? this.#ephemeral : this.#static;
    const remoteKey = remote === "e" ? this.#remoteEphemeral : this.#remoteStatic;
    if (!ownKey || !remoteKey) throw new Error(`The pattern asks for "${token}" too early.`);
    return dh(ownKey, remoteKey);
  }
}

type SecretToken = "ee" | "es" | "se" | "psk";
type Token = "e" | "s" | SecretToken;

const PATTERN: readonly (readonly Token[])[] = [["e"], ["e", "ee", "s", "es"], ["s", "se", "psk"]];

/** Static keys travel encrypted: the first message already made a key. */
const SEALED_KEY_LENGTH = KEY_LENGTH + 16;

const MAX_NOISE_MESSAGE = 65_535;
const FAILED = "This handshake failed; start a new one.";

function refuseTooLarge(message: Uint8Array): void {
  if (message.length <= MAX_NOISE_MESSAGE) return;
  throw new NoiseError("too_large", "A handshake message can be at most 65535 bytes.");
}

/** The first bytes, copied, and the rest. */
function cut(message: Uint8Array, length: number): readonly [Uint8Array, Uint8Array] {
  if (message.length < length) throw new NoiseError("short", "The handshake message is too short.");
  return [message.slice(0, length), message.subarray(length)];
}
