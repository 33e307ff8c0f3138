/*
 * Runs listing, deletion and blob clean-up against a fresh in-memory database. `old` started
 * `side`, which started `agent`, and the one seeded message hangs on `agent`, two levels below the
 * conversation that gets deleted. The clean-up test replaces the blob store with a stub that
 * records which hashes it is told to keep.
 */
import { beforeEach, expect, test } from "vitest";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { conversationIds, deleteConversations } from "./conversations.ts";
import { collectUnusedBlobs } from "./unused-blobs.ts";

const DAY = 86_400_000;
let database: Database;
beforeEach(() => {
  database = openDatabase(":memory:");
  // The ages are 0 or 1 so that one millisecond decides a case: only `new` is at 1. `pinned` is as
  // old as `old`, and `other` belongs to nobody.
  database.exec(`
    INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
      VALUES ('ada', 'ada', 'user', '', 1, 1);
    INSERT INTO sessions
      (id, user_id, parent_session_id, pinned_at, updated_at, mode, created_at) VALUES
      ('old', 'ada', NULL, NULL, 0, 'chat', 1), ('pinned', 'ada', NULL, 1, 0, 'chat', 1),
      ('new', 'ada', NULL, NULL, 1, 'chat', 1), ('side', 'ada', 'old', NULL, 0, 'chat', 1),
      ('agent', 'ada', 'side', NULL, 0, 'chat', 1), ('other', NULL, NULL, NULL, 0, 'chat', 1);
    INSERT INTO messages (id, session_id, role, parts, created_at)
      VALUES ('m', 'agent', 'user', '[]', 1);
  `);
});

test("a person's conversations, all or only those that are past their time", () => {
  expect(conversationIds(database, "ada").sort()).toEqual(["new", "old", "pinned"]);
  // The limit is `now` less two days, here 1: `old` at 0 lies below it, `new` at 1 doesn't, and
  // `pinned` is exempt. A millisecond earlier the limit is 0, and 0 < 0 fails.
  expect(conversationIds(database, "ada", 2, 2 * DAY + 1)).toEqual(["old"]);
  expect(conversationIds(database, "ada", 2, 2 * DAY)).toEqual([]);
});

test("a conversation goes with all that it started, however deep", async () => {
  // An id without a session doesn't stop the rest. The function itself deletes only from
  // `sessions` and `files`, so the message must go by the database's own rules.
  await deleteConversations(database, ["old", "none"]);
  const left = database.all<{ id: string }>("SELECT id FROM sessions ORDER BY id");
  expect(left.map(({ id }) => id)).toEqual(["new", "other", "pinned"]);
  expect(database.all("SELECT id FROM messages")).toEqual([]);
});

test("attachments that were uploaded before a conversation go with the last one that used them", async () => {
  const upload = (id: string, blob: string, session: string | null = null) =>
    database.run(
      `INSERT INTO files (id, session_id, blob, name, mime, size, kind, created_at)
        VALUES (?, ?, ?, '', '', 1, 'upload', 1)`,
      id,
      session,
      blob,
    );
  const say = (session: string, blob: string) =>
    database.run(
      "INSERT INTO messages (id, session_id, role, parts, created_at) VALUES (?, ?, 'user', ?, 1)",
      ...[`${session} ${blob}`, session, JSON.stringify([{ type: "image", blob }])],
    );
  // `draft` is in no message, `once` only in `agent`, `twice` in `agent` and `new`. `other's`
  // shares blob b but belongs to a session, so it isn't loose.
  upload("draft", "a");
  upload("once", "b");
  upload("twice", "c");
  upload("other's", "b", "pinned");
  for (const blob of ["b", "c"]) say("agent", blob);
  say("new", "c");
  const left = () =>
    database.all<{ id: string }>("SELECT id FROM files ORDER BY rowid").map(({ id }) => id);
  // `agent` goes along with `old`. After that b is in no message and `once` goes, while `new`
  // still holds c and so keeps `twice`.
  await deleteConversations(database, ["old"]);
  expect(left()).toEqual(["draft", "twice", "other's"]);
  await deleteConversations(database, ["new"]);
  expect(left()).toEqual(["draft", "other's"]);
});

test("a clean-up keeps what anything refers to, and what is new", async () => {
  const sha = (letter: string) => letter.repeat(64);
  const message = JSON.stringify([{ type: "tool_result", generated: [{ blob: sha("a") }] }]);
  database.run("UPDATE messages SET parts = ?", message);
  const store = (letter: string, createdAt: number) =>
    database.run("INSERT INTO blobs VALUES (?, 1, 'text/plain', ?)", sha(letter), createdAt);
  const now = 10 * DAY;
  // The limit is an hour, 3,600,000 ms: "0" is one millisecond past it and may go, "1" is one
  // short of it and stays.
  store("0", now - 3_600_001);
  store("1", now - 3_599_999);
  // One reference for each further place that the clean-up reads. The lane's snapshot is stored as
  // JSON text, hence `json_quote`, and must come back without its quotes.
  const references = [
    [
      "b",
      "INSERT INTO files (id, blob, name, mime, size, kind, created_at) VALUES ('f', ?, '', '', 1, '', 1)",
    ],
    ["c", "UPDATE sessions SET system_snapshot = ? WHERE id = 'old'"],
    ["d", "UPDATE sessions SET tools_snapshot = ? WHERE id = 'new'"],
    ["e", "INSERT INTO session_lanes VALUES ('old', 'guest', json_quote(?), NULL, 1)"],
    ["f", "INSERT INTO checkpoints VALUES ('c', 'old', 'm', '/a', ?, 1, NULL)"],
    ["2", "UPDATE users SET avatar_blob = ?"],
    [
      "3",
      "INSERT INTO session_participants (session_id, id, kind, name, role, joined_at, avatar) VALUES ('old', 'p', '', '', '', 1, ?)",
    ],
    [
      "4",
      "INSERT INTO generated_images (id, blob, mime, size, width, height, prompt, provider_id, model_id, model_name, params, created_at) VALUES ('g', ?, '', 1, 1, 1, '', '', '', '', '', 1)",
    ],
  ] as const;
  for (const [letter, sql] of references) database.run(sql, sha(letter));
  let kept: ReadonlySet<string> = new Set();
  const blobs = {
    collectGarbage: async (keep: ReadonlySet<string>) => {
      kept = keep;
      return 1;
    },
  };
  expect(await collectUnusedBlobs(database, blobs, now)).toBe(1);
  expect(
    [...kept]
      .map((id) => id[0])
      .sort()
      .join(""),
  ).toBe("1234abcdef");
});
