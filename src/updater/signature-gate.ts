import { APP } from "@velmora/protocol/app";
import type { Feed, FeedFile } from "./update-feed.ts";
import { isSigned } from "./update-signature.ts";

export type UpdateFetch = (
  url: string,
  init: { readonly headers: Readonly<Record<string, string>> },
) => Promise<Response>;

/**
 * Why a version must not be downloaded: one of its files lies outside the feed (null here) or isn't
 * signed by the publisher. Null when all are fine.
 */
export async function signatureRefusal(
  version: string,
  feed: Feed,
  files: readonly (FeedFile | null)[],
  { fetch, publicKey }: { readonly fetch: UpdateFetch; readonly publicKey: string },
): Promise<string | null> {
  const release = `${APP.name} ${version}`;
  for (const file of files) {
    if (!file) return `${release} points outside its feed.`;
    try {
      const answer = await fetch(`${file.url}.sig`, { headers: feed.headers });
      if (!answer.ok) {
        await answer.body?.cancel();
        return `${release} is not signed, so it was not downloaded.`;
      }
      if (!isSigned(publicKey, file.name, file.sha512, await answer.text())) {
        return `${release} is not signed with ${APP.name}'s key, so it was not downloaded.`;
      }
    } catch {
      return `Couldn’t check the signature of ${release}.`;
    }
  }
  return null;
}
