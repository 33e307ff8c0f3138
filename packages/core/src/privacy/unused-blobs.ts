import { setImmediate as nextTurn } from "node:timers/promises";
import type { BlobStore } from "../store/blob-store.ts";
import type { Database } from "../store/database.ts";

/** Long enough to send the message that an upload is for, or to download an export. */
const UNREFERENCED_MS = 60 * 60_000;

const MESSAGES_AT_ONCE = 1_000;

/** Removes the stored blobs that nothing refers to any more, and tells how many. */
export async function collectUnusedBlobs(
  database: Database,
  blobs: Pick<BlobStore, "collectGarbage">,
  now = Date.now(),
): Promise<number> {
  const inMessages = await blobsInMessages(database);
  // Everything else is read in the step in which the clean-up starts, so that it misses nothing new.
  return blobs.collectGarbage(inMessages.union(blobsElsewhere(database, now)));
}

function blobsElsewhere(database: Database, now: number): Set<string> {
  const rows = database.all<{ blob: string }>(
    `SELECT blob FROM files
    UNION SELECT system_snapshot FROM sessions WHERE system_snapshot IS NOT NULL
    UNION SELECT tools_snapshot FROM sessions WHERE tools_snapshot IS NOT NULL
    UNION SELECT json_extract(system_snapshot, '$') FROM session_lanes
      WHERE system_snapshot IS NOT NULL
    UNION SELECT before_blob FROM checkpoints WHERE before_blob IS NOT NULL
    UNION SELECT avatar_blob FROM users WHERE avatar_blob IS NOT NULL
    UNION SELECT avatar FROM session_participants WHERE avatar IS NOT NULL
    UNION SELECT blob FROM generated_images
    UNION SELECT sha256 FROM blobs WHERE created_at > ?`,
    now - UNREFERENCED_MS,
  );
  return new Set(rows.map(({ blob }) => blob));
}

/**
 * Looks through all messages, in steps so that the backend goes on meanwhile. Messages that are added
 * come at the end, where they are still found.
 */
export async function blobsInMessages(database: Database): Promise<Set<string>> {
  const found = new Set<string>();
  const newest = () =>
    database.get<{ row: number }>("SELECT max(rowid) AS row FROM messages")?.row ?? 0;
  for (let start = 0; start < newest(); start += MESSAGES_AT_ONCE) {
    const rows = database.all<{ blob: string }>(
      `SELECT DISTINCT member.atom AS blob FROM messages, json_tree(messages.parts) AS member
        WHERE messages.rowid > ?1 AND messages.rowid <= ?1 + ${MESSAGES_AT_ONCE}
          AND instr(messages.parts, '"blob":') > 0
          AND member.key = 'blob' AND member.type = 'text'`,
      start,
    );
    for (const { blob } of rows) found.add(blob);
    await nextTurn();
  }
  return found;
}
