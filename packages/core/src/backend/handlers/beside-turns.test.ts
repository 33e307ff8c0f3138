/*
 * Tests the model requests that run beside a conversation's turns: titles, suggestions, goal
 * checks, side chats and summaries. Each test scripts a model server with rules that match a
 * request by its kind or its last text, then drives a session through the calls of a desktop trial
 * backend. The checks look both at what the model was told and at what a subscriber to the session
 * sees.
 */
import type { JsonObject } from "@velmora/testkit/model-server/json";
import { quietSideRequests, type Rule } from "@velmora/testkit/model-server/script";
import { expect, test, vi } from "vitest";
import { trialDesktop } from "./trial-desktop.ts";

/**
 * The verdict travels as JSON inside an ordinary text reply, so the backend has to parse it.
 */
const verdict = (json: JsonObject): Rule["reply"] => [{ text: JSON.stringify(json) }];

test("a conversation gets a name and a likely next message, and goes on with what is left to do", async () => {
  // The first goal check says that something is left and why, and later ones say that all is done.
  // The reason then becomes the last text of the next request, which is what the rule for Read
  // matches.
  const { server, ada, ask, workspaceId, model } = await trialDesktop([
    { match: { kind: "title" }, reply: [{ text: "# “Shopping notes.”" }] },
    { match: { kind: "suggestion" }, reply: [{ text: "Commit it" }] },
    { match: { kind: "goal", use: 1 }, reply: verdict({ met: false, reason: "Look at it." }) },
    { match: { kind: "goal" }, reply: verdict({ met: true }) },
    { match: { last: "Look at it." }, reply: [{ call: "Read", args: { file_path: "notes.md" } }] },
    { match: { last: "Which files" }, reply: [{ call: "Glob", args: { pattern: "*" } }] },
  ]);
  const { id } = await ada.call("sessions.create", { mode: "code", workspaceId, model });
  const told = await ask(id, "Which files are there?");
  expect(told).toContainEqual(expect.stringContaining("What a check found: Look at it."));
  // This is what the note says, not its name, so it can only be there if the check sent the agent
  // on to read the file.
  expect(told).toContainEqual(expect.stringContaining("Buy milk"));
  // Title and suggestion come from requests of their own, which may end after the turn, hence the
  // wait. The scripted title also loses its heading sign, quotes and full stop.
  await vi.waitFor(async () =>
    expect(await ada.call("sessions.subscribe", { id })).toMatchObject({
      session: { title: "Shopping notes", status: "idle" },
      suggestion: "Commit it",
    }),
  );
  server.assertClean();
});

test("a goal keeps the agent at work until it is met, or only the person can help", async () => {
  // Three checks in order: the first sends the agent back, the second meets the first goal, and
  // every later one says that a person is needed.
  const { ada, ask, workspaceId, model } = await trialDesktop([
    { match: { kind: "goal", use: 1 }, reply: verdict({ met: false, reason: "No bread." }) },
    { match: { kind: "goal", use: 2 }, reply: verdict({ met: true }) },
    { match: { kind: "goal" }, reply: verdict({ met: false, needs_person: true }) },
  ]);
  const { id } = await ada.call("sessions.create", { mode: "code", workspaceId, model });
  const goalNow = async () => (await ada.call("sessions.subscribe", { id })).session.goal;
  // Picks out the messages that put the agent back to work after its turn had ended.
  const isSentBack = (text: string) => text.startsWith("Your turn ended");

  await ada.call("chat.goal", { sessionId: id, goal: "Bread is on the list" });
  expect(await goalNow()).toBe("Bread is on the list");
  const told = await ask(id, "Bread is on the list");
  expect(told.filter(isSentBack)).toEqual([expect.stringContaining("No bread.")]);
  // A goal that is met is cleared. The second goal below stays set, because its turn ended without
  // it being met.
  expect(await goalNow()).toBeUndefined();

  await ada.call("chat.goal", { sessionId: id, goal: "It is paid" });
  expect((await ask(id, "Pay it")).filter(isSentBack)).toHaveLength(1);
  expect(await goalNow()).toBe("It is paid");
});

