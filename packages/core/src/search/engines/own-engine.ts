import { SERVICES } from "@velmora/protocol/build";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type { SearchResult } from "../../agent/tool-services.ts";
import { arr, parseJson, rec, str } from "../../loose-values.ts";
import { clean, withoutTags } from "../clean-text.ts";
import { isWebUrl } from "../result-url.ts";
import {
  type EngineAnswer,
  type EngineRequest,
  found,
  page,
  type SearchEngine,
  type SearchRequest,
} from "../search-engine.ts";
import { BRAVE_FRESHNESS } from "./brave.ts";
import { addressOf } from "./keyless-engine.ts";
import { queryWithOperators } from "./query-with-operators.ts";

/** The web-search setting, with the key itself. */
export type SearchConfig = Pick<
  SettingsSchema["capabilities"]["webSearch"],
  "provider" | "url" | "apiKey"
>;

export type OwnProvider = Exclude<SearchConfig["provider"], "auto">;

const MAX_RESULTS = 20;

/** What sets one of these services apart. */
interface OwnService {
  readonly id: string;
  readonly name: string;
  ask(request: SearchRequest): EngineRequest;
  /** Why the service refuses, where its status tells more than that it failed. */
  refusal(status: number): string | undefined;
  /** The entries in its answer. */
  entries(answer: Readonly<Record<string, unknown>>): unknown;
  snippet(entry: Readonly<Record<string, unknown>>): string;
}

/** The search service that an admin runs or pays for, or null while it isn't set up. */
export function ownEngine({ provider, url = "", apiKey = "" }: SearchConfig): SearchEngine | null {
  // A line break in a pasted key would end up in the failure that the request then has.
  const key = apiKey.replace(/\s+/g, "");
  switch (provider) {
    case "auto":
      return null;
    case "searxng":
      return url.trim() === "" ? null : engine(provider, searxng(url.trim()));
    case "brave":
      return key === "" ? null : engine(provider, braveApi(key));
    case "tavily":
      return key === "" ? null : engine(provider, tavily(key));
  }
}

function engine(family: OwnProvider, service: OwnService): SearchEngine {
  const { id, name } = service;
  return {
    id,
    name,
    family,
    gapMs: 0,
    kind: "api",
    search: async (request, call) => {
      const answer = await page(service.ask(request), call);
      if ("outcome" in answer) return answer;
      const reason = failureOf(service, answer);
      return reason ? { outcome: "error", reason } : found(readResults(service, answer));
    },
  };
}

function failureOf({ name, refusal }: OwnService, { status, body }: EngineAnswer) {
  if (status >= 400) return refusal(status) ?? `${name} answered HTTP ${status}.`;
  return parseJson(body) === undefined ? `${name} answered with something else than JSON.` : null;
}

const readResults = (service: OwnService, { body }: EngineAnswer): SearchResult[] =>
  arr(service.entries(rec(parseJson(body)))).flatMap((one) => {
    const entry = rec(one);
    const url = str(entry.url) ?? "";
    if (!isWebUrl(url)) return [];
    const title = clean(str(entry.title) || url, 200);
    return { title, url, snippet: clean(service.snippet(entry), 500) };
  });

const SEARXNG_REFUSALS: Readonly<Record<number, string>> = {
  403: "SearXNG refused JSON output. Add `json` to `search.formats` in its settings.yml.",
  429: "SearXNG took this for a bot. Set `server.limiter` to false in its settings.yml, or add this computer’s address to `botdetection.ip_lists.pass_ip` in its limiter.toml.",
};

/** Its protection against bots lets only those in who also take pages. */
const searxng = (address: string): OwnService => ({
  id: "searxng",
  name: "SearXNG",
  ask: (request) => {
    const endpoint = new URL("search", address.endsWith("/") ? address : `${address}/`).href;
    const url = addressOf(endpoint, {
      q: queryWithOperators(request),
      format: "json",
      time_range: request.freshness,
    });
    return { url, init: { headers: { Accept: "application/json, text/html" } } };
  },
  refusal: (status) => SEARXNG_REFUSALS[status],
  entries: ({ results }) => results,
  snippet: contentOf,
});

const braveApi = (key: string): OwnService => ({
  id: "brave-api",
  name: "Brave Search",
  ask: (request) => {
    const { freshness } = request;
    const url = addressOf(`${SERVICES.braveSearch.api}/res/v1/web/search`, {
      q: queryWithOperators(request),
      count: String(MAX_RESULTS),
      freshness: freshness && BRAVE_FRESHNESS[freshness],
    });
    const headers = { Accept: "application/json", "X-Subscription-Token": key };
    return { url, init: { headers } };
  },
  refusal: (status) => keyRefusal("Brave Search", status),
  entries: ({ web }) => rec(web).results,
  snippet: ({ description, content }) => withoutTags(str(description) || str(content) || ""),
});

const tavily = (key: string): OwnService => ({
  id: "tavily",
  name: "Tavily",
  ask: ({ query, freshness, allowed, blocked }) => {
    const body = JSON.stringify({
      query,
      max_results: MAX_RESULTS,
      ...(allowed.length > 0 && { include_domains: allowed }),
      ...(blocked.length > 0 && { exclude_domains: blocked }),
      ...(freshness && { time_range: freshness }),
    });
    const headers = { "Content-Type": "application/json", Authorization: `Bearer ${key}` };
    return {
      url: new URL(`${SERVICES.tavily.api}/search`),
      init: { method: "POST", headers, body },
    };
  },
  refusal: (status) => keyRefusal("Tavily", status),
  entries: ({ results }) => results,
  snippet: contentOf,
});

const keyRefusal = (name: string, status: number) =>
  status === 401 || status === 403 ? `${name} rejected the API key.` : undefined;

function contentOf({ content, description }: Readonly<Record<string, unknown>>): string {
  return str(content) || str(description) || "";
}
