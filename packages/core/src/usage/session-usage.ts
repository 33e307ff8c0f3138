import type { SessionUsage } from "@velmora/protocol/domain";
import type { Database } from "../store/database.ts";

/**
 * One conversation with its sub-agents and side chats. Requests are found by their time, and none is
 * older than the conversation.
 */
const OF_SESSION = `ts >= ifnull((SELECT created_at FROM sessions WHERE id = ?1), 0)
  AND (session_id = ?1 OR session_id IN (SELECT id FROM sessions WHERE parent_session_id = ?1))`;

export function sessionUsage(database: Database, sessionId: string): SessionUsage {
  const totals = database.get<Omit<SessionUsage, "tokensPerSecond">>(
    `SELECT count(*) AS requests, ifnull(sum(input), 0) AS input, ifnull(sum(output), 0) AS output,
        ifnull(sum(cache_read), 0) AS cacheRead, ifnull(sum(cache_write), 0) AS cacheWrite,
        sum(cost_usd) AS costUsd
      FROM usage_events WHERE ${OF_SESSION}`,
    sessionId,
  );
  if (!totals) throw new Error("A count always gives a row.");
  const newest = database.get<{ speed: number }>(
    `SELECT coalesce(tokens_per_second, output * 1000.0 / duration_ms) AS speed
      FROM usage_events WHERE ${OF_SESSION} AND output > 0
        AND (tokens_per_second IS NOT NULL OR duration_ms > 0)
      ORDER BY ts DESC LIMIT 1`,
    sessionId,
  );
  return { ...totals, tokensPerSecond: newest?.speed ?? null };
}
