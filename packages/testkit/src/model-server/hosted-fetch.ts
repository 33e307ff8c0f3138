/*
 * Sends requests for known public hosts to local servers, whose addresses come from `urlOf`.
 * Loopback requests pass through unchanged, and anything else fails as a failed name lookup would,
 * so a test can't reach the real network by this route.
 */
import type { ServiceName } from "./services.ts";

const HOSTS: readonly [host: RegExp, service: ServiceName][] = [
  [/^api\.anthropic\.com$/, "anthropic"],
  [/^api\.openai\.com$/, "openai"],
  [/^auth\.openai\.com$/, "openai-sign-in"],
  [/^chatgpt\.com$/, "chatgpt"],
  [/^((api|codeload)\.)?github\.com$/, "github"],
  [/^api\.mistral\.ai$/, "mistral"],
  [/^registry\.npmjs\.org$/, "npm"],
  [/^([a-z]+\.)?openrouter\.ai$/, "openrouter"],
  [/^opencode\.ai$/, "opencode"],
  [/^api(\.[a-z]+)?\.githubcopilot\.com$/, "copilot"],
];

/** A fetch for which the hosted services live on this computer. A host that nobody plays can't be reached. */
export function hostedFetch(urlOf: (service: ServiceName) => string): typeof fetch {
  return async (input, init) => {
    const request = new Request(input, init);
    const { protocol, hostname, pathname, search } = new URL(request.url);
    if (hostname === "127.0.0.1" || hostname === "localhost") return fetch(request);
    const service = HOSTS.find(([host]) => host.test(hostname))?.[1];
    if (!service || protocol !== "https:") {
      throw new TypeError("fetch failed", {
        cause: new Error(`getaddrinfo ENOTFOUND ${hostname}`),
      });
    }
    // Several hosts share one service, such as `api.github.com` and `codeload.github.com`, so the
    // original name travels in a header. It must be set before the request is copied below.
    request.headers.set("x-forwarded-host", hostname);
    return fetch(new Request(`${urlOf(service)}${pathname}${search}`, request));
  };
}
