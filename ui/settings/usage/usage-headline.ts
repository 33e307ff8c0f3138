/*
 * Puts the totals of a period into words: one sentence for what was used, and one line that splits
 * the tokens by kind. Parts are collected only where there is something to tell, and then joined.
 */
import { formatUsd } from "../../client/format-usd.ts";
import type { UsageTotals } from "../../client/usage-totals.ts";
import { countOf, formatDuration, formatUsageNumber } from "./usage-format.ts";

const list = new Intl.ListFormat("en-US");

/** "12 requests, 48.2K tokens, and about $0.31 in the last 30 days." */
export function usageHeadline(totals: UsageTotals, days: number): string {
  const { requests, tokens, images, videos, videoSeconds, audios, audioSeconds } = totals;
  // Tokens aren't asked about, because the sentence names them only along with requests.
  if (!requests && !images && !videos && !audios) return `No usage in the last ${days} days.`;
  const parts: string[] = [];
  if (requests) parts.push(countOf(requests, "request"), `${formatUsageNumber(tokens)} tokens`);
  if (images) parts.push(countOf(images, "image"));
  if (videos) parts.push(`${countOf(videos, "video")} (${formatDuration(videoSeconds)})`);
  if (audios) parts.push(`${countOf(audios, "sound")} (${formatDuration(audioSeconds)})`);
  // Comes last in the list. A single estimated amount makes the whole sum "about".
  if (totals.priced) parts.push(`${totals.estimated ? "about " : ""}${formatUsd(totals.cost)}`);
  return `${list.format(parts)} in the last ${days} days.`;
}

/** "40K input · 1.2K cache read · 7K output" */
export function tokenKinds({ input, cacheRead, cacheWrite, output }: UsageTotals): string {
  // Input and output stand even at 0, while the two cache kinds are left out at 0.
  const kinds = [`${formatUsageNumber(input)} input`];
  if (cacheRead) kinds.push(`${formatUsageNumber(cacheRead)} cache read`);
  if (cacheWrite) kinds.push(`${formatUsageNumber(cacheWrite)} cache write`);
  return [...kinds, `${formatUsageNumber(output)} output`].join(" · ");
}
