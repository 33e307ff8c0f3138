import { clean } from "../clean-text.ts";
import { isoDate } from "../iso-date.ts";
import { isWebUrl } from "../result-url.ts";
import { asBrowser, keylessEngine, type ReadResults } from "./keyless-engine.ts";
import { queryWithOperators } from "./query-with-operators.ts";
import { rssItems } from "./rss-items.ts";

const MAX_RESULTS = 12;
const FRESHNESS = { day: "when:1d", week: "when:7d", month: "when:30d", year: "when:1y" };

/** Its links lead through pages that only browsers get past. */
export const googleNews = (endpoint: string) =>
  keylessEngine({
    id: "google-news",
    name: "Google News",
    family: "google-news",
    gapMs: 1_500,
    kind: "api",
    ask: (request) => {
      const { freshness } = request;
      const since = freshness ? ` ${FRESHNESS[freshness]}` : "";
      return asBrowser(endpoint, {
        q: queryWithOperators(request) + since,
        hl: "en-US",
        gl: "US",
        ceid: "US:en",
      });
    },
    read,
  });

function read(feed: string): ReadResults {
  const results = rssItems(feed).flatMap((item) => {
    const source = clean(item.source, 80);
    const ending = ` - ${item.source}`;
    const isNamed = item.source !== "" && item.title.endsWith(ending);
    const title = clean(isNamed ? item.title.slice(0, -ending.length) : item.title, 200);
    if (title === "" || !isWebUrl(item.link)) return [];
    const published = isoDate(item.pubDate);
    return {
      title,
      url: item.link,
      snippet: "",
      redirect: true as const,
      ...(source && { source }),
      ...(item.sourceUrl && { site: item.sourceUrl }),
      ...(published && { published }),
    };
  });
  return { results: results.slice(0, MAX_RESULTS) };
}
