/*
 * Exercises the session repository with its message tree, list and search on a real in-memory
 * database, so that SQL, foreign keys and indexes take part. Each test starts with two users, no
 * sessions and a clock at 1,000 that it moves by hand. One helper makes sessions and another
 * stores messages; a stored message becomes the head of its session unless told otherwise, so the
 * order of the calls decides which branch is active. Some tests go past the repository with plain
 * SQL to fill in many rows, force a failure or see what is really stored.
 */
import type { Message, Part } from "@velmora/protocol/messages";
import { beforeEach, describe, expect, test } from "vitest";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { newMessage } from "./new-message.ts";
import { PRODUCING_SQL } from "./session-list.ts";
import { SessionRepo } from "./session-repo.ts";

let database: Database;
let now: number;
let repo: SessionRepo;

beforeEach(() => {
  database = openDatabase(":memory:");
  now = 1_000;
  repo = new SessionRepo(database, () => now);
  database.exec(`
    INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
      VALUES ('ada', 'ada', 'user', '', 1, 1), ('ben', 'ben', 'user', '', 1, 1)`);
});

const text = (words: string): Part[] => [{ type: "text", text: words }];
const call = (name: string): Part => ({ type: "tool_call", id: "1", name, input: {} });

/** Stores a message under `parentId`; its id is also its text. */
const say = (
  sessionId: string,
  id: string,
  parentId: string | null,
  more: Partial<Message> = {},
  options?: { setHead: boolean },
) =>
  repo.insertMessage(
    {
      ...newMessage(sessionId, { id, role: "user", parts: text(id) }),
      parentId,
      ...more,
    },
    options,
  );

const chat = async (more: Partial<Parameters<SessionRepo["create"]>[0]> = {}) =>
  (await repo.create({ mode: "chat", userId: "ada", ...more })).id;
const ids = (rows: readonly { id: string }[]) => rows.map(({ id }) => id);
/**
 * The limit is far above the few sessions that ada has in a test, so an id that is absent wasn't
 * found, rather than cut off.
 */
const found = async (query: string, userId = "ada") =>
  ids(await repo.list({ userId, query, limit: 500 }));

describe("the tree of messages", () => {
  test("keeps every branch and shows the active one with its alternatives", async () => {
    const id = await chat();
    // Without a head there is nothing to walk up from, which gives an empty branch and no error.
    expect(await repo.branch(id)).toEqual({ messages: [], siblings: {} });
    // Builds two roots, "question" and its edited form, and two replies under the first; "thanks"
    // hangs under the older reply.
    await say(id, "question", null);
    await say(id, "reply", "question", { role: "assistant" });
    await say(id, "thanks", "reply");
    await say(id, "second reply", "question", { role: "assistant" });
    await say(id, "question, edited", null);

    // Roots are alternatives of each other because they share the parent null.
    expect(await repo.branch(id)).toMatchObject({
      messages: [{ id: "question, edited" }],
      siblings: { "question, edited": ["question", "question, edited"] },
    });
    // Switching goes on down to the newest leaf. All messages have the time 1,000, so the order of
    // storing decides: "second reply" wins, though the older reply has the longer branch.
    await repo.switchBranch(id, "question");
    expect(ids((await repo.branch(id)).messages)).toEqual(["question", "second reply"]);
    await repo.switchBranch(id, "reply");
    const { messages, siblings } = await repo.branch(id);
    expect(ids(messages)).toEqual(["question", "reply", "thanks"]);
    // "thanks" has no alternative and so no entry. The ids in a group are the oldest first,
    // whichever of them is active.
    expect(siblings).toEqual({
      question: ["question", "question, edited"],
      reply: ["reply", "second reply"],
    });
    const other = await chat();
    // The message exists, but in the first session; a head must lie in its own session.
    await expect(repo.switchBranch(other, "reply")).rejects.toThrow("Message not in session");
  });

  test("gives the model the newest summary and what follows, and finds the turn's start", async () => {
    const id = await chat();
    expect([await repo.history(id), await repo.currentTurn(id)]).toEqual([[], null]);
    await say(id, "old", null);
    await say(id, "kept", "old");
    const summary = { kind: "compaction_summary", summarizesThroughId: "old" } as const;
    // The summary is stored beside "kept" without becoming the head. Giving "kept" a new parent
    // then slides it in between, so that the chain runs old, summary, kept.
    await say(id, "summary", "old", summary, { setHead: false });
    await repo.reparent("kept", "summary");
    await say(id, "reply", "kept", { role: "assistant" });
    await say(id, "note", "reply", { kind: "context" });

    // The way up from "note" ends at the summary, which leaves "old" out for the model, while the
    // branch in the next check still begins with it.
    expect(ids(await repo.history(id))).toEqual(["summary", "kept", "reply", "note"]);
    expect(ids((await repo.branch(id)).messages)[0]).toBe("old");
    // "note" has the user's role but the kind "context", and "reply" is the assistant's, so "kept"
    // is the first normal message of a user on the way up.
    expect(await repo.currentTurn(id)).toBe("kept");
    await expect(repo.history("gone")).rejects.toThrow("Session gone not found");
  });

  test("gives a message back as it was stored", async () => {
    const id = await chat();
    const stored = await say(id, "reply", null, {
      role: "assistant",
      parts: [{ type: "thinking", text: "", replay: { signature: 'é"' } }, call("Read")],
      model: "local/small",
      usage: { input: 3, output: 4 },
      stopReason: "error",
      error: { code: "overloaded", message: "Try again." },
      author: "account:ada",
    });
    expect(await repo.getMessage("reply")).toStrictEqual({ ...stored, createdAt: 1_000 });
    // Strict equality tells an absent field from an undefined one, so what is read back must have
    // the very fields that the insert answered with.
    expect(await repo.allMessages(id)).toStrictEqual([stored]);
    // Other queries look for references in the stored text, so it must stay compact.
    expect(database.get("SELECT parts FROM messages")).toEqual({
      parts: JSON.stringify(stored.parts),
    });
  });
});

