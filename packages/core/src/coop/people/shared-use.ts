import type { CoopSettings, CoopState } from "@velmora/protocol/coop";
import { withDescendants } from "../../sessions/with-descendants.ts";
import type { Database } from "../../store/database.ts";

export type SharedUse = NonNullable<CoopState["sharedUse"]>;

const OR_TOMORROW = "It starts again tomorrow, or choose one of your own models.";

/** What the host's models did for a guest since midnight, in the session and in what it started. */
export function sharedUseToday(
  database: Database,
  sessionId: string,
  participantId: string,
  now: number,
): SharedUse {
  const use = database.get<SharedUse>(
    `SELECT count(*) AS requests, coalesce(sum(cost_usd), 0.0) AS spentUsd FROM usage_events
      WHERE session_id IN ${withDescendants} AND participant = ?2 AND ts >= ?3`,
    sessionId,
    participantId,
    new Date(now).setHours(0, 0, 0, 0),
  );
  return { requests: use?.requests ?? 0, spentUsd: use?.spentUsd ?? 0 };
}

/** Why a guest who used this much may not ask the host's models again today, or null. */
export function sharedCapProblem(
  { shareModels, sharedRequestsPerDay, sharedSpendPerDayUsd }: CoopSettings,
  today: () => SharedUse,
): string | null {
  if (!shareModels) {
    return "The host doesn’t share their models in this session: choose one of your own.";
  }
  if (sharedRequestsPerDay === null && sharedSpendPerDayUsd === null) return null;
  const { requests, spentUsd } = today();
  if (sharedRequestsPerDay !== null && requests >= sharedRequestsPerDay) {
    return `You’ve used the ${sharedRequestsPerDay} requests a day the host shares with each guest. ${OR_TOMORROW}`;
  }
  if (sharedSpendPerDayUsd !== null && spentUsd >= sharedSpendPerDayUsd) {
    const cap = sharedSpendPerDayUsd.toFixed(2);
    return `You’ve used the $${cap} a day the host shares with each guest. ${OR_TOMORROW}`;
  }
  return null;
}
