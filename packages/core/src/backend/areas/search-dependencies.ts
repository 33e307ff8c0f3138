import type { SettingsSchema } from "@velmora/protocol/settings";
import { type SearchTopic, searchTopic } from "../../decisions/search-topic.ts";
import type { HttpFetch } from "../../providers/http/follow-redirects.ts";
import { recentSecretValues } from "../../secrets/recent-secret-values.ts";
import { decisionHelper } from "../decision-helper.ts";
import { resolveRefs } from "../resolve-refs.ts";
import type { Services } from "../services.ts";

/** What web search takes from the rest of the backend. */
export interface SearchServiceDeps {
  readonly fetch: HttpFetch;
  /** For engines that only answer browsers. */
  readonly webFetch?: HttpFetch;
  /** What a query is about; null leaves it to the service's own rules. */
  readonly topic: (query: string, signal: AbortSignal) => Promise<SearchTopic | null>;
  /** As the settings say now, with the key itself. */
  readonly config: () => Promise<SearchConfig>;
  /** What no query may contain. */
  readonly secretValues: () => Promise<readonly string[]>;
  /** Whether result pages may be read from addresses of the local network. */
  readonly allowPrivateNetworks: () => boolean;
  /** Takes the place of the engines' own addresses. No result page is read then. */
  readonly endpoints?: SearchEndpoints;
}

export type SearchConfig = Pick<
  SettingsSchema["capabilities"]["webSearch"],
  "provider" | "url" | "apiKey"
>;

export type SearchEndpoints = Readonly<Record<keyof typeof TEST_PATHS, string>>;

const TEST_PATHS = {
  duckduckgo: "/ddg/html/",
  "duckduckgo-lite": "/ddg/lite/",
  brave: "/brave/search",
  bing: "/bing/search",
  wikipedia: "/wikipedia/w/api.php",
  "bing-news": "/bing/news",
  "google-news": "/google/news",
  "hacker-news": "/hn/search",
  "stack-exchange": "/stackexchange/search",
  github: "/github/search",
};

export function searchDependencies(services: Services): SearchServiceDeps {
  const { platform, fetch, settings, secrets } = services;
  const { webFetch, env } = platform;
  return {
    fetch,
    ...(webFetch && { webFetch }),
    topic: async (query, signal) => {
      const decisions = decisionHelper(services);
      return decisions && searchTopic(decisions, query, signal);
    },
    config: async () => {
      const { provider, url, apiKey } = settings.effective.capabilities.webSearch;
      return { provider, url, apiKey: apiKey && (await resolveRefs(services, apiKey)) };
    },
    secretValues: recentSecretValues(secrets),
    allowPrivateNetworks: () => settings.effective.capabilities.webFetchPrivateNetworks,
    ...(env.VELMORA_SEARCH_BASE && { endpoints: endpointsUnder(env.VELMORA_SEARCH_BASE) }),
  };
}

function endpointsUnder(base: string): SearchEndpoints {
  const under = (path: string) => base.replace(/\/$/, "") + path;
  const endpoints = Object.entries(TEST_PATHS).map(([engine, path]) => [engine, under(path)]);
  return Object.fromEntries(endpoints);
}
