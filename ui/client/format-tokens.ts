/** 1,240 as "1.2k", 2,000,000 as "2M". */
export function formatTokens(count: number): string {
  // Rounded before the division, after which a half may be a little less than one.
  if (count >= 1_000_000) return `${Math.round(count / 100_000) / 10}M`;
  if (count >= 1000) return `${Math.round(count / 100) / 10}k`;
  return String(Math.round(count));
}
