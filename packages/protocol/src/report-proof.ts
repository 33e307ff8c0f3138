/**
 * Proof of work for a problem report: a nonce is valid when the SHA-256 of `powInput` begins with
 * as many zero bits as the collector's challenge asks. The hash covers every part of the upload,
 * so the work counts for this report alone.
 */
export const POW_HEADERS = {
  challenge: "x-velmora-challenge",
  nonce: "x-velmora-nonce",
} as const;

/** The text whose SHA-256 is the upload's content hash; the parts stand in the order sent. */
export const contentHashInput = (
  parts: readonly { readonly name: string; readonly sha256: string }[],
) => parts.map(({ name, sha256 }) => `${name}:${sha256}`).join("\n");

export const powInput = (challenge: string, contentHash: string, nonce: string) =>
  `${challenge}:${contentHash}:${nonce}`;

export function leadingZeroBits(hash: Iterable<number>): number {
  let bits = 0;
  for (const byte of hash) {
    // clz32 counts in 32 bits, of which a byte leaves 24 empty.
    if (byte !== 0) return bits + Math.clz32(byte) - 24;
    bits += 8;
  }
  return bits;
}
