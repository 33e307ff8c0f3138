import { isIP } from "node:net";

/** Names that only a local network, or a Tailscale one, knows. */
const LOCAL_SUFFIXES = [
  ".localhost",
  ".local",
  ".lan",
  ".home",
  ".internal",
  ".home.arpa",
  ".ts.net",
];

export function isLocalName(name: string): boolean {
  return !name.includes(".") || LOCAL_SUFFIXES.some((suffix) => name.endsWith(suffix));
}

/**
 * Whether a Host header names a computer as its neighbours do. A page elsewhere can point its own
 * domain at this computer, and would then share an origin with it; that domain is in the header.
 */
export function localHostName(host: string | undefined): boolean {
  const name = host && URL.parse(`http://${host}`)?.hostname.replace(/^\[(.*)\]$/, "$1");
  return !!name && (isIP(name) !== 0 || isLocalName(name));
}
