import type { SearchResult } from "../agent/tool-services.ts";
import { hostOf } from "./result-url.ts";

const words = (list: string): ReadonlySet<string> => new Set(list.split(" "));

const STOP = words(
  "a an and are as at be but by can do does for from how i if in is it its me my of on or our so " +
    "than that the their then there these they this to was we were what when where which who why " +
    "will with you your about into over under",
);
const FILLER = words("did has have had tell please give show");

const OPERATOR = /^-?(?:site|intitle|inurl|filetype):/i;

/** Only the first results show whether an engine understood the query. */
const JUDGED_RESULTS = 8;

/** The words that carry the query, as they were written. */
export function keywords(query: string, max = 12): string[] {
  const tokens = query.split(/\s+/).filter((token) => token !== "");
  const kept = tokens
    .map((token) =>
      token
        .replace(/^["'([]+/, "")
        .replace(/["')\]?!,;:]+$/, "")
        .replace(/\.$/, ""),
    )
    .filter((token) => token !== "" && !OPERATOR.test(token))
    .filter((token) => !STOP.has(token.toLowerCase()) && !FILLER.has(token.toLowerCase()));
  return (kept.length > 0 ? kept : tokens).slice(0, max);
}

/** The words by which results are matched, each once. */
export function queryWords(query: string): string[] {
  const plain = query.toLowerCase().replace(/(?<!\S)-?(?:site|intitle|inurl|filetype):\S*/g, " ");
  const found = plain.split(/[^\p{L}\p{N}]+/u).filter((word) => word.length > 1 && !STOP.has(word));
  return [...new Set(found)];
}

function queryOverlap(query: string, results: readonly SearchResult[]) {
  const text = results
    .slice(0, JUDGED_RESULTS)
    .map(({ title, snippet, url }) => `${title} ${snippet} ${url}`)
    .join(" ")
    .toLowerCase();
  const words = queryWords(query);
  return { words, found: words.filter((word) => text.includes(word)).length };
}

/** Whether the results answer the query: engines that hold back answer with just any pages. */
export function answersQuery(
  query: string,
  results: readonly SearchResult[],
  strict = false,
): boolean {
  const { words, found } = queryOverlap(query, results);
  if (words.length === 0) return true;
  const isEnough = found >= shareOf(words, strict ? 0.6 : 0.5);
  if (!strict) return isEnough || namesFirstResult(words, results);
  const title = results[0]?.title.toLowerCase() ?? "";
  return isEnough && words.some((word) => title.includes(word));
}

/** Whether one result shares enough of the query's words. */
export function aboutQuery(query: string, result: SearchResult, share = 0.5): boolean {
  const { words, found } = queryOverlap(query, [result]);
  return words.length === 0 || found >= shareOf(words, share);
}

export function sharesNothing(query: string, results: readonly SearchResult[]): boolean {
  const { words, found } = queryOverlap(query, results);
  return words.length > 0 && found === 0;
}

const shareOf = (words: readonly string[], share: number) =>
  Math.max(1, Math.ceil(words.length * share));

/** Whether the query names the site that comes first, as people do to get there. */
function namesFirstResult(words: readonly string[], results: readonly SearchResult[]): boolean {
  const [site = ""] = hostOf(results[0]?.url ?? "").split(".");
  if (site.length < 4) return false;
  return words.some((word) => word.length >= 4 && (site.startsWith(word) || word.startsWith(site)));
}
