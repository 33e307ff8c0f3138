import { FINGERPRINT_EMOJI } from "./fingerprint-emoji.ts";
import { sha256 } from "./noise/noise-hash.ts";

const FINGERPRINT_INFO = "velmora relay fingerprint v1";
const FINGERPRINT_LENGTH = 4;

/**
 * Four emoji for two people to compare. Whoever sits between them has a handshake with each, and
 * two handshakes never end with the same hash.
 */
export function fingerprint(handshakeHash: Uint8Array): string[] {
  return fingerprintIndexes(handshakeHash).map((index) => FINGERPRINT_EMOJI[index]?.emoji ?? "");
}

function fingerprintIndexes(handshakeHash: Uint8Array): number[] {
  if (handshakeHash.length !== 32) throw new Error("A handshake hash is 32 bytes.");
  const digest = sha256(Buffer.from(FINGERPRINT_INFO), handshakeHash);
  return [...digest.subarray(0, FINGERPRINT_LENGTH)];
}
