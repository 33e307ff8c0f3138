/** What the address of a model server tells about it. */
import { isIP } from "node:net";
import { blockedAddress } from "../http/address-guard.ts";
import { isLocalName } from "../network/local-host-name.ts";
import { withoutTrailingSlashes } from "./http/api-url.ts";
import type { ServerLimits } from "./model-adapter.ts";

export function isLocalServer(baseUrl: string): boolean {
  const host = URL.parse(baseUrl)
    ?.hostname.replace(/^\[(.*)\]$/, "$1")
    .toLowerCase();
  if (!host) return false;
  if (isIP(host)) return blockedAddress(host, false) !== undefined;
  return isLocalName(host);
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
