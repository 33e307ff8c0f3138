/*
 * Gathers what the search service takes from the rest of the backend. Settings, decisions and keys
 * are handed over as functions, so they are looked up when called and not when this is built. The
 * environment is read once, and it decides between replacement engine addresses and a reader of
 * page excerpts: the result holds one of the two, not both.
 */
import { searchKeyFor } from "@velmora/protocol/search-key";
import { searchTopic } from "../../decisions/search-topic.ts";
import { plainHttpFetch } from "../../http/plain-http-fetch.ts";
import type { SearchEndpoints } from "../../search/engines/keyless-engines.ts";
import { createExcerptReader } from "../../search/excerpt-reader.ts";
import type { SearchServiceDeps } from "../../search/search-service.ts";
import { recentSecretValues } from "../../secrets/recent-secret-values.ts";
import { decisionHelper } from "../decision-helper.ts";
import type { Services } from "../services.ts";
import { resolveRefs } from "../settings/resolve-refs.ts";

export function searchDependencies(services: Services): SearchServiceDeps {
  const { platform, fetch, settings, secrets } = services;
  const { webFetch, env } = platform;
  const { VELMORA_SEARCH_BASE: base } = env;
  // A function and not a value, so that a change of the setting counts without building the search
  // again.
  const allowPrivateNetworks = () => settings.effective.capabilities.webFetchPrivateNetworks;
  return {
    fetch,
    ...(webFetch && { webFetch }),
    exactFetch: platform.fetch ?? plainHttpFetch(globalThis.fetch, { encryptedToo: true }),
    // The helper is asked for at each call. Where there is none, the falsy result is passed on and
    // `searchTopic` isn't called.
    topic: async (query, signal) => {
      const decisions = decisionHelper(services);
      return decisions && searchTopic(decisions, query, signal);
    },
    config: async () => {
      const { provider, url, apiKey: stored } = settings.effective.capabilities.webSearch;
      // What is stored may refer to a value kept elsewhere, so references are resolved last, and
      // only if there is a key.
      const apiKey = searchKeyFor(provider, stored);
      return { provider, url, apiKey: apiKey && (await resolveRefs(services, apiKey)) };
    },
    secretValues: recentSecretValues(secrets),
    // Engines that are played for a trial answer with pages that don't exist.
    ...(base
      ? { endpoints: endpointsUnder(base.replace(/\/$/, "")) }
      : { excerpt: createExcerptReader({ fetch, allowPrivateNetworks }) }),
  };
}

/**
 * The base must come without a slash at its end, since each path brings its own. The caller strips
 * one, so `/trial/` becomes `/trial/ddg/html/`.
 */
export const endpointsUnder = (base: string): SearchEndpoints => ({
  duckduckgo: `${base}/ddg/html/`,
  "duckduckgo-lite": `${base}/ddg/lite/`,
  brave: `${base}/brave/search`,
  bing: `${base}/bing/search`,
  "bing-news": `${base}/bing/news`,
  "google-news": `${base}/google/news`,
  "stack-exchange": `${base}/stackexchange/search`,
  "hacker-news": `${base}/hn/search`,
  github: `${base}/github/search`,
  wikipedia: `${base}/wikipedia/w/api.php`,
});
