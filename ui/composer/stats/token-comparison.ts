/** Well-known works by their length in tokens, the shortest first. */
const tokenComparisons = [
  { title: "The Little Prince", tokens: 23_000 },
  { title: "The Hobbit", tokens: 127_000 },
  { title: "War and Peace", tokens: 780_000 },
  { title: "the whole Harry Potter series", tokens: 1_450_000 },
  { title: "the Encyclopædia Britannica", tokens: 53_000_000 },
] as const;

/** How much that is, for people who don't count in tokens. */
export function tokenComparisonText(total: number): string | null {
  if (total <= 0) return null;
  const work = tokenComparisons.findLast(({ tokens }) => tokens <= total);
  if (!work) {
    const [{ title, tokens }] = tokenComparisons;
    const percent = Math.max(1, Math.round((total / tokens) * 100));
    return `You’ve used about ${percent}% of ${title} in tokens.`;
  }
  const ratio = total / work.tokens;
  if (ratio < 1.5) return `You’ve used about as many tokens as ${work.title}.`;
  const times =
    ratio < 10 ? ratio.toFixed(1).replace(/\.0$/, "") : Math.round(ratio).toLocaleString();
  return `You’ve used ~${times}× more tokens than ${work.title}.`;
}
