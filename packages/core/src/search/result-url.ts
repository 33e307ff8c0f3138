/** Longer addresses are made to burden whoever reads them. */
const MAX_URL_CHARS = 4_000;

/** Query parameters that only tell where a visitor came from. */
const TRACKING =
  /^(?:utm_[a-z]+|gclid|fbclid|msclkid|mc_[a-z]+|igshid|yclid|_hsenc|_hsmi|ref_src|ocid)$/i;

/** The base of links that must be absolute: one that still leads here was not. */
const NOWHERE = "https://nowhere.invalid/";

/** Where a link of a results page leads in the end, behind the engine's own redirect. */
export function unwrapUrl(link: string | undefined, base = NOWHERE): string | undefined {
  const url = link ? URL.parse(link, base) : null;
  const target = url && behindRedirect(url);
  if (!target || target.host === new URL(NOWHERE).host || !isWebUrl(target.href)) return undefined;
  for (const name of [...target.searchParams.keys()]) {
    if (TRACKING.test(name)) target.searchParams.delete(name);
  }
  return target.href;
}

function behindRedirect(url: URL): URL | null {
  const { pathname, searchParams: query } = url;
  if (onDomain(url.href, ["duckduckgo.com"]) && pathname === "/l/") {
    return URL.parse(query.get("uddg") ?? "");
  }
  if (!onDomain(url.href, ["bing.com"])) return url;
  if (pathname.startsWith("/news/apiclick")) return URL.parse(query.get("url") ?? "");
  if (!pathname.startsWith("/ck/")) return url;
  const [, encoded = ""] = /^a1(.+)$/.exec(query.get("u") ?? "") ?? [];
  return URL.parse(Buffer.from(encoded, "base64url").toString());
}

export const isWebUrl = (url: string): boolean =>
  url.length <= MAX_URL_CHARS && /^https?:$/.test(URL.parse(url)?.protocol ?? "");

/** The same for links that lead to the same page. */
export function canonicalUrl(text: string): string {
  const url = URL.parse(text);
  if (!url) return text;
  return `${hostOf(text)}${url.pathname.replace(/\/+$/, "")}${url.search}`.toLowerCase();
}

export const hostOf = (url: string): string => withoutWww(URL.parse(url)?.hostname ?? "");

/** Whether the address is on one of the domains, or below it. */
export function onDomain(url: string, domains: readonly string[]): boolean {
  const host = hostOf(url);
  return domains.map(withoutWww).some((each) => host === each || host.endsWith(`.${each}`));
}

const withoutWww = (host: string) => host.toLowerCase().replace(/^www\./, "");
