import { createHash } from "node:crypto";
import { COOP_MIRROR_PREFIX } from "@velmora/protocol/coop";

const TAG_LENGTH = 12;

/** @param account on a server, where people who join the same session each have a mirror */
export function mirrorId(roomId: string, hostSessionId: string, account: string | null): string {
  return `${COOP_MIRROR_PREFIX}${roomId}_${hostSessionId}${tagOf(account)}`;
}

export function roomSecretId(roomId: string, account: string | null): string {
  return `coop-psk-${roomId}${tagOf(account, "-")}`;
}

function tagOf(account: string | null, separator = "_"): string {
  if (account === null) return "";
  const hash = createHash("sha256").update(account).digest("base64url");
  return separator + hash.slice(0, TAG_LENGTH);
}
