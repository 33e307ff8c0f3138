import { createHash, createHmac } from "node:crypto";

export function sha256(...parts: readonly Uint8Array[]): Uint8Array {
  const hash = createHash("sha256");
  for (const part of parts) hash.update(part);
  return hash.digest();
}

/** Three new keys out of a chaining key and what joins it; whoever needs two takes the first two. */
export function hkdf(
  chainingKey: Uint8Array,
  input: Uint8Array,
): readonly [Uint8Array, Uint8Array, Uint8Array] {
  const mixed = hmac(chainingKey, input);
  const first = hmac(mixed, Uint8Array.of(1));
  const second = hmac(mixed, first, Uint8Array.of(2));
  return [first, second, hmac(mixed, second, Uint8Array.of(3))];
}

function hmac(key: Uint8Array, ...parts: readonly Uint8Array[]): Uint8Array {
  const hash = createHmac("sha256", key);
  for (const part of parts) hash.update(part);
  return hash.digest();
}
