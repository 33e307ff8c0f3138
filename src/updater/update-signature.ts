import { createPublicKey, verify } from "node:crypto";

const KEY_BYTES = 32;
/** What stands before the 32 bytes of an Ed25519 key in its DER form (RFC 8410). */
const KEY_PREFIX = Buffer.from("302a300506032b6570032100", "hex");

/** What the publisher signs of one file: its name as its address spells it, and its digest. */
export function signedMessage(fileName: string, sha512: string): Buffer {
  return Buffer.from(["velmora-update-v1", fileName, sha512].join("\n"));
}

/** Whether the publisher signed the file. The key and the signature are base64. */
export function isSigned(
  publicKey: string,
  fileName: string,
  sha512: string,
  signature: string,
): boolean {
  const raw = Buffer.from(publicKey, "base64");
  if (raw.length !== KEY_BYTES) return false;
  try {
    const der = Buffer.concat([KEY_PREFIX, raw]);
    const key = createPublicKey({ key: der, format: "der", type: "spki" });
    const bytes = Buffer.from(signature.trim(), "base64");
    return verify(null, signedMessage(fileName, sha512), key, bytes);
  } catch {
    return false;
  }
}