describe("forking", () => {
  const source = async () => {
    // The tree is "a" with "b" and "other" below it, and "c" below "b". "c" is stored last and
    // becomes the head, which leaves "other" off the active branch.
    const id = await chat({ title: "Trip", overrides: { research: true } });
    await say(id, "a", null, { createdAt: 5 });
    await say(id, "b", "a", { kind: "compaction_summary", summarizesThroughId: "a" });
    await say(id, "other", "a");
    await say(id, "c", "b", { role: "assistant" });
    await repo.patchQuietly(id, {
      systemSnapshot: "s",
      toolsSnapshot: "t",
      todos: [{ content: "Pack", status: "pending" }],
      pinnedAt: 9,
      status: "running",
    });
    // Later than all that was stored, so that the fork's own time can be told from copied ones.
    now = 2_000;
    return id;
  };

  test("copies the active branch into a session of its own", async () => {
    const id = await source();
    const fork = await repo.fork(id);
    expect(fork).toMatchObject({
      title: "Fork of Trip",
      research: true,
      pinnedAt: null,
      status: "idle",
      updatedAt: 2_000,
    });
    const messages = await repo.allMessages(fork.id);
    expect(messages.map(({ parts }) => parts)).toEqual([text("a"), text("b"), text("c")]);
    const [a, b, c] = messages;
    // The copy of "a" keeps its time 5 although the fork is made at 2,000, and each parent is the
    // copy's id, not the source's.
    expect([a?.createdAt, a?.parentId, b?.parentId, c?.parentId]).toEqual([5, null, a?.id, b?.id]);
    // The summary's reference is translated like the parents; left as "a", it would point into the
    // source session.
    expect(b?.summarizesThroughId).toBe(a?.id);
    expect(ids(messages)).not.toContain("a");
    expect(await repo.getRow(fork.id)).toMatchObject({
      headMessageId: c?.id,
      systemSnapshot: "s",
      todos: [{ content: "Pack", status: "pending" }],
    });
  });

  test("into another mode keeps the title and drops the frozen prompt", async () => {
    const fork = await repo.fork(await source(), "work");
    expect(fork).toMatchObject({ title: "Trip", mode: "work" });
    expect(await repo.getRow(fork.id)).toMatchObject({ systemSnapshot: null, toolsSnapshot: null });
  });

  test("leaves nothing when it fails half-way", async () => {
    const id = await source();
    // The first copy, of the normal "a", goes in, and the second, of the summary "b", aborts. The
    // trigger has to come after the source is built, whose own "b" would set it off.
    database.exec(`CREATE TRIGGER full BEFORE INSERT ON messages WHEN new.kind <> 'normal'
      BEGIN SELECT RAISE(ABORT, 'disk full'); END`);
    await expect(repo.fork(id)).rejects.toThrow("disk full");
    // The new session must be gone along with the message already copied, and the source must
    // still have its four.
    expect(ids(await repo.list({ limit: 10 }))).toEqual([id]);
    expect(await repo.allMessages(id)).toHaveLength(4);
  });
});

