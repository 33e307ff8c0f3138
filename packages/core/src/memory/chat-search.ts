/*
 * Finds a person's past conversations by words and formats them for a model. `searchWords` reduces
 * the query to its telling words, which are used twice: as a full-text query over messages and as
 * plain text to look for in titles. `searchChats` joins both results into one score per
 * conversation, where lower is better, and takes the best few. Only for those does it read further
 * text from the database. A query without telling words finds nothing.
 */
import { type ChatHit, formatChatHits, oneLine } from "@velmora/protocol/memory";
import type { Mode } from "@velmora/protocol/settings";
import { cutText } from "../cut-text.ts";
import { NOT_TEMPORARY_SQL } from "../sessions/temporary.ts";
import type { Database } from "../store/database.ts";
import { queryWords } from "./query-words.ts";

export const CHAT_SEARCH_DEFAULT = 6;
/**
 * Larger limits are cut to this, and limits below 1 are raised to 1.
 */
export const CHAT_SEARCH_MAX = 8;
const SNIPPET_CHARS = 220;
const MAX_WORDS = 12;
/**
 * Counted over all conversations together, so a chat whose messages all rank below these can be
 * found only by its title.
 */
const MAX_MESSAGES = 400;
const MAX_TITLES = 200;
/** What a word in the title is worth beside the index's scores, of which lower ones are better. */
const TITLE_WEIGHT = 4;

/**
 * Such words would match nearly every chat. “How to fix the bike” leaves “fix” and “bike”.
 */
const STOPWORDS: ReadonlySet<string> = new Set(
  (
    "a an and are as at be but by did do does for from had has have how i in is it its me my of " +
    "on or our so that the their them then there they this to was we were what when where which " +
    "who why will with you your about " +
    "der die das und ist ein eine nicht mit von zu den im ich du wir sie es"
  ).split(" "),
);

export interface ChatSearch {
  readonly userId: string;
  /** The conversation that asks, which needn't be searched. */
  readonly excluded: string;
  readonly query: string;
  readonly limit?: number;
}

interface SearchedChat {
  readonly id: string;
  readonly title: string;
  readonly mode: Mode;
  readonly updatedAt: number;
}

interface MessageMatch {
  readonly id: string;
  readonly sessionId: string;
  readonly createdAt: number;
  /**
   * From `bm25`, which gives better matches lower, usually negative numbers.
   */
  readonly score: number;
  readonly snippet: string;
}

/** Which of the person's conversations may be searched and read; takes the person and the asking one. */
const SEARCHABLE_SQL = `sessions.user_id = ? AND sessions.id <> ?
  AND parent_session_id IS NULL AND ${NOT_TEMPORARY_SQL}`;

/** The person's past conversations with the query's words in their messages or titles, best first. */
export function searchChats(
  database: Database,
  { userId, excluded, query, limit = CHAT_SEARCH_DEFAULT }: ChatSearch,
): ChatHit[] {
  const words = searchWords(query);
  const match = ftsQuery(query);
  // Returns early, as there would be nothing to give to MATCH.
  if (match === null) return [];
  const chats = database.all<SearchedChat>(
    `SELECT id, title, mode, updated_at AS updatedAt FROM sessions
      WHERE ${SEARCHABLE_SQL} ORDER BY updated_at DESC`,
    userId,
    excluded,
  );
  // The matches come best first, so the first one seen for a conversation is its best, and later
  // ones are skipped.
  const best = new Map<string, MessageMatch>();
  for (const found of messageMatches(database, match, userId, excluded)) {
    if (!best.has(found.sessionId)) best.set(found.sessionId, found);
  }
  // Counts words anywhere in the title, even inside others: “art” also finds “Party”. The index
  // matches only the beginnings of words.
  const wordsInTitle = ({ title }: SearchedChat) => {
    const lower = title.toLowerCase();
    return words.filter((word) => lower.includes(word)).length;
  };
  // The chats are sorted by their last update, so the cut keeps the most recent ones. The set
  // holds the same objects as `chats`, which is why the lookup below works.
  const byTitle = new Set(chats.filter((chat) => wordsInTitle(chat) > 0).slice(0, MAX_TITLES));
  return chats
    .filter((chat) => best.has(chat.id) || byTitle.has(chat))
    .map((chat) => {
      // A chat without a matching message starts at 0. With two words in its title it gets -8 and
      // comes before one with a message score of -3.5 and one title word, which gets -7.5.
      const score = (best.get(chat.id)?.score ?? 0) - TITLE_WEIGHT * wordsInTitle(chat);
      return { chat, score };
    })
    .sort((a, b) => a.score - b.score || b.chat.updatedAt - a.chat.updatedAt)
    .slice(0, Math.min(Math.max(limit, 1), CHAT_SEARCH_MAX))
    .map(({ chat: { id, title, mode, updatedAt } }) => {
      // A chat found only by its title has no message to point to: it gets a null id, the day of
      // its last update and the person's first words. These are fetched after the cut, so for at
      // most eight chats.
      const found = best.get(id);
      return {
        sessionId: id,
        messageId: found?.id ?? null,
        mode,
        date: dayOf(found?.createdAt ?? updatedAt),
        title,
        snippet: shortened(found?.snippet ?? firstWords(database, id)),
      };
    });
}