test("a side chat reads along and answers beside the main conversation", async () => {
  // The book's reply breaks off after "Once upon" and stays silent, which keeps the main
  // conversation running while the side chat reads a file and answers.
  const { server, services, ada, workspaceId, model } = await trialDesktop([
    ...quietSideRequests,
    { match: { last: "How far" }, reply: [{ call: "Read", args: { file_path: "notes.md" } }] },
    { match: { last: "Buy milk" }, reply: [{ text: "It has begun." }] },
    { match: { last: "Write a book" }, reply: [{ text: "Once upon" }, { fault: "silence" }] },
  ]);
  const { id } = await ada.call("sessions.create", { mode: "code", workspaceId, model });
  // Takes the last part of each reply, so that a tool call earlier in the same message doesn't get
  // in the way.
  const repliesIn = async (sessionId: string) => {
    const { messages } = await ada.call("sessions.subscribe", { id: sessionId });
    return messages.filter(({ role }) => role === "assistant").map(({ parts }) => parts.at(-1));
  };
  await ada.call("chat.send", { sessionId: id, parts: [{ type: "text", text: "Write a book" }] });
  const begun = { type: "text", text: "Once upon" };
  // The side chat may start only once these words have arrived, since its request is expected to
  // contain them.
  await vi.waitFor(async () => expect(await repliesIn(id)).toEqual([begun]), 10_000);

  const side = await ada.call("sideChats.start", { sessionId: id, question: "How far is it?" });
  // Waits for the side chat alone; the main reply is silent and wouldn't end by itself.
  await services.chat.settle(side.id);
  expect((await repliesIn(side.id)).at(-1)).toEqual({ type: "text", text: "It has begun." });
  expect(await repliesIn(id)).toEqual([begun]);
  expect(services.chat.isRunning(id)).toBe(true);
  expect(await ada.call("sideChats.list", { sessionId: id })).toMatchObject([
    { id: side.id, title: "How far is it?" },
  ]);
  // The newest request is the side chat's, and it carries the main reply as far as that had come.
  expect(JSON.stringify(server.asked.at(-1)?.body)).toContain("Once upon");
  await ada.call("chat.stop", { sessionId: id });
  server.assertClean();
});

test("a long conversation with tools is summarized, and goes on", async () => {
  // One copy is 14 × 1,500 = 21,000 characters. Two turns write it and two read it, which is
  // enough to outgrow the context of 24,000 that the model gets below.
  const write = { file_path: "shelf.txt", content: `${"Jam and honey\n".repeat(1_500)}` };
  const { server, ada, ask, workspaceId, model } = await trialDesktop(
    [
      ...quietSideRequests,
      { match: { kind: "summary" }, reply: [{ text: "They filled the shelves." }] },
      { match: { last: "Fill shelf" }, reply: [{ call: "Write", args: write }] },
      { match: { last: "What is" }, reply: [{ call: "Read", args: { file_path: "shelf.txt" } }] },
    ],
    { models: [{ id: "scripted", context: 24_000 }] },
  );
  const { id } = await ada.call("sessions.create", { mode: "code", workspaceId, model });
  // Lets the writes go ahead without a question, which nobody here would answer.
  await ada.call("sessions.update", { id, permissionMode: "acceptEdits" });
  for (const text of ["Fill shelf 1", "What is there?", "Fill shelf 2", "What is there now?"]) {
    await ask(id, text);
  }
  const { messages, session } = await ada.call("sessions.subscribe", { id });
  expect(session.status).toBe("idle");
  const summary = messages.find(({ kind }) => kind === "compaction_summary");
  // Stringifying turns line breaks into a backslash and an n, which the pattern spells out. The
  // closing quote means that the list ends after one entry, so the file is named once though it
  // was written twice.
  expect(JSON.stringify(summary?.parts)).toMatch(
    /They filled the shelves\..*Files changed in this session\\n- [^ ]+shelf\.txt"/,
  );
  // Requests of other kinds, such as titles, may come later and are skipped. In the last chat
  // request the summary has taken the place of the first message.
  const last = JSON.stringify(server.asked.findLast(({ kind }) => kind === "chat")?.body);
  expect(last).toContain("They filled the shelves.");
  expect(last).not.toContain("Fill shelf 1");
  server.assertClean();
});
