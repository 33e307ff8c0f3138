import { setImmediate as nextTurn } from "node:timers/promises";
import type { Database } from "./database.ts";

/** How many conversations are searched in one go; other people's requests run in between. */
const SESSIONS_AT_ONCE = 50;

/**
 * The person's own sessions, the shared ones that they are in, and what those started, as far as
 * `condition` allows. ?1 is the person.
 */
const sessionsOfPerson = (condition: string) => `(
  SELECT id FROM sessions WHERE user_id = ?1 AND ${condition}
  UNION ALL
  SELECT sessions.id FROM session_participants AS place
    JOIN sessions ON sessions.id = place.session_id
    WHERE place.user_id = ?1 AND place.left_at IS NULL AND ${condition}
  UNION ALL
  SELECT sessions.id FROM session_participants AS place
    JOIN sessions ON sessions.parent_session_id = place.session_id
    WHERE place.user_id = ?1 AND place.left_at IS NULL AND ${condition}
)`;

const allSessions = sessionsOfPerson("true");

/** The sessions in which blob ?2 was most likely first shown. */
const sessionsWhenStored = sessionsOfPerson(
  "(SELECT created_at FROM blobs WHERE sha256 = ?2) BETWEEN created_at AND updated_at",
);

/** What lets person ?1 read blob ?2, the cheapest first; messages come after all of these. */
const personsRules = [
  "SELECT 1 FROM users WHERE avatar_blob = ?2",
  `SELECT 1 FROM files WHERE blob = ?2 AND (
    user_id = ?1 OR session_id IN ${allSessions}
    OR project_id IN (SELECT id FROM projects WHERE user_id = ?1)
  )`,
  `SELECT 1 FROM generated_images
    WHERE blob = ?2 AND (user_id = ?1 OR session_id IN ${allSessions})`,
  "SELECT 1 FROM sessions WHERE user_id = ?1 AND (system_snapshot = ?2 OR tools_snapshot = ?2)",
  `SELECT 1 FROM checkpoints WHERE before_blob = ?2 AND session_id IN ${allSessions}`,
];

/**
 * Whether a message shows the blob whose quoted member is ?2. A tool call's input, a provider's
 * replay data and a note's facts hold whatever a model or a person wrote, so a member there that is
 * named like a reference grants nothing.
 */
const messageShows = `instr(messages.parts, ?2) > 0 AND EXISTS (
  SELECT 1 FROM json_each(messages.parts) AS part
    WHERE instr(json_remove(part.value, '$.input', '$.replay', '$.state'), ?2) > 0
)`;

const member = (sha256: string) => `"blob":"${sha256}"`;

const anyRow = (database: Database, sql: string, subject: string, value: string) =>
  database.get(`${sql} LIMIT 1`, subject, value) !== undefined;

/** Whether anything that the person may see refers to the blob. */
export async function personMayRead(
  database: Database,
  userId: string,
  sha256: string,
): Promise<boolean> {
  if (personsRules.some((rule) => anyRow(database, rule, userId, sha256))) return true;
  const likely = database.all<{ id: string }>(
    `SELECT id FROM ${sessionsWhenStored}`,
    userId,
    sha256,
  );
  if (await messagesShow(database, likely, sha256)) return true;
  const all = database.all<{ id: string }>(`SELECT id FROM ${allSessions}`, userId);
  return messagesShow(database, all, sha256);
}

async function messagesShow(
  database: Database,
  sessions: readonly { id: string }[],
  sha256: string,
): Promise<boolean> {
  for (let start = 0; start < sessions.length; start += SESSIONS_AT_ONCE) {
    const ids = sessions.slice(start, start + SESSIONS_AT_ONCE).map(({ id }) => id);
    const shown = anyRow(
      database,
      `SELECT 1 FROM messages
        WHERE session_id IN (SELECT value FROM json_each(?1)) AND ${messageShows}`,
      JSON.stringify(ids),
      member(sha256),
    );
    if (shown) return true;
    await nextTurn();
  }
  return false;
}

/** Session ?1 with its sub-agents and tracks; side chats are the host's own. */
const sessionsOwn = `(
  SELECT id FROM sessions WHERE id = ?1
  UNION ALL
  SELECT id FROM sessions
    WHERE parent_session_id = ?1 AND json_type(overrides, '$.sideChat') IS NOT 'true'
)`;

const sessionsPeople = `(
  SELECT user_id FROM sessions WHERE id = ?1
  UNION ALL
  SELECT user_id FROM session_participants WHERE session_id = ?1 AND left_at IS NULL
)`;

/** Whether the blob is part of what a shared session shows to its guests. */
export function sessionShows(database: Database, sessionId: string, sha256: string): boolean {
  const rules = [
    `SELECT 1 FROM users WHERE avatar_blob = ?2 AND id IN ${sessionsPeople}`,
    `SELECT 1 FROM files WHERE blob = ?2 AND session_id IN ${sessionsOwn}`,
    `SELECT 1 FROM generated_images WHERE blob = ?2 AND session_id IN ${sessionsOwn}`,
  ];
  const message = `SELECT 1 FROM messages WHERE session_id IN ${sessionsOwn} AND ${messageShows}`;
  return (
    rules.some((rule) => anyRow(database, rule, sessionId, sha256)) ||
    anyRow(database, message, sessionId, member(sha256))
  );
}
