import { APP } from "@velmora/protocol/app";

/*
 * A workspace's own pages have addresses like `velmora-files://GRANT/index.html`. Browsers know no such
 * scheme, so the pane's browser has them under a host of their own, whose requests never leave it.
 */
const SCHEME = `${APP.scheme}-files`;
const SUFFIX = `-files-${APP.scheme}.localhost`;
/** Requests that are answered with a workspace's files, as the browser matches them. */
export const PAGES_PATTERN = `http://*${SUFFIX}/*`;

export const pagesOrigin = (grant: string) => `${SCHEME}://${grant}/`;

/** The grant that an address of the pane's browser belongs to, or null for any other page. */
export function grantOf(url: string): string | null {
  const { protocol, host = "" } = URL.parse(url) ?? {};
  return protocol === "http:" && host.endsWith(SUFFIX) ? host.slice(0, -SUFFIX.length) : null;
}

/** The address in the pane's browser of what a person or a page calls so; null when it may not open. */
export function toBrowser(shown: string): string | null {
  const [, grant, path = ""] = new RegExp(`^${SCHEME}://([\\w-]+)/(.*)$`, "s").exec(shown) ?? [];
  const url = URL.parse(grant ? `http://${grant}${SUFFIX}/${path}` : shown);
  return url?.protocol === "http:" || url?.protocol === "https:" ? url.href : null;
}

export function toShown(url: string): string {
  const grant = grantOf(url);
  return grant === null ? url : `${pagesOrigin(grant)}${url.slice(url.indexOf("/", 7) + 1)}`;
}

/** Whether a page may go there: to the web, and from a workspace's page to others of the same grant. */
export function isReachable(from: string, to: string): boolean {
  if (!/^https?:/.test(to)) return false;
  const grant = grantOf(to);
  return grant === null || grant === grantOf(from);
}
