import type { SearchRequest } from "../search-engine.ts";
import { operators } from "../site-operators.ts";

/** Beyond these, services refuse a query. */
const MAX_CHARS = 400;
const MAX_WORDS = 50;

/** A long query loses its last words to the operators. */
export function queryWithOperators({ query, allowed, blocked }: SearchRequest): string {
  const added = operators(allowed, blocked);
  // Results from other domains are left out later anyway.
  const kept = added.length > 0 && added.length <= MAX_CHARS / 2 ? added.split(" ") : [];
  const words = query.split(" ").slice(0, MAX_WORDS - kept.length);
  const isTooLong = () => [...words, ...kept].join(" ").length > MAX_CHARS;
  while (words.length > 1 && isTooLong()) words.pop();
  return [...(isTooLong() ? [] : words), ...kept].join(" ");
}