/** What `ChatSearch` answers. */
export function chatSearchResult(query: string, hits: readonly ChatHit[]): string {
  if (hits.length === 0) {
    return `No past chats match "${query}". Try other words: synonyms, a name, or a more specific term.`;
  }
  const count = hits.length === 1 ? "1 past chat matches" : `${hits.length} past chats match`;
  const header = `${count} "${query}" (best first). ChatRead with a session and message id shows the messages around a hit.`;
  return formatChatHits(header, hits);
}

/** The query for the full-text index: the beginning of any of the words. Null when none is left. */
export function ftsQuery(query: string): string | null {
  const words = searchWords(query);
  // “fix bike” becomes `"fix"* OR "bike"*`. The quotes keep a word like “near” from being read as
  // an operator.
  return words.length === 0 ? null : words.map((word) => `"${word}"*`).join(" OR ");
}

/** The day in universal time, like 2026-03-09. */
export const dayOf = (time: number) => new Date(time).toISOString().slice(0, 10);

/**
 * Common words go before the cut, so they don't use up any of the twelve places.
 */
const searchWords = (query: string) =>
  queryWords(query)
    .filter((word) => !STOPWORDS.has(word))
    .slice(0, MAX_WORDS);

/**
 * Searchable chats are picked inside the ranked query, before its limit; otherwise messages of
 * other people could take up the places. The plus before `rowid` keeps SQLite from using that
 * condition to look up rows in the index. Kind and role are checked after the limit, so fewer
 * messages than the maximum may come back. The values must follow the order of the question marks.
 */
function messageMatches(
  database: Database,
  match: string,
  userId: string,
  excluded: string,
): MessageMatch[] {
  // The index ranks by itself. Only the best messages are looked up, as most of a row are its parts.
  return database.all(
    `SELECT id, session_id AS sessionId, created_at AS createdAt, score, snippet
      FROM (
        SELECT rowid AS place, bm25(messages_fts) AS score,
            snippet(messages_fts, 0, '', '', '…', 32) AS snippet
          FROM messages_fts
          WHERE messages_fts MATCH ? AND +rowid IN (
            SELECT messages.rowid FROM sessions JOIN messages ON session_id = sessions.id
              WHERE ${SEARCHABLE_SQL}
          )
          ORDER BY score LIMIT ${MAX_MESSAGES}
      ) JOIN messages ON messages.rowid = place
      WHERE kind = 'normal' AND role IN ('user', 'assistant')
      ORDER BY score`,
    match,
    userId,
    excluded,
  );
}

/**
 * Messages of the same time are ordered by `rowid`, which keeps the choice stable. Empty when the
 * person wrote nothing.
 */
function firstWords(database: Database, sessionId: string): string {
  const first = database.get<{ text: string }>(
    `SELECT search_text AS text FROM messages
      WHERE session_id = ? AND role = 'user' AND kind = 'normal' ORDER BY created_at, rowid LIMIT 1`,
    sessionId,
  );
  return first?.text ?? "";
}

function shortened(text: string): string {
  const line = oneLine(text);
  // Cuts to 219 characters, so that the text with its ellipsis stays within 220.
  return line.length > SNIPPET_CHARS ? `${cutText(line, SNIPPET_CHARS - 1)}…` : line;
}
