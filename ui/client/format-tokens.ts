/** 1,240 as "1.2k", 2,000,000 as "2M". */
export function formatTokens(count: number): string {
  if (count >= 1_000_000) return `${oneDecimal(count / 1_000_000)}M`;
  if (count >= 1000) return `${oneDecimal(count / 1000)}k`;
  return String(Math.round(count));
}

const oneDecimal = (value: number) => value.toFixed(1).replace(/\.0$/, "");
