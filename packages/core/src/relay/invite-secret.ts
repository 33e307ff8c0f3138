import { hkdfSync, randomBytes } from "node:crypto";
import { fromBase64Url, toBase64Url } from "./base64url.ts";

const SECRET_BYTES = 32;
const PSK_INFO = "velmora relay pre-shared key v1";

/** What a guest must know to be let into a room: 32 random bytes in base64url. */
export const newInviteSecret = (): string => toBase64Url(randomBytes(SECRET_BYTES));

export const isSecret = (text: string): boolean => fromBase64Url(text)?.length === SECRET_BYTES;

/** The key that a handshake proves; the secret itself never leaves the computer. */
export function pskFromSecret(secret: string): Uint8Array {
  const bytes = fromBase64Url(secret);
  if (bytes?.length !== SECRET_BYTES) throw new Error("That isn't a co-op secret.");
  return new Uint8Array(hkdfSync("sha256", bytes, "", PSK_INFO, 32));
}
