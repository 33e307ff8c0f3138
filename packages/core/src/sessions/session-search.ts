import { cutText } from "../cut-text.ts";
import type { Database } from "../store/database.ts";
import { containing } from "../store/like-pattern.ts";

const HITS = 500;
const MAX_WORDS = 16;
const MAX_QUERY = 500;

export interface SessionSearch {
  readonly query: string;
  readonly userId?: string | undefined;
}

/**
 * The conversations whose messages hold every word of the query, or whose title holds the query as it
 * stands. The hits are limited, so they are picked among the sessions that may be shown at all:
 * otherwise those of others would use up the places.
 */
export function searchSessionIds(
  database: Database,
  { query: asked, userId }: SessionSearch,
): string[] {
  const query = cutText(asked, MAX_QUERY);
  const words = matchOf(query);
  if (!words) return [];
  const visible = `sessions.temporary IS NULL AND parent_session_id IS NULL
    ${userId === undefined ? "" : "AND sessions.user_id = ?"}`;
  const person = userId === undefined ? [] : [userId];
  const inMessages = database.all<{ id: string }>(
    `SELECT DISTINCT sessions.id FROM messages_fts
      JOIN messages ON messages.rowid = messages_fts.rowid
      JOIN sessions ON sessions.id = messages.session_id
      WHERE messages_fts MATCH ? AND ${visible} LIMIT ${HITS}`,
    words,
    ...person,
  );
  const inTitles = database.all<{ id: string }>(
    `SELECT id FROM sessions WHERE title LIKE ? ESCAPE '\\' AND ${visible} LIMIT ${HITS}`,
    containing(query),
    ...person,
  );
  return [...new Set([...inMessages, ...inTitles].map(({ id }) => id))];
}

/** The query for the full-text index: the beginnings of words, all of which must occur. */
function matchOf(query: string): string {
  const words = query.split(/\s+/).map((word) => word.replace(/["*^():\0]/g, "").toLowerCase());
  return [...new Set(words)]
    .filter((word) => word !== "")
    .slice(0, MAX_WORDS)
    .map((word) => `"${word}"*`)
    .join(" ");
}
