/*
 * Reports usage as one row for each local day, provider, model and mode. The days are walked from
 * the oldest to today, each with a query of its own, and the date is added to the rows outside
 * SQL. Within a day the query sorts them, so the whole list comes out in order.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import type { UsageRow } from "@velmora/protocol/usage";
import { DAY_MS } from "../durations.ts";
import type { Database } from "../store/database.ts";
import { offsetMs, since } from "./local-days.ts";

export interface UsageSummaryOptions {
  /** Null for everyone. */
  readonly userId: string | null;
  /**
   * Today is one of them, so 1 means today alone.
   */
  readonly days: number;
  readonly timezoneOffset: number;
  readonly now?: number;
}

/**
 * What was used on each local day, with each provider and model and in each mode. A busy server's
 * year is a lot to read, so other people's requests run between its days.
 */
export async function usageSummary(
  database: Database,
  { userId, days, timezoneOffset, now = Date.now() }: UsageSummaryOptions,
): Promise<UsageRow[]> {
  const rows: UsageRow[] = [];
  // Each start is a local midnight. The last one at or before now is today's, so the unfinished
  // day is included.
  for (let start = since(now, days, timezoneOffset); start <= now; start += DAY_MS) {
    // Taking the offset away makes the UTC date read as the local one: 05:00 UTC at offset 300
    // becomes 00:00 of the same day.
    const day = new Date(start - offsetMs(timezoneOffset)).toISOString().slice(0, 10);
    rows.push(...usageOfDay(database, userId, start).map((usage) => ({ day, ...usage })));
    // The query blocks while it runs; this wait is where other work gets its turn.
    await nextTurn();
  }
  return rows;
}

function usageOfDay(
  database: Database,
  userId: string | null,
  start: number,
): Omit<UsageRow, "day">[] {
  // The end is exclusive, so a request at midnight counts for one day only. With no prices costUsd
  // is null, whereas estimatedUsd is 0, as total() never gives null.
  return database.all(
    `SELECT provider_id AS providerId, model_id AS modelId, coalesce(mode, 'chat') AS mode,
        count(*) AS requests, sum(input) AS input, sum(output) AS output,
        sum(cache_read) AS cacheRead, sum(cache_write) AS cacheWrite, sum(reasoning) AS reasoning,
        sum(cost_usd) AS costUsd, count(*) - count(cost_usd) AS unpriced,
        total(cost_usd) FILTER (WHERE cost_estimated) AS estimatedUsd,
        sum(images) AS images, sum(videos) AS videos, sum(video_seconds) AS videoSeconds,
        sum(audios) AS audios, sum(audio_seconds) AS audioSeconds, sum(audio_chars) AS audioChars,
        avg(tokens_per_second) AS tokensPerSecond, count(tokens_per_second) AS timed
      FROM usage_events WHERE ts >= ?1 AND ts < ?2 AND (?3 IS NULL OR user_id = ?3)
      GROUP BY 1, 2, 3 ORDER BY 1, 2, 3`,
    start,
    start + DAY_MS,
    userId,
  );
}
