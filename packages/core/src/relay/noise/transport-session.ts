import { FrameType } from "../frames.ts";
import { MAX_NONCE, TAG_LENGTH } from "./cipher-state.ts";
import type { SplitCiphers } from "./handshake-state.ts";
import { NoiseError } from "./noise-error.ts";

const NONCE_BYTES = 8;

/** What sealing adds to a plain message, without the frame's prefix. */
export const SEAL_BYTES = 1 + NONCE_BYTES + TAG_LENGTH;

/**
 * Seals and opens the data frames of one handshake. Frames carry their number, so those that the
 * relay lost do no harm; none is opened twice or after a later one.
 */
export class TransportSession {
  readonly #cipher: SplitCiphers;
  /** The lowest number that the next frame may have. */
  #received = 0;

  constructor(cipher: SplitCiphers) {
    this.#cipher = cipher;
  }

  /** The frame must go to the link at once: the other side drops those that others overtook. */
  sealData(prefix: Uint8Array, plaintext: Uint8Array): Uint8Array {
    const nonce = Buffer.alloc(NONCE_BYTES);
    nonce.writeBigUInt64LE(BigInt(this.#cipher.send.nonce));
    const sealed = this.#cipher.send.encrypt(plaintext);
    return Buffer.concat([prefix, Uint8Array.of(FrameType.data), nonce, sealed]);
  }

  /** Null for whatever isn't the other side's next message. */
  openData(body: Uint8Array): Uint8Array | null {
    if (body.length < NONCE_BYTES + TAG_LENGTH) return null;
    const nonce = Buffer.from(body.subarray(0, NONCE_BYTES)).readBigUInt64LE();
    if (nonce > MAX_NONCE || nonce < this.#received) return null;
    try {
      this.#cipher.receive.setNonce(Number(nonce));
      const plaintext = this.#cipher.receive.decrypt(body.subarray(NONCE_BYTES));
      this.#received = Number(nonce) + 1;
      return plaintext;
    } catch (error) {
      if (error instanceof NoiseError) return null;
      throw error;
    }
  }
}
