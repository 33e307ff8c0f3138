import type { UsageRow } from "@velmora/protocol/usage";
import { lastLocalDays } from "./local-days.ts";

export const usageTokens = (row: UsageRow) =>
  row.input + row.cacheRead + row.cacheWrite + row.output;

/** Rows of pictures, clips and sounds have no tokens. */
export const hasMedia = (row: UsageRow) =>
  Boolean(row.images) || Boolean(row.videos) || Boolean(row.audios);

/** `requests` and `unpriced` are of text models alone; `cost`, `estimated` and `priced` are of all. */
export type UsageTotals = ReturnType<typeof noUsage>;

const noUsage = () => ({
  requests: 0,
  input: 0,
  output: 0,
  cacheRead: 0,
  cacheWrite: 0,
  tokens: 0,
  images: 0,
  videos: 0,
  videoSeconds: 0,
  audios: 0,
  audioSeconds: 0,
  cost: 0,
  estimated: 0,
  priced: 0,
  unpriced: 0,
});

export function usageTotals(rows: readonly UsageRow[]): UsageTotals {
  const totals = noUsage();
  for (const row of rows) {
    totals.cost += row.costUsd ?? 0;
    totals.estimated += row.estimatedUsd ?? 0;
    totals.priced += row.requests - row.unpriced;
    if (hasMedia(row)) {
      totals.images += row.images ?? 0;
      totals.videos += row.videos ?? 0;
      totals.videoSeconds += row.videoSeconds ?? 0;
      totals.audios += row.audios ?? 0;
      totals.audioSeconds += row.audioSeconds ?? 0;
    } else {
      totals.requests += row.requests;
      totals.input += row.input;
      totals.output += row.output;
      totals.cacheRead += row.cacheRead;
      totals.cacheWrite += row.cacheWrite;
      totals.tokens += usageTokens(row);
      totals.unpriced += row.unpriced;
    }
  }
  return totals;
}

/** What was used on the last so many days, today among them. */
export function usageOfLastDays(
  rows: readonly UsageRow[],
  days: number,
  now = Date.now(),
): UsageTotals {
  const [first = ""] = lastLocalDays(days, now);
  return usageTotals(rows.filter(({ day }) => day >= first));
}
