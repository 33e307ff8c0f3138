/*
 * Turns a list of keys into a lookup by their encoded text, since a `Set` compares byte arrays by
 * identity, not by content.
 */
import type { KnownPeers } from "./host-room-options.ts";
import { decodeKey, encodeKey } from "./noise/static-key.ts";

export function knownPeers(known: KnownPeers = []): (publicKey: Uint8Array) => boolean {
  if (typeof known === "function") return known;
  const keys = new Set(known.map((key) => encodeKey(keyBytes(key))));
  return (publicKey) => keys.has(encodeKey(publicKey));
}

export const keyBytes = (key: string | Uint8Array): Uint8Array =>
  typeof key === "string" ? decodeKey(key) : new Uint8Array(key);
