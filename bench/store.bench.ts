/*
 * Times the store's reads against bare SQL queries on one large database. Each figure hands
 * compare two functions, ours and the bare query, which get the same Store. The first comparison
 * fills that store through fill and addSession, and later ones in the process use it again, so the
 * measured functions must only read. The text comes from a seeded generator, which keeps the work
 * alike from one start to the next.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { searchChats } from "../packages/core/src/memory/chat-search.ts";
import { MessageTree } from "../packages/core/src/sessions/message-tree.ts";
import { SessionRepo } from "../packages/core/src/sessions/session-repo.ts";
import { BlobAccess } from "../packages/core/src/store/blob-access.ts";
import type { Database } from "../packages/core/src/store/database.ts";
import { newId } from "../packages/core/src/store/new-id.ts";
import { openDatabase } from "../packages/core/src/store/open-database.ts";
import type { Figure } from "./figure.ts";

/**
 * In milliseconds. Conversation s3 starts at 3 * HOUR, so no two conversations share a time and
 * their order is clear.
 */
const HOUR = 60 * 60_000;
const RUNS = 15;

/** A screenshot that only a tool result shows, in the 3,000th conversation. */
const SCREENSHOT = "ab".repeat(32);
const SHOWN_IN = 3_000;

/** Each figure runs against the query that a reader would write who needed nothing but the rows. */
export const figures: readonly Figure[] = [
  {
    name: "store: open a conversation of 5,000 messages",
    unit: "ms",
    aim: 4,
    better: "lower",
    measure: () =>
      compare(
        ({ repo }) => repo.branch("long"),
        ({ database }) =>
          database.all("SELECT * FROM messages WHERE session_id = 'long' ORDER BY created_at"),
      ),
  },
  {
    name: "store: list 500 of 10,000 conversations",
    unit: "ms",
    aim: 6,
    better: "lower",
    measure: () =>
      compare(
        ({ repo }) => repo.list({ userId: "ada", limit: 500 }),
        ({ database }) =>
          database.all(
            "SELECT * FROM sessions WHERE user_id = 'ada' ORDER BY updated_at DESC LIMIT 500",
          ),
      ),
  },
  {
    name: "store: search 100,000 messages",
    unit: "ms",
    aim: 3,
    better: "lower",
    // The star searches by prefix, but words go no higher than w19999, so w5000 is the only word
    // that matches: a rare one.
    measure: () =>
      compare(
        ({ repo }) => repo.searchSessionIds("w5000", "ada"),
        ({ database }) =>
          database.all(
            `SELECT DISTINCT session_id FROM messages_fts
              JOIN messages ON messages.rowid = messages_fts.rowid
              WHERE messages_fts MATCH '"w5000"*' LIMIT 500`,
          ),
      ),
  },
  {
    name: "store: the past chats that match best, of 100,000 messages",
    unit: "ms",
    aim: 2,
    better: "lower",
    // As a prefix, w1 matches w1, w10 to w19 and so on up to w10000 to w19999, which is 11,111 of
    // the 20,000 possible words. So there are very many matches to rank.
    measure: () =>
      compare(
        ({ database }) => searchChats(database, { userId: "ada", excluded: "", query: "w1" }),
        ({ database }) =>
          database.all(
            `SELECT rowid, bm25(messages_fts) AS score FROM messages_fts
              WHERE messages_fts MATCH '"w1"*' ORDER BY score LIMIT 400`,
          ),
      ),
  },
  {
    name: "store: a blob read right, not yet remembered",
    unit: "ms",
    aim: 0.5,
    better: "lower",
    // Each run makes a new BlobAccess, so that nothing an earlier instance remembered can shorten
    // it. The bare query looks for the text that JSON.stringify writes, without a space after the
    // colon.
    measure: () =>
      compare(
        ({ database }) => new BlobAccess(database).canRead("ada", SCREENSHOT),
        ({ database }) =>
          database.get(
            `SELECT 1 FROM messages JOIN sessions ON sessions.id = session_id
              WHERE user_id = 'ada' AND instr(parts, '"blob":"${SCREENSHOT}"') LIMIT 1`,
          ),
      ),
  },
];

interface Store {
  readonly database: Database;
  readonly repo: SessionRepo;
}

/**
 * Filled on first use, so that a run which chooses none of these figures doesn't pay for it.
 */
let store: Store | undefined;

/**
 * The fastest of several runs of ours, in milliseconds, and its ratio to that of the bare query: other
 * work on the computer only ever adds time.
 */
