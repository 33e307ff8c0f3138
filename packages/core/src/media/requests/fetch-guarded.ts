import { resolvePublicHost } from "../../http/address-guard.ts";
import type { HttpFetch } from "../../http/follow-redirects.ts";
import { readCapped } from "../../http/read-capped.ts";
import { waitFor } from "./wait-for.ts";

export type MediaKind = "image" | "video" | "sound";

const MB = 1_048_576;
const MAX_REDIRECTS = 3;
const ATTEMPTS = 3;
const PAUSE_MS = 1000;

const KINDS: Readonly<Record<MediaKind, { readonly noun: string; readonly maxMb: number }>> = {
  image: { noun: "an image", maxMb: 64 },
  video: { noun: "a video", maxMb: 512 },
  sound: { noun: "a sound", maxMb: 256 },
};

export interface DownloadDeps {
  readonly fetch: HttpFetch;
  /** This machine itself stays closed all the same. */
  readonly allowPrivate: boolean;
  /** Before another attempt. */
  readonly pauseMs?: number;
}

/**
 * Downloads what a media service has made from the address that it gave. It is paid for, so a broken
 * connection or a busy host isn't the end of it.
 */
export async function fetchGuarded(
  deps: DownloadDeps,
  address: string,
  signal: AbortSignal,
  kind: MediaKind,
): Promise<Uint8Array<ArrayBuffer>> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await download(deps, address, signal, kind);
    } catch (cause) {
      // Every failure of the network is a `TypeError`.
      const mayPass = cause instanceof HostBusy || cause instanceof TypeError;
      if (!mayPass || signal.aborted || attempt === ATTEMPTS) throw cause;
    }
    await waitFor(deps.pauseMs ?? PAUSE_MS, signal);
  }
}

class HostBusy extends Error {}

/**
 * Such an address is outside input: each one on the way is checked, and the connection goes where
 * the check has looked.
 */
async function download(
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
    const { status } = response;
    if (status < 300 || status > 399) {
      const message = `Fetching the ${kind} failed (${status}).`;
      throw status === 429 || status >= 500 ? new HostBusy(message) : new Error(message);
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
  const bytes = await readCapped(response, maxMb * MB);
  if (!bytes) throw new Error(`The ${kind} is larger than ${maxMb} MB.`);
  return bytes;
}
