import type { SearchResult } from "../../agent/tool-services.ts";
import { DAY_MS } from "../../durations.ts";
import { arr, num, parseJson, rec, str } from "../../loose-values.ts";
import { plural } from "../../tools/code/text-lines.ts";
import { clean } from "../clean-text.ts";
import { FRESHNESS_DAYS } from "../freshness.ts";
import { isoDate } from "../iso-date.ts";
import { aboutQuery } from "../query-words.ts";
import { isWebUrl } from "../result-url.ts";
import { API_HEADERS, addressOf, keylessEngine } from "./keyless-engine.ts";

/** Stories with fewer were read by hardly anybody. */
const MIN_POINTS = 5;

export const hackerNews = (endpoint: string) =>
  keylessEngine({
    id: "hacker-news",
    name: "Hacker News",
    calledInFailures: "Hacker News search",
    family: "hacker-news",
    gapMs: 800,
    kind: "api",
    ask: ({ query, freshness }, now) => {
      const since = (days: number) => Math.floor((now - days * DAY_MS) / 1000);
      const url = addressOf(endpoint, {
        query,
        tags: "story",
        hitsPerPage: "10",
        removeWordsIfNoResults: "lastWords",
        numericFilters: freshness && `created_at_i>${since(FRESHNESS_DAYS[freshness])}`,
      });
      return { url, init: { headers: API_HEADERS } };
    },
    read: (body, { query }) => {
      const stories = arr(rec(parseJson(body)).hits).flatMap((hit) => readStory(rec(hit)) ?? []);
      return { results: stories.filter((story) => aboutQuery(query, story, 0.3)) };
    },
  });

function readStory(story: Readonly<Record<string, unknown>>): SearchResult | undefined {
  const id = str(story.objectID);
  const title = clean(str(story.title), 200);
  const points = num(story.points) ?? 0;
  if (!id || title === "" || points < MIN_POINTS) return undefined;
  const discussion = `https://news.ycombinator.com/item?id=${encodeURIComponent(id)}`;
  const url = str(story.url) ?? "";
  const comments = plural(num(story.num_comments) ?? 0, "comment");
  const published = isoDate(str(story.created_at));
  return {
    title,
    url: isWebUrl(url) ? url : discussion,
    snippet: `${points} points and ${comments} on Hacker News. Discussion: ${discussion}`,
    source: "Hacker News",
    ...(published && { published }),
  };
}
