import { createHash } from "node:crypto";
import { open } from "node:fs/promises";
import type { UpdateFetch } from "./signature-gate.ts";
import type { Feed, FeedFile } from "./update-feed.ts";

/**
 * Fetches a file of the feed, telling each new whole percent. Fails when it isn't the file of the
 * feed's digest; what was written stays then.
 */
export async function downloadFile(
  fetch: UpdateFetch,
  feed: Feed,
  file: FeedFile,
  target: string,
  onPercent: (percent: number) => void,
): Promise<void> {
  const answer = await fetch(file.url, { headers: feed.headers });
  if (!answer.ok || !answer.body) throw new Error(`the server answered ${answer.status}`);
  const announced = Number(answer.headers.get("content-length"));
  const total = announced > 0 ? announced : file.size;
  const digest = createHash("sha512");
  let received = 0;
  let percent = 0;
  await using output = await open(target, "w");
  for await (const piece of answer.body) {
    await output.writeFile(piece);
    digest.update(piece);
    received += piece.length;
    // A server may send more than it announced.
    const now = total > 0 ? Math.min(100, Math.floor((received / total) * 100)) : 0;
    if (now > percent) {
      percent = now;
      onPercent(now);
    }
  }
  if (digest.digest("base64") !== file.sha512) throw new Error("the file is damaged");
}
