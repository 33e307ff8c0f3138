import type { Services } from "../services.ts";

export interface GuestProfile {
  readonly name: string;
  /** A small picture as a data URL. */
  readonly avatar: string | null;
}

const LARGEST_AVATAR = 60_000;
const PICTURES: readonly string[] = ["image/png", "image/jpeg", "image/webp", "image/gif"];

/** How a person is shown to the host of a session on another computer. */
export async function guestProfile(services: Services, userId: string): Promise<GuestProfile> {
  const { accounts, prefs } = services;
  const account = accounts.list().find(({ id }) => id === userId);
  const name = prefs.get(userId).callMe.trim() || account?.name || "Guest";
  return { name, avatar: account?.avatar ? await pictureOf(services, account.avatar) : null };
}

async function pictureOf({ blobs }: Services, sha256: string): Promise<string | null> {
  const facts = blobs.info(sha256);
  if (!facts || facts.size > LARGEST_AVATAR || !PICTURES.includes(facts.mime)) return null;
  return `data:${facts.mime};base64,${(await blobs.read(sha256)).toString("base64")}`;
}
