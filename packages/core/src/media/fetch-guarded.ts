import { resolvePublicHost } from "../permissions/address-guard.ts";
import type { HttpFetch } from "../providers/http/follow-redirects.ts";

export type MediaKind = "image" | "video" | "sound";

const MB = 1_048_576;
const MAX_REDIRECTS = 3;

const KINDS: Readonly<Record<MediaKind, { readonly noun: string; readonly maxMb: number }>> = {
  image: { noun: "an image", maxMb: 64 },
  video: { noun: "a video", maxMb: 512 },
  sound: { noun: "a sound", maxMb: 256 },
};

export interface DownloadDeps {
  readonly fetch: HttpFetch;
  /** This machine itself stays closed all the same. */
  readonly allowPrivate: boolean;
}

/**
 * Downloads what a media service has made from the address that it gave. Such an address is outside
 * input: each one on the way is checked, and the connection goes where the check has looked.
 */
export async function fetchGuarded(
  { fetch, allowPrivate }: DownloadDeps,
  address: string,
  signal: AbortSignal,
  kind: MediaKind,
): Promise<Uint8Array<ArrayBuffer>> {
  let url = new URL(address);
  for (let followed = 0; followed <= MAX_REDIRECTS; followed += 1) {
    if (!/^https?:$/.test(url.protocol)) {
      throw new Error(`Can't fetch ${KINDS[kind].noun} from ${url.protocol}`);
    }
    if (url.username || url.password) throw new Error("A URL with credentials isn't allowed.");
    const pin = await resolvePublicHost(url.hostname, allowPrivate);
    const response = await fetch(url.href, { redirect: "manual", pin, signal });
    if (response.ok) return readBody(response, kind);
    await response.body?.cancel();
    if (response.status < 300 || response.status > 399) {
      throw new Error(`Fetching the ${kind} failed (${response.status}).`);
    }
    const location = response.headers.get("location");
    if (!location) throw new Error("A redirect went nowhere.");
    url = new URL(location, url);
  }
  throw new Error(`Too many redirects fetching the ${kind}.`);
}

/** The content of an answer that holds a medium. One that is too large isn't read to its end. */
export async function readBody(
  response: Response,
  kind: MediaKind,
): Promise<Uint8Array<ArrayBuffer>> {
  const { maxMb } = KINDS[kind];
  const tooLarge = `The ${kind} is larger than ${maxMb} MB.`;
  if (Number(response.headers.get("content-length")) > maxMb * MB) {
    await response.body?.cancel();
    throw new Error(tooLarge);
  }
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  // Leaving the loop early ends the download.
  for await (const piece of response.body ?? []) {
    size += piece.length;
    if (size > maxMb * MB) throw new Error(tooLarge);
    pieces.push(piece);
  }
  return new Uint8Array(await new Blob(pieces).arrayBuffer());
}
