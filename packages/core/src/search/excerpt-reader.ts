import { type ResolveHost, resolvePublicHost } from "../http/address-guard.ts";
import type { HttpFetch } from "../http/follow-redirects.ts";
import { readCapped } from "../http/read-capped.ts";
import { inWorker } from "../in-worker.ts";
import { unlessAborted } from "../unless-aborted.ts";
import { BROWSER_HEADERS } from "./engines/keyless-engine.ts";
import { onDomain } from "./result-url.ts";

const PAGE_BYTES = 1_500_000;
/** For the whole of a page, with its redirects. */
const PAGE_MS = 4_500;
const MAX_HOPS = 3;

const HEADERS = {
  ...BROWSER_HEADERS,
  Accept: "text/html,application/xhtml+xml;q=0.9,*/*;q=0.5",
};

/** Sites that show nothing without a sign-in or a browser. */
const CLOSED_SITES = (
  "reddit.com x.com twitter.com facebook.com instagram.com linkedin.com tiktok.com youtube.com " +
  "youtu.be pinterest.com news.google.com"
).split(" ");
const NO_PAGE = /\.(?:pdf|zip|png|jpe?g|gif|webp|mp4|mp3)$/i;

export interface ExcerptReaderDeps {
  /** Connects only to the addresses of the pin that it is given. */
  readonly fetch: HttpFetch;
  /** Read for every page. */
  readonly allowPrivateNetworks: () => boolean;
  readonly lookup?: ResolveHost;
  readonly pageMs?: number;
}

/** The passage of a page that answers the query, if there is one. Never fails. */
export type ExcerptReader = (
  url: string,
  query: string,
  signal: AbortSignal,
) => Promise<string | undefined>;

export function worthReading(text: string): boolean {
  const url = URL.parse(text);
  if (!url || !/^https?:$/.test(url.protocol)) return false;
  return !onDomain(text, CLOSED_SITES) && !NO_PAGE.test(url.pathname);
}

export function createExcerptReader(deps: ExcerptReaderDeps): ExcerptReader {
  const { pageMs = PAGE_MS } = deps;
  return async (address, query, signal) => {
    const url = URL.parse(address);
    if (!url || url.username || url.password || !worthReading(address)) return undefined;
    const inTime = AbortSignal.any([signal, AbortSignal.timeout(pageMs)]);
    try {
      return await unlessAborted(readExcerpt(deps, url, query, inTime), inTime);
    } catch {
      // The result stands without a passage.
      return undefined;
    }
  };
}

async function readExcerpt(
  deps: ExcerptReaderDeps,
  start: URL,
  query: string,
  signal: AbortSignal,
): Promise<string | undefined> {
  const page = await load(deps, start, signal);
  if (!page) return undefined;
  const program = new URL("./excerpt-worker.ts", import.meta.url);
  const excerpt = await inWorker(program, { ...page, query }, deps.pageMs ?? PAGE_MS);
  return typeof excerpt === "string" ? excerpt : undefined;
}

/** The page, if it is one: redirects are followed on the same host only. */
async function load(
  { fetch, allowPrivateNetworks, lookup }: ExcerptReaderDeps,
  start: URL,
  signal: AbortSignal,
): Promise<{ readonly html: string; readonly pageUrl: string } | undefined> {
  let url = start;
  for (let hops = 0; hops <= MAX_HOPS; hops += 1) {
    const pin = await resolvePublicHost(url.hostname, allowPrivateNetworks(), lookup);
    const init = { headers: HEADERS, redirect: "manual", pin, signal } as const;
    const response = await fetch(url.href, init);
    const location = response.headers.get("location");
    if (response.status < 300 || response.status > 399 || location === null) {
      const html = await readHtml(response);
      return html === undefined ? undefined : { html, pageUrl: url.href };
    }
    await response.body?.cancel();
    const next = new URL(location, url);
    if (next.host !== url.host || next.username || next.password) return undefined;
    url = next;
  }
  return undefined;
}

async function readHtml(response: Response): Promise<string | undefined> {
  const type = response.headers.get("content-type") ?? "text/html";
  if (!response.ok || !/^(?:text\/html|application\/xhtml\+xml)/i.test(type)) {
    await response.body?.cancel();
    return undefined;
  }
  const body = await readCapped(response, PAGE_BYTES);
  return body ? new TextDecoder().decode(body) : undefined;
}
