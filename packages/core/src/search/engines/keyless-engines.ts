import { SEARCH_ENGINES } from "@velmora/protocol/build";
import { bing } from "./bing.ts";
import { bingNews } from "./bing-news.ts";
import { brave } from "./brave.ts";
import { duckDuckGo, duckDuckGoLite } from "./duckduckgo.ts";
import { gitHub } from "./github.ts";
import { googleNews } from "./google-news.ts";
import { hackerNews } from "./hacker-news.ts";
import { stackExchange } from "./stack-exchange.ts";
import { wikipedia } from "./wikipedia.ts";

export type SearchEndpoints = Readonly<Record<keyof typeof SEARCH_ENGINES, string>>;

/** The engines of each group in the order in which they are tried. */
export const keylessEngines = (at: SearchEndpoints = SEARCH_ENGINES) => ({
  // DuckDuckGo's second page comes later, as one family waits between its requests.
  web: [
    duckDuckGo(at.duckduckgo),
    brave(at.brave),
    duckDuckGoLite(at["duckduckgo-lite"]),
    bing(at.bing),
  ],
  news: [bingNews(at["bing-news"]), googleNews(at["google-news"])],
  dev: [stackExchange(at["stack-exchange"]), hackerNews(at["hacker-news"]), gitHub(at.github)],
  encyclopedia: wikipedia(at.wikipedia),
});
