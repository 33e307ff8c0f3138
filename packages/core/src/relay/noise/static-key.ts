import { timingSafeEqual } from "node:crypto";
import { generateKeyPair, type KeyPair, keyPairFromPrivate } from "./x25519.ts";

/** The lasting key by which others know a device again. */
export const generateStaticKey: () => KeyPair = generateKeyPair;

export const serializeStaticKey = (key: KeyPair): string => encodeKey(key.privateKey);

export const parseStaticKey = (text: string): KeyPair => keyPairFromPrivate(decodeKey(text));

export const encodeKey = (key: Uint8Array): string => Buffer.from(key).toString("base64");

/** Several texts stand for one key, so keys are compared as bytes, or as `encodeKey` writes them. */
export function decodeKey(text: string): Uint8Array {
  const trimmed = text.trim();
  if (!/^[A-Za-z0-9+/]{43}=$/.test(trimmed)) throw new Error("That isn't a co-op key.");
  return new Uint8Array(Buffer.from(trimmed, "base64"));
}

export const sameKey = (one: Uint8Array, other: Uint8Array): boolean =>
  one.length === other.length && timingSafeEqual(one, other);
