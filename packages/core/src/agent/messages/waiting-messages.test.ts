/*
 * Runs whole chats against scripted model replies and checks what becomes of messages written
 * while a turn is running: they join it, open the next turn, cut the run off, go back to the queue
 * or are withdrawn. Promises that a test resolves itself, or a reply that goes on until it is
 * aborted, hold a run open so that messages arrive at a known moment. `heard` waits for an event
 * of the run, and `idle` comes before the transcript is read.
 */
import { expect, test } from "vitest";
import { textOutput } from "../../tools/agent-tool.ts";
import { madeCatalog } from "../chat/made-catalog.ts";
import { noHooks } from "../hooks/command-hooks.ts";
import type { SessionHooks } from "../ports.ts";
import { type Answer, endless, words } from "../scripted-chat.ts";
import { trialChat } from "../trial-chat.ts";
import { callsTool, echoTool, says } from "../turn/scripted-turn.ts";

test("what people write meanwhile is seen at the next step, and a command opens a turn", async () => {
  // Each request to the model uses up one reply: the tool call, the end of the first turn, then
  // the answer to the command.
  const replies = [callsTool("Echo"), says("Done"), says("Reviewed")];
  const { chat, say, sessionId, idle, lines, told } = await trialChat(() => replies.shift() ?? [], {
    extensions: async () => madeCatalog({ commands: [{ name: "review" }] }),
    agentTools: [
      {
        ...echoTool,
        // Queueing from inside the tool guarantees that the turn is still running, with another
        // step to come.
        run: async () => {
          for (const text of ["Faster", "/review", "Thanks"]) {
            await chat.queue(sessionId, words(text));
          }
          return textOutput("Ran");
        },
      },
    ],
  });
  await say("Run it");
  await idle();
  // Cuts a user line down to its first word and the start of its note; lines that don't match are
  // compared whole.
  const notes = /^user text:(\S+)( context:(The person sent this message while|<command))?/;
  expect((await lines()).slice(1).map((line) => notes.exec(line)?.[0] ?? line)).toEqual([
    "assistant call:Echo (tool_use)",
    "tool result:Ran",
    "user text:Faster context:The person sent this message while",
    "assistant text:Done (end)",
    "user text:/review context:<command",
    "user text:Thanks context:The person sent this message while",
    "assistant text:Reviewed (end)",
  ]);
  // The list grows to 3, and falls to 2 when "Faster" joins the next step. Then the other two
  // leave together, one comes back, and it leaves last.
  expect(told("outbox").map(({ items }) => items.length)).toEqual([1, 2, 3, 2, 0, 1, 0]);
});

test("a command of people's checks every message that waited, and keeps some from the model", async () => {
  const written = Promise.withResolvers<void>();
  const beforeTurn: SessionHooks["beforeTurn"] = async ({ prompt }) =>
    prompt?.includes("secret") ? { block: "No secrets." } : {};
  const { chat, say, sessionId, heard, idle, requests, repo } = await trialChat(
    async function* () {
      // Keeps the first reply open until both messages are in the queue.
      await written.promise;
      yield* says("Well");
    },
    { hooks: { forSession: async () => ({ ...noHooks, onPrompt: true, beforeTurn }) } },
  );
  await say("Hi");
  await heard("context");
  for (const text of ["My secret", "Thanks"]) await chat.queue(sessionId, words(text));
  written.resolve();
  await idle();
  const { messages } = await repo.branch(sessionId);
  const blocked = messages.find(({ error }) => error?.code === "hook_blocked");
  // `retry` marks a message that was blocked as submitted, so it faces the hook again. The count
  // of two covers the request for "Hi" and the one with "Thanks"; the retry must add none.
  await chat.retry(sessionId, blocked?.id ?? "");
  await idle();
  expect(requests).toHaveLength(2);
  expect(JSON.stringify(requests)).toContain("Thanks");
  expect(JSON.stringify(requests)).not.toContain("secret");
});

