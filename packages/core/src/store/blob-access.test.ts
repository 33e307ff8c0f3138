/*
 * Checks which references to a blob let a person or a session's guests read it, and how long
 * BlobAccess reuses its answers. Before each test a database in memory gets four people and three
 * sessions; the test then adds a row that names one fixed blob id and asks canRead or inSession.
 * No bytes are stored, as only the references count. Time is the variable `now`, moved by hand, so
 * that the limits can be tested to the millisecond.
 */
import { beforeEach, describe, expect, test } from "vitest";
import { BlobAccess } from "./blob-access.ts";
import type { Database } from "./database.ts";
import { newId } from "./new-id.ts";
import { openDatabase } from "./open-database.ts";

/**
 * 64 characters, the length at which BlobAccess splits its keys into blob and person.
 */
const SHA = "ab".repeat(32);

let database: Database;
let now: number;
let access: BlobAccess;

/** Ada hosts `shared`, with a sub-agent and a side chat; Ben takes part, Cleo left, Dan never came. */
beforeEach(() => {
  database = openDatabase(":memory:");
  now = 1_000_000;
  // The function reads `now` at every call, so assigning to the variable is enough to move the
  // clock.
  access = new BlobAccess(database, () => now);
  for (const id of ["ada", "ben", "cleo", "dan"])
    database.run(
      "INSERT INTO users (id, username, role, password_hash, created_at, updated_at) VALUES (?1, ?1, 'user', '', 1, 1)",
      id,
    );
  // Ben has a place in `shared` alone and reaches the other two through their parent_session_id.
  // The sideChat member must be a JSON true, because the query for guests compares its JSON type.
  database.exec(`
    INSERT INTO projects (id, name, user_id, created_at, updated_at) VALUES ('site', 'Site', 'ada', 1, 1);
    INSERT INTO sessions (id, user_id, parent_session_id, mode, overrides, created_at, updated_at) VALUES
      ('shared', 'ada', NULL, 'chat', '{}', 1, 1),
      ('agent', 'ada', 'shared', 'chat', '{}', 1, 1),
      ('side', 'ada', 'shared', 'chat', '{"sideChat":true}', 1, 1);
    INSERT INTO session_participants (session_id, id, kind, user_id, name, role, joined_at, left_at) VALUES
      ('shared', 'account:ben', 'account', 'ben', 'Ben', 'editor', 1, NULL),
      ('shared', 'account:cleo', 'account', 'cleo', 'Cleo', 'editor', 1, 2);
  `);
});

/**
 * The text in front makes the tested part the second one, so it is found only if the whole array
 * is searched.
 */
const addMessage = (sessionId: string, part: object) =>
  database.run(
    "INSERT INTO messages (id, session_id, role, parts, created_at) VALUES (?, ?, 'user', ?, 1)",
    newId(),
    sessionId,
    JSON.stringify([{ type: "text", text: "Look" }, part]),
  );

/**
 * A new BlobAccess has no remembered answers. The result lists the readers in a fixed order, such
 * as "ada ben", and is empty when nobody may read.
 */
const readers = async () => {
  const fresh = new BlobAccess(database);
  const people = ["ada", "ben", "cleo", "dan"];
  const readable = await Promise.all(people.map((id) => fresh.canRead(id, SHA)));
  return people.filter((_, index) => readable[index]).join(" ");
};

/**
 * Returns a function because the table below is built before beforeEach has opened a database; the
 * row is inserted when the test calls it.
 */
const file = (columns: string, values: string) => () =>
  database.exec(
    `INSERT INTO files (id, blob, name, mime, size, kind, created_at, ${columns})
      VALUES ('f', '${SHA}', 'a.png', 'image/png', 1, 'upload', 1, ${values})`,
  );
const image = (sessionId: string) => () => {
  addMessage(sessionId, { type: "image", mime: "image/png", blob: SHA });
};

