import type { AddressPin } from "./address-guard.ts";

/** Like `fetch`. A pin fixes the addresses to which the connection may go. */
export type HttpFetch = (
  input: string | URL | Request,
  init?: RequestInit & { readonly pin?: AddressPin },
) => Promise<Response>;

const MAX_REDIRECTS = 5;
const REDIRECTS: readonly number[] = [301, 302, 303, 307, 308];

/** What another host is told: keys also stand in headers that no client knows for secret. */
const HARMLESS_HEADERS: readonly string[] = ["accept", "content-type", "user-agent"];

/**
 * Follows redirects itself, whoever sends the requests. Those of a request with a pin are left to
 * its caller, who has to check the next address first.
 */
export function followRedirects(send: HttpFetch): HttpFetch {
  return async (input, init = {}) => {
    let url = input instanceof Request ? null : URL.parse(String(input));
    const follows = init.redirect === undefined || init.redirect === "follow";
    if (!url || !follows || init.pin) return send(input, init);

    let request = init;
    for (let followed = 0; ; followed += 1) {
      const response = await send(url.href, { ...request, redirect: "manual" });
      const location = response.headers.get("location");
      if (!REDIRECTS.includes(response.status) || location === null) return response;
      await response.body?.cancel();
      if (followed === MAX_REDIRECTS) throw networkError("redirect count exceeded");
      const next = URL.parse(location, url.href);
      if (!next || !/^https?:$/.test(next.protocol)) throw networkError("invalid redirect URL");
      request = redirected(request, response.status, url, next);
      url = next;
    }
  };
}

function redirected(init: RequestInit, status: number, from: URL, to: URL): RequestInit {
  const headers = new Headers(init.headers);
  if (!isSameServer(from, to)) {
    for (const name of [...headers.keys()]) {
      if (!HARMLESS_HEADERS.includes(name)) headers.delete(name);
    }
  }
  const method = init.method?.toUpperCase() ?? "GET";
  const becomesGet = (status === 303 && method !== "HEAD") || (method === "POST" && status <= 302);
  if (!becomesGet) {
    if (init.body instanceof ReadableStream) throw networkError("the body can't be sent again");
    return { ...init, headers };
  }
  for (const name of [...headers.keys()]) if (name.startsWith("content-")) headers.delete(name);
  return { ...init, headers, method: "GET", body: undefined };
}

/** Another port may be another service, but the encrypted twin of an address is the same one. */
function isSameServer(from: URL, to: URL): boolean {
  const isTwin = from.protocol === "http:" && to.protocol === "https:";
  return from.hostname === to.hostname && (from.origin === to.origin || isTwin);
}

function networkError(cause: string): TypeError {
  return new TypeError("fetch failed", { cause: new Error(cause) });
}
