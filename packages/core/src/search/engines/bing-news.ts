import { clean } from "../clean-text.ts";
import { isoDate } from "../iso-date.ts";
import { keywords } from "../query-words.ts";
import { unwrapUrl } from "../result-url.ts";
import { BING_SITE } from "./bing.ts";
import { asBrowser, keylessEngine, type ReadResults } from "./keyless-engine.ts";
import { queryWithOperators } from "./query-with-operators.ts";
import { rssItems } from "./rss-items.ts";

export const bingNews = (endpoint: string) =>
  keylessEngine({
    id: "bing-news",
    name: "Bing News",
    family: "bing-news",
    gapMs: 1_500,
    kind: "api",
    ask: (request) => {
      const isRecent = request.freshness === "day" || request.freshness === "week";
      return asBrowser(endpoint, {
        q: queryWithOperators({ ...request, query: keywords(request.query).join(" ") }),
        format: "rss",
        setlang: "en-US",
        mkt: "en-US",
        cc: "US",
        qft: isRecent ? 'sortbydate="1"' : undefined,
      });
    },
    read,
  });

const read = (feed: string): ReadResults => ({
  results: rssItems(feed).flatMap((item) => {
    const url = unwrapUrl(item.link, BING_SITE);
    const title = clean(item.title, 200);
    if (!url || title === "") return [];
    const source = clean(item.source, 80);
    const published = isoDate(item.pubDate);
    return {
      title,
      url,
      snippet: clean(item.description, 500),
      ...(source && { source }),
      ...(published && { published }),
    };
  }),
});
