import { createCipheriv, createDecipheriv } from "node:crypto";
import { NoiseError } from "./noise-error.ts";
import { checkKey } from "./x25519.ts";

export const TAG_LENGTH = 16;

/** The first number that seals nothing any more: beyond it, two numbers could become the same. */
export const MAX_NONCE = Number.MAX_SAFE_INTEGER;

/** Seals or opens messages under one key, each with the next number. Without a key it does nothing. */
export class CipherState {
  readonly #key: Uint8Array | null;
  #nonce = 0;

  constructor(key: Uint8Array | null = null) {
    if (key) checkKey(key, "A cipher key");
    this.#key = key && new Uint8Array(key);
  }

  get hasKey(): boolean {
    return this.#key !== null;
  }

  /** The number of the next message. */
  get nonce(): number {
    return this.#nonce;
  }

  setNonce(nonce: number): void {
    if (!Number.isSafeInteger(nonce) || nonce < 0)
      throw new NoiseError("nonce", "That nonce is out of range.");
    this.#nonce = nonce;
  }

  clone(): CipherState {
    const copy = new CipherState(this.#key);
    copy.#nonce = this.#nonce;
    return copy;
  }

  encryptWithAd(associated: Uint8Array, plaintext: Uint8Array): Uint8Array {
    if (!this.#key) return new Uint8Array(plaintext);
    this.#refuseLastNonce();
    const cipher = createCipheriv(CIPHER, this.#key, gcmNonce(this.#nonce), TAG);
    cipher.setAAD(associated);
    const ciphertext = [cipher.update(plaintext), cipher.final(), cipher.getAuthTag()];
    this.#nonce++;
    return Buffer.concat(ciphertext);
  }

  /** A message that doesn't open uses up no number, so the true one may still come. */
  decryptWithAd(associated: Uint8Array, ciphertext: Uint8Array): Uint8Array {
    if (!this.#key) return new Uint8Array(ciphertext);
    this.#refuseLastNonce();
    if (ciphertext.length < TAG_LENGTH)
      throw new NoiseError("short", "The message is too short to be encrypted.");
    const decipher = createDecipheriv(CIPHER, this.#key, gcmNonce(this.#nonce), TAG);
    decipher.setAAD(associated);
    decipher.setAuthTag(ciphertext.subarray(-TAG_LENGTH));
    const plaintext = decipher.update(ciphertext.subarray(0, -TAG_LENGTH));
    try {
      decipher.final();
    } catch {
      throw new NoiseError(
        "decrypt",
        "The message doesn't decrypt: it was changed, or made with another key.",
      );
    }
    this.#nonce++;
    return plaintext;
  }

  encrypt(plaintext: Uint8Array): Uint8Array {
    return this.encryptWithAd(NOTHING, plaintext);
  }

  decrypt(ciphertext: Uint8Array): Uint8Array {
    return this.decryptWithAd(NOTHING, ciphertext);
  }

  #refuseLastNonce(): void {
    if (this.#nonce >= MAX_NONCE)
      throw new NoiseError("nonce", "This session has used all its nonces.");
  }
}

const CIPHER = "aes-256-gcm";
const TAG = { authTagLength: TAG_LENGTH };
const NOTHING = new Uint8Array();

function gcmNonce(nonce: number): Uint8Array {
  const bytes = Buffer.alloc(12);
  bytes.writeBigUInt64BE(BigInt(nonce), 4);
  return bytes;
}
