import type { UpdateChannel } from "@velmora/protocol/server-updates";
import type { UpdateFile, UpdateInfo } from "./app-updater.ts";

/** Where one channel's versions are listed, and what is sent there. */
export interface Feed {
  readonly base: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly ofServer: boolean;
}

export interface UpdateServer {
  readonly url: string;
  /** Of the person's sign-in; null while there is none. */
  readonly token: string | null;
}

export function serverFeed(url: string, token: string, channel: UpdateChannel): Feed {
  return {
    base: `${url}/updates/${channel}`,
    headers: { Authorization: `Bearer ${token}` },
    ofServer: true,
  };
}

export function publicFeed(base: string, channel: UpdateChannel): Feed {
  return { base: `${base}/${channel}`, headers: {}, ofServer: false };
}

/** A file of an update, at its whole address. */
export interface FeedFile {
  readonly url: string;
  /** The address's last part as it is spelled there, which is what the publisher signs. */
  readonly name: string;
  readonly sha512: string;
  readonly size: number;
}

/** Null for a file that doesn't lie in the feed. */
export function fileInFeed(feed: Feed, { url, sha512, size }: UpdateFile): FeedFile | null {
  const root = new URL(`${feed.base}/`);
  const address = URL.parse(url, root.href);
  const name = address?.pathname.split("/").at(-1);
  if (!address?.href.startsWith(root.href) || !name) return null;
  return { url: address.href, name, sha512, size };
}

/** The file for this Mac: those for Arm have "arm64" in their address, the others don't. */
export function fileForMac(
  feed: Feed,
  update: UpdateInfo,
  ending: ".zip" | ".dmg",
  arch: string,
): FeedFile | null {
  const file = update.files.find(
    ({ url }) => url.endsWith(ending) && url.includes("arm64") === (arch === "arm64"),
  );
  return file ? fileInFeed(feed, file) : null;
}