describe("who may read a blob, and whether guests may fetch it", () => {
  // Each row holds a title, the step that makes the reference, the expected readers and whether
  // guests may fetch the blob. The last two can differ: Ben reads an image in the side chat
  // through its parent session, while sessionShows leaves side chats out.
  test.each<[string, () => void, string, boolean]>([
    ["nothing", () => {}, "", false],
    ["a file of a person", file("user_id", "'dan'"), "dan", false],
    ["a file in a session", file("session_id", "'agent'"), "ada ben", true],
    ["a project's file", file("project_id", "'site'"), "ada", false],
    ["an image in a message", image("shared"), "ada ben", true],
    ["an image in a sub-agent's message", image("agent"), "ada ben", true],
    ["an image in a side chat", image("side"), "ada ben", false],
    [
      "an image in a tool result",
      () => {
        // The reference lies one level deeper, in the result's content, which isn't among the
        // members that are removed before the search.
        const content = [{ type: "image", mime: "image/png", blob: SHA }];
        addMessage("shared", { type: "tool_result", callId: "1", content });
      },
      "ada ben",
      true,
    ],
    [
      "an avatar of someone in the session",
      () => database.run("UPDATE users SET avatar_blob = ? WHERE id = 'ben'", SHA),
      "ada ben cleo dan",
      true,
    ],
    [
      "an avatar of somebody else",
      () => database.run("UPDATE users SET avatar_blob = ? WHERE id = 'dan'", SHA),
      "ada ben cleo dan",
      false,
    ],
    [
      "a frozen prompt",
      () => database.run("UPDATE sessions SET system_snapshot = ? WHERE id = 'shared'", SHA),
      "ada",
      false,
    ],
    [
      "a checkpoint",
      () =>
        database.run("INSERT INTO checkpoints VALUES ('c', 'shared', 'm', '/a', ?, 1, NULL)", SHA),
      "ada ben",
      false,
    ],
    [
      "text that looks like a reference",
      () => addMessage("shared", { type: "text", text: `"blob":"${SHA}"` }),
      "",
      false,
    ],
    [
      "a tool call's input",
      () => addMessage("shared", { type: "tool_call", id: "1", name: "x", input: { blob: SHA } }),
      "",
      false,
    ],
    [
      "a provider's replay data",
      () => addMessage("shared", { type: "thinking", text: "", replay: [{ blob: SHA }] }),
      "",
      false,
    ],
    [
      "a note's facts",
      () => addMessage("shared", { type: "context", text: "", state: { blob: SHA } }),
      "",
      false,
    ],
  ])("%s", async (_, refer, expected, forGuests) => {
    refer();
    expect(await readers()).toBe(expected);
    expect(access.inSession("shared", SHA)).toBe(forGuests);
  });

  test("an id that names no blob", async () => {
    image("shared")();
    // The message does show this blob, but an id in another form is refused before any query runs.
    expect(await access.canRead("ada", SHA.toUpperCase())).toBe(false);
    expect(access.inSession("shared", `${SHA}" OR`)).toBe(false);
  });
});

test("answers are reused for a while: a yes for a minute, a no for five seconds", async () => {
  // This no is remembered until 1,005,000, so the image added next changes nothing yet.
  expect(await access.canRead("ben", SHA)).toBe(false);
  image("shared")();
  expect(await access.canRead("ben", SHA)).toBe(false);
  // An answer holds only while its end is later than the clock, so at exactly five seconds it is
  // worked out again. The yes that follows lasts until 1,065,000.
  now += 5_000;
  expect(await access.canRead("ben", SHA)).toBe(true);
  // Changed behind the cache's back, without forget, so the remembered yes stays in force to its
  // last millisecond, 1,064,999.
  database.exec("UPDATE session_participants SET left_at = 1");
  now += 59_999;
  expect(await access.canRead("ben", SHA)).toBe(true);
  now += 1;
  expect(await access.canRead("ben", SHA)).toBe(false);
});

test("forgetting a person ends what they could read, even while it is being worked out", async () => {
  image("shared")();
  // Not awaited on purpose: canRead has noted the count of forgets and is still searching when
  // forget raises it. The counts then differ, so this answer isn't remembered and the next call
  // asks the database again.
  const early = access.canRead("ben", SHA);
  database.exec("UPDATE session_participants SET left_at = 1");
  access.forget("ben");
  await early;
  expect(await access.canRead("ben", SHA)).toBe(false);
});

test("a grant counts at once and for an hour", async () => {
  expect(await access.canRead("dan", SHA)).toBe(false);
  access.grant("dan", SHA);
  // Grants are looked up before remembered answers, so the no from a moment ago doesn't stand in
  // the way.
  expect(await access.canRead("dan", SHA)).toBe(true);
  expect(await access.canRead("ben", SHA)).toBe(false);
  // Exactly at the hour the grant is over, and the usual rules find nothing that refers to the
  // blob.
  now += 60 * 60_000;
  expect(await access.canRead("dan", SHA)).toBe(false);
});