describe("the session list", () => {
  test("shows pinned ones first, then the latest active", async () => {
    const [oldest, pinned, archived, latest] = [
      await chat(),
      await chat(),
      await chat(),
      await chat(),
    ];
    // Has a parent, so none of the lists below may show it.
    await repo.create({ mode: "chat", userId: "ada", parentSessionId: oldest });
    await repo.patchQuietly(pinned, { pinnedAt: 1 });
    await repo.patchQuietly(archived, { archivedAt: 1 });
    now += 1;
    // Storing a message counts as activity and moves this session to 1,001.
    await say(latest, "hello", null);
    now += 1;
    // A quiet patch must leave the time of the last update alone; with 1,002 this session would
    // come before "latest".
    await repo.patchQuietly(oldest, { status: "error" });
    const list = async (archivedToo?: "archived" | "all", limit = 10) =>
      ids(await repo.list({ userId: "ada", archived: archivedToo, limit }));
    expect(await list()).toEqual([pinned, latest, oldest]);
    expect(await list("archived")).toEqual([archived]);
    // The limit covers both groups together: the pinned session takes one of the two places and
    // leaves one for the latest.
    expect(await list("all", 2)).toEqual([pinned, latest]);
    expect(await repo.list({ userId: "ben", limit: 10 })).toEqual([]);
  });

  test("tells which sessions made something", async () => {
    const task = await chat({ mode: "work", title: "task" });
    const code = await chat({ mode: "code", title: "code" });
    const talk = await chat({ mode: "work", title: "talk" });
    await say(task, "1", null, { role: "assistant", parts: [call("Write")] });
    await say(code, "2", null, { role: "assistant", parts: [call("Write")] });
    // Quotes inside a text are escaped in the stored JSON, so these words don't match the search
    // for a tool call's name.
    await say(talk, "3", null, { role: "assistant", parts: text('"name":"Write"') });
    const produced = async () =>
      Object.fromEntries((await repo.list({ limit: 9 })).map((row) => [row.title, row.produced]));
    // The same call counts for the task but not for the code session, which needs an artifact.
    expect(await produced()).toEqual({ task: true, code: false, talk: false });
    database.run("INSERT INTO artifacts VALUES ('a', ?, 'a', 'html', 'Page', NULL, 1, 1)", code);
    expect(await produced()).toEqual({ task: true, code: true, talk: false });
  });
});

describe("searching", () => {
  // Accents don't matter, and a word is found by its beginning, not its middle. "webf" finds the
  // called tool. "100% " finds the title, whose "0%" would also match "0_" if the underscore were
  // a wildcard. Signs alone find nothing, while blanks alone count as no search and list
  // everything.
  test.each<[string, boolean]>([
    ["creme", true],
    ['"brûl* (recipe:', true],
    ["creme & recipe", true],
    ["webf", true],
    ["creme missing", false],
    ["rème", false],
    ["100% ", true],
    ["0_", false],
    ['"*^():', false],
    ["  ", true],
  ])("%j: %s", async (query, expected) => {
    const id = await chat({ title: "Now 100% (done)" });
    const parts = [...text("Crème brûlée, my recipe"), call("WebFetch")];
    await say(id, "m", null, { parts });
    expect(await found(query)).toEqual(expected ? [id] : []);
  });

  test("finds one's own conversations among very many of others", async () => {
    // Ben's 600 sessions match by title and by message. If hits were cut to a number before the
    // owner is looked at, ada's two could drop out.
    database.exec(`
      WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 600)
      INSERT INTO sessions (id, user_id, mode, title, created_at, updated_at)
        SELECT 'ben' || i, 'ben', 'chat', 'Taxes', 1, 1 FROM n;
      INSERT INTO messages (id, session_id, role, parts, search_text, created_at)
        SELECT id, id, 'user', '[]', 'about taxes', 1 FROM sessions`);
    const titled = await chat({ title: "Taxes" });
    const said = await chat();
    await say(said, "taxes", null);
    const side = await chat({ parentSessionId: said, title: "Taxes" });
    expect((await found("taxes")).sort()).toEqual([titled, said].sort());
    // The list leaves out side chats by itself, so the search is asked directly here.
    expect(await repo.searchSessionIds("taxes", "ada")).not.toContain(side);
  });

  test("follows what the messages say now", async () => {
    const id = await chat();
    await say(id, "before", null);
    // A patch without parts must leave the search text as it is; one with parts replaces it, and
    // the old words are no longer found.
    await repo.updateMessage("before", { stopReason: "end" });
    expect(await found("before")).toEqual([id]);
    await repo.updateMessage("before", { parts: text("after") });
    expect([await found("before"), await found("after")]).toEqual([[], [id]]);
  });
});

