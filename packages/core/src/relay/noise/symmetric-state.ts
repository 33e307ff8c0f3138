import { CipherState } from "./cipher-state.ts";
import { hkdf, sha256 } from "./noise-hash.ts";

/** What both sides of a handshake know alike so far: a chaining key, a hash of all that was said. */
export class SymmetricState {
  #chainingKey: Uint8Array;
  #hash: Uint8Array;
  #cipher = new CipherState();

  constructor(protocolName: string) {
    const name = Buffer.from(protocolName);
    this.#hash = name.length > 32 ? sha256(name) : Buffer.concat([name], 32);
    this.#chainingKey = this.#hash;
  }

  /** A copy, which nobody can use to change what is hashed next. */
  get hash(): Uint8Array {
    return new Uint8Array(this.#hash);
  }

  get hasKey(): boolean {
    return this.#cipher.hasKey;
  }

  clone(): SymmetricState {
    const copy = new SymmetricState("");
    copy.#chainingKey = this.#chainingKey;
    copy.#hash = this.#hash;
    copy.#cipher = this.#cipher.clone();
    return copy;
  }

  mixKey(input: Uint8Array): void {
    const [chainingKey, key] = hkdf(this.#chainingKey, input);
    this.#chainingKey = chainingKey;
    this.#cipher = new CipherState(key);
  }

  mixHash(data: Uint8Array): void {
    this.#hash = sha256(this.#hash, data);
  }

  mixKeyAndHash(input: Uint8Array): void {
    const [chainingKey, hashed, key] = hkdf(this.#chainingKey, input);
    this.#chainingKey = chainingKey;
    this.mixHash(hashed);
    this.#cipher = new CipherState(key);
  }

  encryptAndHash(plaintext: Uint8Array): Uint8Array {
    const ciphertext = this.#cipher.encryptWithAd(this.#hash, plaintext);
    this.mixHash(ciphertext);
    return ciphertext;
  }

  decryptAndHash(ciphertext: Uint8Array): Uint8Array {
    const plaintext = this.#cipher.decryptWithAd(this.#hash, ciphertext);
    this.mixHash(ciphertext);
    return plaintext;
  }

  /** The ciphers for what follows: the initiator's messages, and the responder's. */
  split(): readonly [CipherState, CipherState] {
    const [initiators, responders] = hkdf(this.#chainingKey, new Uint8Array());
    return [new CipherState(initiators), new CipherState(responders)];
  }
}
