/*
 * Loads a page's icon through the browser's DevTools connection and turns it into a `data:`
 * address. `fetchFavicon` sets the time limit and turns failures into null, while `readIcon`
 * checks the response and gathers its bytes.
 */
import type { DevtoolsSession } from "../runtime/browser/devtools.ts";

const MOST_BYTES = 262_144;
const LONGEST_MS = 3000;

const TYPES: readonly string[] = [
  "image/png",
  "image/x-icon",
  "image/vnd.microsoft.icon",
  "image/svg+xml",
  "image/gif",
  "image/jpeg",
  "image/webp",
];

/** A page's icon as a `data:` address, fetched as the page itself would. Null when it isn't one. */
export async function fetchFavicon(
  page: DevtoolsSession,
  frameId: string,
  url: string,
): Promise<string | null> {
  if (!/^https?:/.test(url)) return null;
  const late = AbortSignal.timeout(LONGEST_MS);
  const timeUp = new Promise<null>((resolve) => {
    late.addEventListener("abort", () => resolve(null));
  });
  // Losing the race doesn't stop `readIcon`; it ends by itself when it next looks at `late`.
  return await Promise.race([readIcon(page, frameId, url, late).catch(() => null), timeUp]);
}

async function readIcon(
  page: DevtoolsSession,
  frameId: string,
  url: string,
  late: AbortSignal,
): Promise<string | null> {
  const options = { disableCache: false, includeCredentials: true };
  const { resource } = await page.send("Network.loadNetworkResource", { frameId, url, options });
  const { success, httpStatusCode = 0, headers = {}, stream: handle } = resource;
  if (!success || !handle) return null;
  try {
    const isFound = httpStatusCode >= 200 && httpStatusCode < 300;
    const header = (wanted: string) =>
      Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1] ?? "";
    const type = header("content-type").split(";", 1)[0]?.trim() ?? "";
    // A missing length counts as 0 and passes here, so the size is checked again while reading.
    if (!isFound || !TYPES.includes(type) || Number(header("content-length")) > MOST_BYTES) {
      return null;
    }
    const pieces: Buffer[] = [];
    let size = 0;
    while (!late.aborted) {
      const { data, eof, base64Encoded } = await page.send("IO.read", { handle });
      const piece = Buffer.from(data, base64Encoded ? "base64" : "utf8");
      pieces.push(piece);
      size += piece.length;
      // Checked before `eof`, so a last piece that goes over the limit is refused too.
      if (size > MOST_BYTES) return null;
      if (eof) return `data:${type};base64,${Buffer.concat(pieces).toString("base64")}`;
    }
    return null;
  } finally {
    // Runs on every way out of the `try`, so the browser can let go of the stream. Nobody waits
    // for it.
    page.send("IO.close", { handle }).catch(() => {});
  }
}
