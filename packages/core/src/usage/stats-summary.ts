/*
 * Turns stored messages and usage events into one person's figures for one mode. Three queries
 * share the MESSAGES fragment and its numbered parameters, so each binds user, mode, start and
 * offset in that order. Tokens and models come from modelsUsed, which reads usage events over the
 * same period as the totals. The heatmap alone has its own period.
 */
import type { Mode } from "@velmora/protocol/settings";
import type { StatsSummary } from "@velmora/protocol/usage";
import { DAY_MS, HOUR_MS } from "../durations.ts";
import type { Database } from "../store/database.ts";
import { localDay, offsetMs, since } from "./local-days.ts";

export interface StatsSummaryOptions {
  readonly userId: string;
  readonly mode: Mode;
  /** Null for all time. */
  readonly days: number | null;
  /**
   * Minutes as in local-days.ts: 300 means that local time is five hours behind UTC.
   */
  readonly timezoneOffset: number;
  readonly now?: number;
}

/** 26 weeks, whatever the period of the other figures. */
const HEATMAP_DAYS = 182;

/** What was said in the person's own conversations, without sub-agents and side chats. */
const MESSAGES = `FROM sessions JOIN messages ON messages.session_id = sessions.id
  WHERE sessions.user_id = ?1 AND sessions.mode = ?2 AND sessions.parent_session_id IS NULL
    AND messages.role IN ('user', 'assistant') AND messages.kind = 'normal'
    AND messages.created_at >= ?3`;

/** Days are counted by number: only what is shown is worth making a date of. */
const DAY = `CAST((messages.created_at - ?4) / ${DAY_MS} AS INTEGER)`;

/** A person's activity in one mode. */
export function statsSummary(
  database: Database,
  { userId, mode, days, timezoneOffset, now = Date.now() }: StatsSummaryOptions,
): StatsSummary {
  // Zero leaves no lower bound in practice. Otherwise today counts as one of the days: with 1, the
  // period starts at today's local midnight.
  const from = days === null ? 0 : since(now, days, timezoneOffset);
  const offset = offsetMs(timezoneOffset);
  // The join gives a row for each message, so conversations have to be counted as distinct ones.
  const totals = database.get<Pick<StatsSummary, "sessions" | "messages" | "activeDays">>(
    `SELECT count(DISTINCT sessions.id) AS sessions, count(*) AS messages,
      count(DISTINCT ${DAY}) AS activeDays ${MESSAGES}`,
    userId,
    mode,
    from,
    offset,
  );
  if (!totals) throw new Error("A count always gives a row.");
  // Hours since the epoch in local time, modulo 24: 15:00 UTC at offset 300 gives 10. A tie goes
  // to the earlier hour, and without messages there is no group, hence no row and a null peak.
  const peak = database.get<{ hour: number }>(
    `SELECT CAST((messages.created_at - ?4) / ${HOUR_MS} AS INTEGER) % 24 AS hour ${MESSAGES}
      GROUP BY hour ORDER BY count(*) DESC, hour LIMIT 1`,
    userId,
    mode,
    from,
    offset,
  );
  // Grouping goes by day number, and the earliest message of each group supplies its date. Days
  // without messages get no entry.
  const heatmap = database.all<StatsSummary["days"][number]>(
    `SELECT ${localDay("min(messages.created_at)", "?4")} AS day,
        count(DISTINCT sessions.id) AS sessions, count(*) AS messages ${MESSAGES}
      GROUP BY ${DAY} ORDER BY 1`,
    userId,
    mode,
    since(now, HEATMAP_DAYS, timezoneOffset),
    offset,
  );
  // Sorted by tokens, most first, so the first one is the favorite.
  const models = modelsUsed(database, userId, mode, from);
  return {
    ...totals,
    tokens: models.reduce((sum, { tokens }) => sum + tokens, 0),
    peakHour: peak?.hour ?? null,
    favoriteModel: models[0]?.ref ?? null,
    days: heatmap,
    models,
  };
}

/** The requests of sub-agents count towards the conversation that they work for. */
function modelsUsed(
  database: Database,
  userId: string,
  mode: Mode,
  from: number,
): StatsSummary["models"] {
  // These parameters are bound by position, in another order than above. The mode is that of the
  // root conversation: a sub-agent in code mode under a chat counts as chat. The inner joins drop
  // events whose session is null or gone.
  return database.all(
    `SELECT provider_id || '/' || model_id AS ref,
        sum(input + cache_read + cache_write + output) AS tokens, count(*) AS requests
      FROM usage_events
        JOIN sessions ON sessions.id = usage_events.session_id
        JOIN sessions AS root ON root.id = coalesce(sessions.parent_session_id, sessions.id)
      WHERE usage_events.ts >= ? AND images = 0 AND videos = 0 AND audios = 0
        AND root.user_id = ? AND root.mode = ?
      GROUP BY ref ORDER BY tokens DESC, ref`,
    from,
    userId,
    mode,
  );
}
