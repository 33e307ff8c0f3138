import { parseHtml, textOf } from "../../html/parse-html.ts";
import { clean } from "../clean-text.ts";
import { unwrapUrl } from "../result-url.ts";
import { asBrowser, keylessEngine, type ReadResults } from "./keyless-engine.ts";
import { queryWithOperators } from "./query-with-operators.ts";
import { selectElements } from "./select-elements.ts";

export const BING_SITE = "https://www.bing.com/";

/** Bing has no filter for a year. */
const FRESHNESS = { day: 'ex1:"ez1"', week: 'ex1:"ez2"', month: 'ex1:"ez3"', year: undefined };

export const bing = (endpoint: string) =>
  keylessEngine({
    id: "bing",
    name: "Bing",
    family: "bing",
    gapMs: 2_500,
    kind: "web",
    ask: (request) => {
      const { freshness } = request;
      const filters = freshness && FRESHNESS[freshness];
      return asBrowser(endpoint, { q: queryWithOperators(request), setlang: "en", filters });
    },
    read,
  });

function read(body: string): ReadResults {
  const page = parseHtml(body);
  const [challenge] = selectElements(page, "#b_captcha, .captcha, #captcha");
  const results = selectElements(page, "li.b_algo").flatMap((found) => {
    const [link] = selectElements(found, "h2 a");
    const url = unwrapUrl(link?.attributes.get("href"), BING_SITE);
    if (!link || !url) return [];
    const [snippet] = selectElements(found, ".b_caption p, p.b_lineclamp2, .b_algoSlug");
    return {
      title: clean(textOf(link), 200),
      url,
      snippet: clean(snippet && textOf(snippet), 500),
    };
  });
  return { results, refusal: challenge && "Bing asked for a challenge" };
}
