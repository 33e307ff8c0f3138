import { setImmediate as nextTurn } from "node:timers/promises";
import { DAY_MS } from "../durations.ts";
import { withDescendants } from "../sessions/with-descendants.ts";
import type { Database } from "../store/database.ts";
import { blobsInMessages } from "./unused-blobs.ts";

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
  const uploads: Upload[] = [];
  for (const id of ids) {
    uploads.push(...looseUploads(database, id));
    database.run(`DELETE FROM sessions WHERE id IN ${withDescendants}`, id);
    await nextTurn();
  }
  if (uploads.length === 0) return;
  const stillUsed = await blobsInMessages(database);
  for (const { id, blob } of uploads) {
    if (!stillUsed.has(blob)) database.run("DELETE FROM files WHERE id = ?", id);
  }
}

interface Upload {
  readonly id: string;
  readonly blob: string;
}

/** The attachments of a conversation that were uploaded before it began, and so hang on nothing. */
function looseUploads(database: Database, sessionId: string): Upload[] {
  return database.all<Upload>(
    `SELECT id, blob FROM files
      WHERE session_id IS NULL AND project_id IS NULL AND kind = 'upload' AND blob IN (
        SELECT member.atom FROM messages, json_tree(messages.parts) AS member
          WHERE messages.session_id IN ${withDescendants}
            AND instr(messages.parts, '"blob":') > 0
            AND member.key = 'blob' AND member.type = 'text')`,
    sessionId,
  );
}
