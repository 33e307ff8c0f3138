import type { AddressPin } from "../http/address-guard.ts";
import type { HttpFetch } from "../http/follow-redirects.ts";

/** Fails for a host that isn't public; without a pin, the connection looks the host up itself. */
export type PublicHost = (host: string) => Promise<AddressPin | undefined>;

/**
 * Reaches public addresses alone. Each request's host is checked anew, and connected to at exactly
 * the addresses that were checked.
 */
export function guardedFetch(send: HttpFetch, check: PublicHost): typeof fetch {
  return async (input, init) => {
    const { hostname } = new URL(input instanceof Request ? input.url : input);
    let pin: AddressPin | undefined;
    try {
      pin = await check(hostname);
    } catch {
      const cause = new Error(`${hostname} is not a public address.`);
      throw new TypeError("fetch failed", { cause });
    }
    return send(input, { ...init, redirect: "manual", ...(pin && { pin }) });
  };
}
