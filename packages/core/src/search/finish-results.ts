import type { SearchResult } from "../agent/tool-services.ts";
import { DAY_MS } from "../durations.ts";
import { FRESHNESS_DAYS } from "./freshness.ts";
import { diversify } from "./merge-results.ts";
import { onDomain } from "./result-url.ts";
import type { SearchRequest } from "./search-engine.ts";

const MAX_RESULTS = 10;

/** What an answer shows of the results. */
export const finish = (results: readonly SearchResult[], request: SearchRequest): SearchResult[] =>
  diversify(fromDomains(results, request), MAX_RESULTS);

/** Those from the domains that were asked for. Not every engine keeps to them. */
export const fromDomains = (
  results: readonly SearchResult[],
  { allowed, blocked }: SearchRequest,
): SearchResult[] =>
  results.filter(({ url, site = url }) => {
    const isAllowed = allowed.length === 0 || onDomain(site, allowed);
    return isAllowed && !onDomain(site, blocked);
  });

/** Those that are recent enough, or don't tell their date. */
export function within(
  results: readonly SearchResult[],
  freshness: SearchRequest["freshness"],
  now: number,
): SearchResult[] {
  const since = freshness ? now - FRESHNESS_DAYS[freshness] * DAY_MS : Number.NEGATIVE_INFINITY;
  return results.filter(({ published }) => !published || Date.parse(published) >= since);
}
