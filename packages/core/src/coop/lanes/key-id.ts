import { createHash } from "node:crypto";

const KEY_ID_LENGTH = 16;

/**
 * The short name of a guest's computer, by which everybody in a session knows it.
 * @param remoteKey its lasting public key in base64
 */
export function keyIdOf(remoteKey: string): string {
  return createHash("sha256").update(remoteKey).digest("base64url").slice(0, KEY_ID_LENGTH);
}
