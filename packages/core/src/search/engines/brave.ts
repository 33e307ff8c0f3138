import type { SearchResult } from "../../agent/tool-services.ts";
import { type HtmlElement, parseHtml, textOf } from "../../html/parse-html.ts";
import { clean } from "../clean-text.ts";
import { canonicalUrl, unwrapUrl } from "../result-url.ts";
import { asBrowser, keylessEngine, type ReadResults } from "./keyless-engine.ts";
import { queryWithOperators } from "./query-with-operators.ts";
import { selectElements } from "./select-elements.ts";

export const BRAVE_FRESHNESS = { day: "pd", week: "pw", month: "pm", year: "py" };

export const brave = (endpoint: string) =>
  keylessEngine({
    id: "brave",
    name: "Brave",
    family: "brave",
    gapMs: 2_000,
    kind: "web",
    ask: (request) => {
      const { freshness } = request;
      return asBrowser(endpoint, {
        q: queryWithOperators(request),
        source: "web",
        tf: freshness && BRAVE_FRESHNESS[freshness],
      });
    },
    read,
  });

function read(body: string): ReadResults {
  const page = parseHtml(body);
  const seen = new Set<string>();
  const results = selectElements(page, "div.snippet[data-type=web]").flatMap((snippet) => {
    const result = readSnippet(snippet);
    if (!result || seen.has(canonicalUrl(result.url))) return [];
    seen.add(canonicalUrl(result.url));
    return result.title === "" ? [] : result;
  });
  const isChallenge = results.length === 0 && asksForProof(page);
  return { results, refusal: isChallenge ? "Brave asked for a challenge" : undefined };
}

function readSnippet(snippet: HtmlElement): SearchResult | undefined {
  const [link = selectElements(snippet, "a[href^=http]")[0]] = selectElements(snippet, "a.l1");
  const url = unwrapUrl(link?.attributes.get("href"));
  if (!link || !url) return undefined;
  const [title = link] = selectElements(snippet, ".title");
  const [content] = selectElements(snippet, ".content, .snippet-description");
  return {
    title: clean(textOf(title), 200) || clean(textOf(link), 200),
    url,
    snippet: clean(content && textOf(content), 500),
  };
}

function asksForProof(page: HtmlElement): boolean {
  const [title, body] = ["title", "body"].map((tag) => selectElements(page, tag)[0]);
  const start = `${title ? textOf(title) : ""} ${clean(textOf(body ?? page), 600)}`;
  return /captcha|verify you are human|unusual traffic/i.test(start);
}