describe("temporary chats", () => {
  test("stay out of lists and searches, with all they start, until they are kept", async () => {
    const id = await chat({ temporary: "private", title: "Secret" });
    const side = await chat({ parentSessionId: id });
    const agent = await chat({ parentSessionId: side });
    expect(await repo.list({ limit: 9 })).toEqual([]);
    expect(await found("secret")).toEqual([]);
    // The bound is exclusive: last updated at 1,000, the chat is idle for 1,001 but not yet for
    // 1,000. Only the top one is answered, not the two below it.
    expect(ids(await repo.temporaryIdleSince(1_001))).toEqual([id]);
    expect(await repo.temporaryIdleSince(1_000)).toEqual([]);
    now = 2_000;
    // Keeping a chat is no activity, so its time stays 1,000 with the clock at 2,000. The mark
    // must be gone two levels down as well.
    expect(await repo.keep(id)).toMatchObject({ temporary: null, updatedAt: 1_000 });
    expect(await repo.get(side)).toMatchObject({ temporary: null });
    expect(await repo.get(agent)).toMatchObject({ temporary: null });
    expect(await found("secret")).toEqual([id]);
  });
});

test("deleting a session takes everything that it started", async () => {
  const id = await chat();
  const side = await chat({ parentSessionId: id });
  const agent = await chat({ parentSessionId: side });
  const other = await chat();
  await say(agent, "m", null);
  // Only direct children are answered, yet deleting must also reach the agent below the side chat,
  // and its message.
  expect(ids(await repo.children(id))).toEqual([side]);
  await repo.delete(id);
  // Asks the table itself, because the list hides sessions with a parent and wouldn't show one
  // left behind.
  expect(database.all("SELECT id FROM sessions")).toEqual([{ id: other }]);
  expect(await repo.getMessage("m")).toBeUndefined();
});

test("a restart marks the runs that it cut off and keeps the order", async () => {
  const waiting = await chat();
  const idle = await chat();
  const pending = { kind: "question", id: "q", payload: {} } as const;
  await repo.patchQuietly(waiting, { status: "waiting", pending });
  now = 2_000;
  expect(await repo.markRunningAsInterrupted()).toEqual([waiting]);
  // The open question goes too, as no run waits for its answer any more. The time stays 1,000, so
  // a restart doesn't reorder the list.
  expect(await repo.getRow(waiting)).toMatchObject({
    status: "interrupted",
    pending: null,
    updatedAt: 1_000,
  });
  expect(await repo.get(idle)).toMatchObject({ status: "idle" });
});

test("seeing a session clears its mark once", async () => {
  const id = await chat();
  await repo.patchQuietly(id, { finishedUnseenAt: 5 });
  expect(await repo.get(id)).toMatchObject({ finishedUnseen: true });
  expect(await repo.markSeen(id)).toMatchObject({ finishedUnseen: false });
  // With no mark left to clear, the answer is null instead of the session.
  expect(await repo.markSeen(id)).toBeNull();
});

test("a missing session can't be updated, and a message needs its session", async () => {
  await expect(repo.update("gone", { title: "x" })).rejects.toThrow("Session gone not found");
  // The database's foreign key refuses this one, and no message may stay behind.
  await expect(say("gone", "m", null)).rejects.toThrow("FOREIGN KEY");
  expect(await repo.getMessage("m")).toBeUndefined();
});

test("each guest has a frozen prompt, and each reaction counts once", async () => {
  const id = await chat();
  await repo.setLane(id, "account:ben", "old");
  // A second prompt for the same guest replaces the first.
  await repo.setLane(id, "account:ben", "new");
  expect(await repo.lane(id, "account:ben")).toBe("new");
  await repo.clearLanes(id);
  expect(await repo.lane(id, "account:ben")).toBeNull();

  await say(id, "m", null);
  // Ada's repeated 👍 must count once, and ben takes his 🎉 back before ada gives hers, which leaves
  // her alone under it.
  for (const [who, emoji, on] of [
    ["ada", "👍", true],
    ["ada", "👍", true],
    ["ben", "🎉", true],
    ["ben", "👍", true],
    ["ben", "🎉", false],
    ["ada", "🎉", true],
  ] as const)
    await repo.react(id, "m", who, emoji, on);
  expect(await repo.reactions(id)).toEqual({
    m: [
      { emoji: "👍", participants: ["ada", "ben"] },
      { emoji: "🎉", participants: ["ada"] },
    ],
  });
});

test("which tasks wrote files is known without reading their messages", () => {
  // SQLite only explains here how it would run the query, so an empty list of ids and an empty
  // database will do.
  const plan = database.all<{ detail: string }>(`EXPLAIN QUERY PLAN ${PRODUCING_SQL}`, "[]");
  expect(plan.map(({ detail }) => detail).join("\n")).toContain("USING INDEX messages_that_write");
});
