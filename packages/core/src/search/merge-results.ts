import type { SearchResult } from "../agent/tool-services.ts";
import { canonicalUrl, hostOf } from "./result-url.ts";

/** The larger, the less the first places of a list count for. */
const RANK_BASE = 60;
/** Shorter headlines may be those of two stories. */
const MIN_HEADLINE_CHARS = 24;

interface Entry {
  result: SearchResult;
  score: number;
}

/** One ranking from those of several engines: what more of them found, and further up, comes first. */
export function fuse(
  lists: readonly (readonly SearchResult[])[],
  weight: (result: SearchResult) => number = () => 1,
): SearchResult[] {
  const entries = new Map<string, Entry>();
  const keyOfTitle = new Map<string, string>();
  const keyOf = ({ url, title }: SearchResult) => {
    const key = canonicalUrl(url);
    const headline = titleKey(title);
    if (headline.length < MIN_HEADLINE_CHARS) return key;
    const known = keyOfTitle.get(headline) ?? key;
    keyOfTitle.set(headline, known);
    return known;
  };
  for (const list of lists) {
    for (const [rank, result] of list.entries()) {
      const key = keyOf(result);
      const entry = entries.get(key);
      const score = 1 / (RANK_BASE + rank + 1);
      if (!entry) entries.set(key, { result, score });
      else {
        entry.result = combine(entry.result, result);
        entry.score += score;
      }
    }
  }
  return [...entries.values()]
    .map(({ result, score }) => ({ result, score: score * weight(result) }))
    .sort((one, other) => other.score - one.score)
    .map(({ result }) => result);
}

/** What two engines tell of one page, under the link that can be read. */
function combine(first: SearchResult, second: SearchResult): SearchResult {
  const isSecondBetter = first.redirect && !second.redirect;
  const [base, other] = isSecondBetter ? [second, first] : [first, second];
  const source = base.source ?? other.source;
  const published = base.published ?? other.published;
  return {
    ...base,
    snippet: other.snippet.length > base.snippet.length ? other.snippet : base.snippet,
    ...(source && { source }),
    ...(published && { published }),
  };
}

/** The same for the headlines of one story, whatever site adds its name behind them. */
const titleKey = (title: string): string =>
  title
    .toLowerCase()
    .replace(/\s[-–—|]\s[^-–—|]{2,40}$/, "")
    .replace(/[^\p{L}\p{N}]+/gu, " ")
    .trim();

/** The first results, with no more than a few of each site. */
export function diversify(
  results: readonly SearchResult[],
  limit: number,
  perHost = 3,
): SearchResult[] {
  const ofHost = new Map<string, number>();
  const hasRoom = ({ url }: SearchResult) => {
    const count = (ofHost.get(hostOf(url)) ?? 0) + 1;
    ofHost.set(hostOf(url), count);
    return count <= perHost;
  };
  return results.filter(hasRoom).slice(0, limit);
}
