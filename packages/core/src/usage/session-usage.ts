import type { SessionUsage } from "@velmora/protocol/domain";
import type { Database } from "../store/database.ts";

/**
 * The requests of a conversation with its sub-agents and side chats. They are found by their time,
 * since none is older than the conversation, and in one pass: that can still be a lot of requests.
 */
const REQUESTS = `requests AS MATERIALIZED (
  SELECT * FROM usage_events
    WHERE ts >= ifnull((SELECT created_at FROM sessions WHERE id = ?1), 0)
      AND (session_id = ?1 OR session_id IN (SELECT id FROM sessions WHERE parent_session_id = ?1))
)`;

export function sessionUsage(database: Database, sessionId: string): SessionUsage {
  const usage = database.get<SessionUsage>(
    `WITH ${REQUESTS}
      SELECT count(*) AS requests, ifnull(sum(input), 0) AS input, ifnull(sum(output), 0) AS output,
        ifnull(sum(cache_read), 0) AS cacheRead, ifnull(sum(cache_write), 0) AS cacheWrite,
        sum(cost_usd) AS costUsd, (
          SELECT coalesce(tokens_per_second, output * 1000.0 / duration_ms) FROM requests
            WHERE output > 0 AND (tokens_per_second IS NOT NULL OR duration_ms > 0)
            ORDER BY ts DESC LIMIT 1
        ) AS tokensPerSecond
      FROM requests`,
    sessionId,
  );
  if (!usage) throw new Error("A count always gives a row.");
  return usage;
}