async function compare(ours: (store: Store) => unknown, bare: (store: Store) => unknown) {
  store ??= fill();
  let value = Number.POSITIVE_INFINITY;
  let bareValue = Number.POSITIVE_INFINITY;
  for (let run = 0; run < RUNS; run++) {
    value = Math.min(value, await time(ours, store));
    bareValue = Math.min(bareValue, await time(bare, store));
  }
  // 6 ms against 2 ms give a ratio of 3; below 1, ours is the faster.
  return { value, ratio: value / bareValue };
}

async function time(work: (store: Store) => unknown, on: Store): Promise<number> {
  const start = performance.now();
  await work(on);
  return performance.now() - start;
}

/** A busy person's store: 10,000 conversations of ten messages, and one of 5,000. */
function fill(): Store {
  const folder = mkdtempSync(join(tmpdir(), "velmora-bench-"));
  // The store serves several figures, so its folder can go only when the process exits. An exit
  // handler can't wait for anything, hence the synchronous call.
  process.on("exit", () => rmSync(folder, { recursive: true, force: true }));
  const database = openDatabase(join(folder, "velmora.db"));
  // One transaction for all rows spares a commit for each of the 105,000 messages.
  database.transaction(() => {
    database.exec(`
      INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
        VALUES ('ada', 'ada', 'user', '', 1, 1)`);
    for (let index = 0; index < 10_000; index++) {
      // Every tenth conversation, from s0 on, has the mode "work": 1,000 of them against 9,000
      // chats.
      addSession(database, `s${index}`, index % 10 === 0 ? "work" : "chat", 10, index * HOUR);
    }
    addSession(database, "long", "chat", 5_000, 10_000 * HOUR);
    database.run("INSERT INTO blobs VALUES (?, 1, 'image/png', ?)", SCREENSHOT, SHOWN_IN * HOUR);
    const result = {
      type: "tool_result",
      callId: "1",
      content: [{ type: "image", mime: "image/png", blob: SCREENSHOT }],
    };
    // Only the first message of a conversation has no parent, so this replaces exactly one message
    // of s3000.
    database.run(
      "UPDATE messages SET parts = ? WHERE session_id = ? AND parent_id IS NULL",
      JSON.stringify([result]),
      `s${SHOWN_IN}`,
    );
  });
  return { database, repo: new SessionRepo(database) };
}

/**
 * Adds a conversation as a single chain, in which each message has the one before as its parent.
 * The messages are a millisecond apart, and updated_at lies one after the last.
 */
function addSession(database: Database, id: string, mode: string, length: number, at: number) {
  const tree = new MessageTree(database);
  database.run(
    `INSERT INTO sessions (id, user_id, mode, title, created_at, updated_at)
      VALUES (?, 'ada', ?, ?, ?, ?)`,
    id,
    mode,
    `Conversation ${id}`,
    at,
    at + length,
  );
  let parentId: string | null = null;
  for (let index = 0; index < length; index++) {
    // Even places are the user's, with 15 words, and odd ones the assistant's, with 80. Ten
    // messages thus hold 475 words.
    const asks = index % 2 === 0;
    const messageId = newId();
    tree.insert({
      id: messageId,
      sessionId: id,
      parentId,
      role: asks ? "user" : "assistant",
      parts: [{ type: "text", text: words(asks ? 15 : 80) }],
      model: null,
      usage: null,
      stopReason: null,
      error: null,
      kind: "normal",
      summarizesThroughId: null,
      createdAt: at + index,
    });
    parentId = messageId;
  }
  // The head can be set only now, as the ids are made in the loop. It is the last message.
  database.run("UPDATE sessions SET head_message_id = ? WHERE id = ?", parentId, id);
}

/** Text in which a few words are common and most are rare, as in any language. */
const words = (count: number) =>
  Array.from({ length: count }, () => `w${random(random(20_000) + 1)}`).join(" ");

/** The same numbers in each run, so that figures can be compared. */
let seed = 1;
/**
 * Gives 0 to below - 1. From seed 1 the seed becomes 48,271 and then 182,605,794, so random(100)
 * gives 71 and then 94. The products stay below 2 ** 53 and so are exact. A seed of 0 would stay 0
 * for good. One more call anywhere changes all the text after it.
 */
const random = (below: number) => {
  seed = (seed * 48_271) % 2_147_483_647;
  return seed % below;
};