test("what is written after a Stop opens the next turn, however long the old one takes to end", async () => {
  // Keeps the old reply from finishing after the Stop, so that the song is queued while that run
  // is still ending.
  const ends = Promise.withResolvers<void>();
  const slow: Answer = async function* () {
    yield { type: "text", delta: "Well" };
    await ends.promise;
    yield { type: "finish", reason: "aborted" };
  };
  const replies: Answer[] = [slow, () => says("A song")];
  const { chat, parts, say, sessionId, heard, idle, lines } = await trialChat(
    (request) => (replies.shift() ?? (() => []))(request),
    { stopGraceMs: 5_000 },
  );
  await say("Write a poem");
  await heard("part");
  await chat.queue(sessionId, words("In French"));
  // Not awaited yet, because the reply can't finish until `ends` is resolved further down.
  const stopped = chat.stop(sessionId);
  await chat.queue(sessionId, words("Write a song"));
  // So does the end of a move to another folder, which may come late.
  parts.nextTurns.afterRun(sessionId, true);
  ends.resolve();
  await stopped;
  await idle();
  // "In French" was queued before the Stop and is gone, while the song queued after it gets its
  // answer.
  expect((await lines()).slice(1)).toEqual([
    "assistant text:Well (aborted)",
    expect.stringMatching(/text:Write a song /),
    "assistant text:A song (end)",
  ]);
});

test("messages sent now all get there, also when the second comes before the run has ended", async () => {
  const replies: Answer[] = [endless, () => says("Both read")];
  const { chat, say, sessionId, heard, idle, lines } = await trialChat((request) =>
    (replies.shift() ?? (() => []))(request),
  );
  await say("Write a poem");
  await heard("part");
  const first = await chat.queue(sessionId, words("No, a song"));
  const second = await chat.queue(sessionId, words("In French"));
  // Both calls start without waiting for each other, so the second comes while the first is still
  // cutting the run off.
  await Promise.all([first, second].map(({ id }) => chat.sendNow(sessionId, id)));
  await idle();
  // Both messages have the same writer, so they open one turn together and share a single reply.
  expect((await lines()).slice(1)).toEqual([
    "assistant text:Well (aborted)",
    expect.stringMatching(/^user .*text:No, a song context:The person interrupted/),
    expect.stringMatching(/^user .*text:In French context:The person interrupted/),
    "assistant text:Both read (end)",
  ]);
});

test("messages whose turn is refused go back to the front and wait for the next one", async () => {
  const written = Promise.withResolvers<void>();
  const { chat, say, sessionId, heard, idle, lines } = await trialChat(async function* () {
    yield { type: "text", delta: "Well" };
    await written.promise;
    yield { type: "finish", reason: "end" };
  });
  await say("Hi");
  await heard("part");
  await chat.queue(sessionId, words("One"));
  await chat.queue(sessionId, words("Two"));
  // Set while the first reply is still held open, so the turn that "One" and "Two" would open is
  // refused.
  chat.setUpdating(true);
  written.resolve();
  await idle();
  const { outbox } = await chat.snapshot(sessionId);
  expect(outbox.map(({ parts }) => parts)).toEqual([words("One"), words("Two")]);
  // Just "Hi" and its reply: the refused messages have left no trace in the conversation.
  expect(await lines()).toHaveLength(2);
  chat.setUpdating(false);
  await idle();
  // They open this turn instead of joining a running one, so they carry no note. `written` is
  // already resolved, and the same script now runs straight through.
  expect((await lines()).slice(2)).toEqual([
    "user text:One",
    "user text:Two",
    "assistant text:Well (end)",
  ]);
});

test("a message is taken back by its writer, as long as nobody has it", async () => {
  const { chat, say, sessionId, heard } = await trialChat(endless);
  // With no run in progress the message is sent at once instead of waiting.
  expect(await chat.queue(sessionId, words("Hi"))).toMatchObject({ queued: false });
  await heard("part");
  await expect(say("Busy")).rejects.toThrow();
  const { id } = await chat.queue(sessionId, words("Wait"));
  // The first call hands the words back and removes the item; the second finds nothing and answers
  // with an empty list.
  expect(await chat.unqueue(sessionId, id)).toEqual(words("Wait"));
  expect(await chat.unqueue(sessionId, id)).toEqual([]);
});
