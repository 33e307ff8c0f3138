/** What the address of a model server tells about it. */
import { isIP } from "node:net";
import { blockedAddress } from "../permissions/address-guard.ts";
import { withoutTrailingSlashes } from "./api-url.ts";
import type { ServerLimits } from "./model-adapter.ts";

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

export function isLocalServer(baseUrl: string): boolean {
  const host = URL.parse(baseUrl)
    ?.hostname.replace(/^\[(.*)\]$/, "$1")
    .toLowerCase();
  if (!host) return false;
  if (isIP(host)) return blockedAddress(host, false) !== undefined;
  return !host.includes(".") || LOCAL_SUFFIXES.some((suffix) => host.endsWith(suffix));
}

/** A local server has one GPU, which serves one request and holds one model. */
export function defaultLimits(baseUrl: string): ServerLimits {
  if (isLocalServer(baseUrl)) return { parallel: 1, modelsAtOnce: 1 };
  return { parallel: 16, modelsAtOnce: Number.POSITIVE_INFINITY };
}

/** Providers with the same name share one queue. */
export function serverName(baseUrl: string): string {
  return withoutTrailingSlashes(baseUrl.toLowerCase());
}
