import type { UsageRow } from "@velmora/protocol/usage";
import type { Database } from "../store/database.ts";
import { localDay, offsetMs, since } from "./local-days.ts";

export interface UsageSummaryOptions {
  /** Null for everyone. */
  readonly userId: string | null;
  readonly days: number;
  readonly timezoneOffset: number;
  readonly now?: number;
}

/** What was used on each local day, with each provider and model and in each mode. */
export function usageSummary(
  database: Database,
  { userId, days, timezoneOffset, now = Date.now() }: UsageSummaryOptions,
): UsageRow[] {
  return database.all<UsageRow>(
    `SELECT ${localDay("ts", "?1")} AS day, provider_id AS providerId, model_id AS modelId,
        coalesce(mode, 'chat') AS mode, count(*) AS requests,
        sum(input) AS input, sum(output) AS output, sum(cache_read) AS cacheRead,
        sum(cache_write) AS cacheWrite, sum(reasoning) AS reasoning,
        sum(cost_usd) AS costUsd, count(*) - count(cost_usd) AS unpriced,
        total(cost_usd) FILTER (WHERE cost_estimated) AS estimatedUsd,
        sum(images) AS images, sum(videos) AS videos, sum(video_seconds) AS videoSeconds,
        sum(audios) AS audios, sum(audio_seconds) AS audioSeconds, sum(audio_chars) AS audioChars,
        avg(tokens_per_second) AS tokensPerSecond, count(tokens_per_second) AS timed
      FROM usage_events WHERE ts >= ?2 AND (?3 IS NULL OR user_id = ?3)
      GROUP BY 1, 2, 3, 4 ORDER BY 1, 2, 3, 4`,
    offsetMs(timezoneOffset),
    since(now, days, timezoneOffset),
    userId,
  );
}
