import { setImmediate as nextTurn } from "node:timers/promises";
import { DAY_MS } from "../durations.ts";
import { withDescendants } from "../sessions/with-descendants.ts";
import type { Database } from "../store/database.ts";

/** The person's conversations; with `days`, those that nobody used or pinned for longer than that. */
export function conversationIds(
  database: Database,
  userId: string,
  days?: number,
  now = Date.now(),
): string[] {
  const own = "SELECT id FROM sessions WHERE user_id = ? AND parent_session_id IS NULL";
  const rows =
    days === undefined
      ? database.all<{ id: string }>(own, userId)
      : database.all<{ id: string }>(
          `${own} AND pinned_at IS NULL AND updated_at < ?`,
          userId,
          now - days * DAY_MS,
        );
  return rows.map(({ id }) => id);
}

/**
 * Deletes the conversations with all that hangs on them; only their blobs wait for the next clean-up.
 * One after another, so that other people's requests run in between.
 */
export async function deleteConversations(
  database: Database,
  ids: readonly string[],
): Promise<void> {
  for (const id of ids) {
    database.run(`DELETE FROM sessions WHERE id IN ${withDescendants}`, id);
    await nextTurn();
  }
}
