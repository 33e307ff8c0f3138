/*
 * Reads a session's row or refuses with "not_found", so callers can go on with a row that is
 * surely there.
 */
import { Refusal } from "@velmora/protocol/refusal";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";

export async function requireSession(
  repo: Pick<SessionRepo, "getRow">,
  sessionId: string,
): Promise<SessionRow> {
  const session = await repo.getRow(sessionId);
  if (!session) throw new Refusal("not_found", "Session not found");
  return session;
}
