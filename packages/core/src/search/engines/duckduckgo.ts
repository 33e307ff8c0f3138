import type { SearchResult } from "../../agent/tool-services.ts";
import { type HtmlElement, parseHtml, textOf } from "../../html/parse-html.ts";
import { clean } from "../clean-text.ts";
import { onDomain, unwrapUrl } from "../result-url.ts";
import type { SearchEngine } from "../search-engine.ts";
import { BROWSER_HEADERS, keylessEngine, type ReadResults } from "./keyless-engine.ts";
import { queryWithOperators } from "./query-with-operators.ts";
import { classesOf, selectElements } from "./select-elements.ts";

const SITE = "https://duckduckgo.com/";
/** What a browser sends when a person submits the form on the page; others see a challenge. */
const NAVIGATION = {
  Accept: "text/html,application/xhtml+xml,application/xml;q=0.9,*/*;q=0.8",
  "Sec-Fetch-Dest": "document",
  "Sec-Fetch-Mode": "navigate",
  "Sec-Fetch-Site": "same-origin",
  "Sec-Fetch-User": "?1",
  "Upgrade-Insecure-Requests": "1",
};
const FRESHNESS = { day: "d", week: "w", month: "m", year: "y" };

export const duckDuckGo = (endpoint: string) => engine("duckduckgo", endpoint, readHtml);

/** The same results in a simpler page, which another server gives. */
export const duckDuckGoLite = (endpoint: string) => engine("duckduckgo-lite", endpoint, readLite);

function engine(
  id: string,
  endpoint: string,
  read: (page: HtmlElement) => SearchResult[],
): SearchEngine {
  return keylessEngine({
    id,
    name: "DuckDuckGo",
    family: "duckduckgo",
    gapMs: 4_000,
    kind: "web",
    navigates: true,
    ask: (request) => {
      const { freshness } = request;
      const body = new URLSearchParams({ q: queryWithOperators(request), kl: "wt-wt" });
      if (freshness) body.set("df", FRESHNESS[freshness]);
      const type = { "Content-Type": "application/x-www-form-urlencoded" };
      const headers = { ...BROWSER_HEADERS, ...NAVIGATION, ...type, Referer: endpoint };
      return { url: new URL(endpoint), init: { method: "POST", headers, body: `${body}` } };
    },
    read: (body): ReadResults => {
      const page = parseHtml(body);
      const challenge = ".anomaly-modal__mask, #challenge-form, form[action*=anomaly]";
      const [asked] = selectElements(page, challenge);
      return { results: read(page), refusal: asked && "DuckDuckGo asked for a challenge" };
    },
  });
}

function readHtml(page: HtmlElement): SearchResult[] {
  return selectElements(page, "div.result").flatMap((found) => {
    const [link] = selectElements(found, "a.result__a");
    if (!link || classesOf(found).includes("result--ad")) return [];
    const [snippet] = selectElements(found, ".result__snippet");
    return linked(link, snippet) ?? [];
  });
}

/** Here a result's parts are rows of one table. */
function readLite(page: HtmlElement): SearchResult[] {
  const results: SearchResult[] = [];
  let current: SearchResult | undefined;
  for (const row of selectElements(page, "tr")) {
    const [link] = selectElements(row, "a.result-link");
    const [snippet] = selectElements(row, "td.result-snippet");
    if (link) {
      current = linked(link, undefined);
      if (current) results.push(current);
    } else if (snippet && current) {
      results[results.length - 1] = { ...current, snippet: clean(textOf(snippet), 500) };
      current = undefined;
    }
  }
  return results;
}

/** Undefined for links to the engine's own pages, which are advertisements and help. */
function linked(link: HtmlElement, snippet: HtmlElement | undefined): SearchResult | undefined {
  const url = unwrapUrl(link.attributes.get("href"), SITE);
  if (!url || onDomain(url, ["duckduckgo.com"])) return undefined;
  return {
    title: clean(textOf(link), 200),
    url,
    snippet: clean(snippet && textOf(snippet), 500),
  };
}
