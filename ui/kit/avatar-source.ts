import { blobUrl } from "../client/blob-url.ts";

/** Where a person's picture comes from. What others send could name any address: only pictures count. */
export function avatarSource(avatar: string | null | undefined): string | null {
  if (!avatar) return null;
  if (/^data:image\/(?:png|jpeg|gif|webp);base64,/.test(avatar)) return avatar;
  return /^[0-9a-f]{64}$/.test(avatar) ? blobUrl(avatar) : null;
}
