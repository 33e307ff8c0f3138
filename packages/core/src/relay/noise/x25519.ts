/*
 * Makes X25519 key pairs and shared secrets out of raw 32-byte arrays. Since `node:crypto` works
 * on key objects, raw bytes get a fixed DER prefix on the way in and lose it on the way out.
 * Lengths are checked before wrapping, so a wrong size shows as a `NoiseError` with code `key`.
 */
import {
  createPrivateKey,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  type KeyObject,
} from "node:crypto";
import { NoiseError } from "./noise-error.ts";

/** Raw keys of 32 bytes each. */
export interface KeyPair {
  readonly privateKey: Uint8Array;
  readonly publicKey: Uint8Array;
}

export const KEY_LENGTH = 32;

export function generateKeyPair(): KeyPair {
  const { privateKey, publicKey } = generateKeyPairSync("x25519");
  const inPkcs8 = privateKey.export({ type: "pkcs8", format: "der" });
  return {
    privateKey: new Uint8Array(inPkcs8.subarray(PKCS8_PREFIX.length)),
    publicKey: rawPublicKey(publicKey),
  };
}

/**
 * The public half is computed from the private one, so storing the private key is enough. The
 * result holds a copy, which later changes to the argument don't reach.
 */
export function keyPairFromPrivate(privateKey: Uint8Array): KeyPair {
  const publicKey = createPublicKey(privateKeyObject(privateKey));
  return { privateKey: new Uint8Array(privateKey), publicKey: rawPublicKey(publicKey) };
}

/** The secret that both sides compute from their own private and the other's public key. */
export function dh(own: KeyPair, remotePublicKey: Uint8Array): Uint8Array {
  // Checked outside the `try`, so that a wrong length keeps its own message.
  checkKey(own.privateKey, "An X25519 private key");
  checkKey(remotePublicKey, "An X25519 public key");
  try {
    return diffieHellman({
      privateKey: privateKeyObject(own.privateKey),
      publicKey: createPublicKey({
        key: Buffer.concat([SPKI_PREFIX, remotePublicKey]),
        format: "der",
        type: "spki",
      }),
    });
  } catch {
    // The code matters to `provenKey`, which tries its next key only after `decrypt`.
    throw new NoiseError("key", "The other side sent an unusable key.");
  }
}

export function checkKey(key: Uint8Array, subject: string): void {
  if (key.length === KEY_LENGTH) return;
  throw new NoiseError("key", `${subject} must be ${KEY_LENGTH} bytes, not ${key.length}.`);
}

/** `node:crypto` takes raw keys only in their DER wrapping (RFC 8410). */
const PKCS8_PREFIX = Buffer.from("302e020100300506032b656e04220420", "hex");
const SPKI_PREFIX = Buffer.from("302a300506032b656e032100", "hex");

function privateKeyObject(privateKey: Uint8Array): KeyObject {
  checkKey(privateKey, "An X25519 private key");
  const key = Buffer.concat([PKCS8_PREFIX, privateKey]);
  return createPrivateKey({ key, format: "der", type: "pkcs8" });
}

function rawPublicKey(key: KeyObject): Uint8Array {
  // The export is 44 bytes, the 12 of the prefix and then the raw key.
  const inSpki = key.export({ type: "spki", format: "der" });
  return new Uint8Array(inSpki.subarray(SPKI_PREFIX.length));
}
