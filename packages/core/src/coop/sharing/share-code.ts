import { isSecret } from "../../relay/invite-secret.ts";
import { isRoomId } from "../../relay/relay-protocol.ts";

export const SHARE_CODE_PREFIX = "velmora-share:";
const SHARE_CODE_VERSION = "v1";
/** How long a new code can be redeemed. */
export const SHARE_CODE_TTL_MS = 5 * 60_000;

/** What people hand on to lend a provider. It opens the share's room once. */
export interface ShareCode {
  readonly roomId: string;
  readonly secret: string;
  readonly code: string;
}

export function makeShareCode(roomId: string, secret: string): ShareCode {
  if (!isRoomId(roomId) || !isSecret(secret)) {
    throw new TypeError("That isn't a share code's room or secret.");
  }
  return { roomId, secret, code: `${SHARE_CODE_PREFIX}${SHARE_CODE_VERSION}.${roomId}.${secret}` };
}

/** Null for what is no code. Mail programs break long lines, so space inside it doesn't count. */
export function parseShareCode(text: string): ShareCode | null {
  const code = text.replace(/\s/g, "");
  if (!code.startsWith(SHARE_CODE_PREFIX)) return null;
  const [version, roomId, secret = "", ...more] = code.slice(SHARE_CODE_PREFIX.length).split(".");
  const isOurs = version === SHARE_CODE_VERSION && more.length === 0;
  return isOurs && isRoomId(roomId) && isSecret(secret) ? { roomId, secret, code } : null;
}
