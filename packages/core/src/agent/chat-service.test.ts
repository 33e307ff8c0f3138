/*
 * Tries conversations from the outside, through the chat service, with scripted answers in place
 * of a model. Each test starts its own trial chat, acts as a person would, waits with `idle`,
 * `heard` or `settle`, and then compares the stored lines, the events told and the requests made.
 * `endless` gives a reply that goes on until it is stopped, which holds a run open while the test
 * looks at it. Some tests replace a single service or share a database between two chats.
 */
import { LIMIT_REACHED } from "@velmora/protocol/limits";
import { expect, test, vi } from "vitest";
import { ModelUnavailableError } from "../providers/model-unavailable.ts";
import { noHooks } from "./hooks/command-hooks.ts";
import { type Answer, endless, type ScriptedChatOptions, words } from "./scripted-chat.ts";
import { scriptedServices } from "./scripted-services.ts";
import { trialChat } from "./trial-chat.ts";
import { fails, says } from "./turn/scripted-turn.ts";

const start = (answer: Answer = () => says("Hello"), options?: ScriptedChatOptions) =>
  trialChat(answer, options);

test("a message sent twice at once is one message with one answer", async () => {
  const { chat, sessionId, requests, events, idle, lines } = await start();
  const clientMutationId = "4b0c8a6e-0000-4000-8000-000000000001";
  // The same mutation id goes with each call, and that is what marks the calls as one message.
  const send = (id = sessionId) =>
    chat.send(id, words("Hi"), undefined, undefined, { clientMutationId });
  const [first, second] = await Promise.all([send(), send()]);
  expect(second).toBe(first);
  await idle();
  // The third send comes after the answer is complete, so it shows that a repeat is recognized
  // even when no run is left: same id, no new event, still one request.
  const before = events.length;
  expect(await send()).toBe(first);
  expect(events).toHaveLength(before);
  expect(requests).toHaveLength(1);
  expect(await lines()).toEqual([expect.stringContaining("text:Hi"), "assistant text:Hello (end)"]);
});

test("a second message is refused while the first is answered, and leaves no trace", async () => {
  const { chat, say, sessionId, heard, lines, status } = await start(endless);
  const sends = await Promise.allSettled([say("One"), say("Two")]);
  expect(sends.map(({ status }) => status)).toEqual(["fulfilled", "rejected"]);
  await expect(say("Three")).rejects.toThrow("A response is still being generated");
  await heard("part");
  await chat.stop(sessionId);
  // The two lines are "One" and its reply that was cut off; neither refused message was stored.
  expect(await lines()).toHaveLength(2);
  expect(await status()).toBe("idle");

  chat.setUpdating(true);
  await expect(say("Four")).rejects.toMatchObject({ data: { code: "updating" } });
  expect(await lines()).toHaveLength(2);
});

test("a conversation that was cut off with its backend goes on when the person says so", async () => {
  // The first chat is never stopped, so its session stays marked as running in the database that
  // the second chat takes over. That is the state a backend leaves behind when it dies.
  const died = await start(endless);
  await died.say("Write a poem");
  await died.heard("part");
  const { chat, repo, lines, status } = await start(() => says("Roses"), {
    database: died.database,
  });
  // This has to come before `continue`: it finds the session by its stale mark, and its answer
  // proves that the mark was there.
  expect(await repo.markRunningAsInterrupted()).toEqual([died.sessionId]);
  await chat.continue(died.sessionId);
  await chat.settle(died.sessionId);
  expect(await lines(died.sessionId)).toEqual([
    expect.stringContaining("text:Write a poem"),
    expect.stringMatching(/^assistant/),
    expect.stringMatching(/text:Continue context:Velmora restarted/),
    "assistant text:Roses (end)",
  ]);
  expect((await repo.getRow(died.sessionId))?.status).toBe("idle");
  expect(await status()).toBe("idle");
});

test("whoever opens a conversation sees the reply as far as it is written", async () => {
  const { chat, say, sessionId, heard } = await start(endless);
  await say("Hi");
  await heard("part");
  const during = await chat.snapshot(sessionId);
  // "Well" is all that has been written when the first part is heard, so the snapshot has to
  // include the unfinished reply.
  expect(during.messages.at(-1)?.parts).toEqual(words("Well"));
  expect(during.streamingMessageId).toBe(during.messages.at(-1)?.id);
  expect(during.session.status).toBe("running");
  await chat.stop(sessionId);
  const after = await chat.snapshot(sessionId);
  expect(after).toMatchObject({ streamingMessageId: null, runStartedAt: null });
  expect(after.seq).toBeGreaterThan(during.seq);
});

test("what is stored while the conversation is read is part of what people see", async () => {
  const { chat, parts, repo, sessionId } = await start();
  // Bound before the spy takes the method's place; otherwise the spy would call itself without
  // end.
  const branch = repo.branch.bind(repo);
  const reads = vi.spyOn(repo, "branch").mockImplementation(async (id) => {
    const read = await branch(id);
    // The notice is stored after the first read has its result, so that result is already out of
    // date. Later reads add nothing, which lets the snapshot settle on one message and sequence
    // number 1.
    if (reads.mock.calls.length === 1) await parts.notices.addContextMessage(id, "Just now");
    return read;
  });
  const { messages, seq } = await chat.snapshot(sessionId);
  expect(messages).toHaveLength(1);
  expect(seq).toBe(1);
});

test("a long reply is not written to the database piece by piece", async () => {
  const writesFor = async (pieces: number) => {
    const { database, say, idle, told } = await start(function* () {
      for (let piece = 0; piece < pieces; piece++) yield { type: "text", delta: "word " };
      yield { type: "finish", reason: "end" };
    });
    const run = vi.spyOn(database, "run");
    await say("Write a book");
    await idle();
    // Each piece still has to reach the listeners, give or take one: 20,000 pieces need at least
    // 19,999 deltas. Without this check, a reply that was lost would also pass as one with few
    // writes.
    expect(told("delta").length).toBeGreaterThan(pieces - 2);
    return run.mock.calls.length;
  };
  const few = await writesFor(2);
  // Shows that the spy really counts writes, as a count of zero would make the comparison below
  // meaningless.
  expect(few).toBeGreaterThan(3);
  // The allowance is fixed and doesn't grow with the length: if the short reply took 8 writes, the
  // long one may take 17 at most.
  expect(await writesFor(20_000)).toBeLessThan(few + 10);
});

test("edits, other tries and rewinding leave the old branches where they were", async () => {
  // The counter tells the branches apart: "Reply 1" answers "Hi", "Reply 2" answers the edit to
  // "Hello", and "Reply 3" is the other try.
  let reply = 0;
  const { chat, repo, sessionId, say, idle, lines, events } = await start(() =>
    says(`Reply ${++reply}`),
  );
  const asked = await say("Hi");
  await idle();
  const edited = await chat.edit(sessionId, asked, words("Hello"));
  await idle();
  const { siblings, messages } = await repo.branch(sessionId);
  expect(siblings[edited]).toEqual([asked, edited]);
  await chat.retry(sessionId, messages.at(-1)?.id ?? "");
  await idle();
  expect(await lines()).toEqual([
    expect.stringContaining("text:Hello"),
    "assistant text:Reply 3 (end)",
  ]);
  // Rewinding goes to before the message itself, so rewinding to the first one leaves an empty
  // conversation. The old branch can still be opened by its message's id, with "Reply 1" at its
  // end.
  await chat.rewindTo(sessionId, edited);
  expect(await lines()).toEqual([]);
  const { messages: old } = await chat.switchBranch(sessionId, asked);
  expect(old.at(-1)?.parts).toEqual(words("Reply 1"));
  await chat.rewindTo(sessionId, asked);
  const told = events.length;
  await say("Good day");
  expect(events.slice(told).map(({ event }) => event.type)).toContain("branch");
  await idle();
  await expect(chat.retry(sessionId, "elsewhere")).rejects.toThrow("Message not found");
  // A retry that is refused must not leave the session taken, or nothing could be sent afterwards.
  expect(chat.isRunning(sessionId)).toBe(false);
});

test("another try that is stopped before it says anything leaves the old reply in its place", async () => {
  // Read anew at each loading of the hooks, so assigning another promise holds up only the runs
  // that start later.
  let loading: Promise<void> = Promise.resolve();
  const { chat, sessionId, say, idle, lines, told } = await start(() => says("Hello"), {
    hooks: { forSession: () => loading.then(() => noHooks) },
  });
  const asked = await say("Hi");
  await idle();
  const before = await lines();
  const slow = Promise.withResolvers<void>();
  loading = slow.promise;
  await chat.retry(sessionId, asked);
  // Not awaited yet, because the run is still held by `slow`. The stop has to be under way before
  // the hooks arrive, so that the run itself finds out and puts the old reply back.
  const stopped = chat.stop(sessionId);
  slow.resolve();
  await stopped;
  expect(await lines()).toEqual(before);
  expect(told("branch")).toEqual([]);

  // Here nobody is left to put it back, so the windows have to look.
  loading = new Promise(() => {});
  // These hooks never arrive, so the stop must end without the run's help, and a single "branch"
  // event tells the windows instead.
  await chat.retry(sessionId, asked);
  await chat.stop(sessionId);
  expect(told("branch")).toHaveLength(1);
});

const limit = { code: LIMIT_REACHED, message: "No tokens left today.", retryable: false };
const blockingHooks = {
  forSession: async () => ({ ...noHooks, beforeTurn: async () => ({ block: "No secrets." }) }),
};

// Each row holds a name, the options that prevent the answer, the error expected on the reply and
// the status at the end. A hook's refusal ends in "idle", the other rows in "error".
test.each<[string, ScriptedChatOptions, object, string]>([
  [
    "no model",
    { models: scriptedServices.models },
    { code: "no_model", message: "Add a model provider to start chatting." },
    "error",
  ],
  [
    "a provider that is off",
    {
      models: {
        ...scriptedServices.models,
        // A model is found here, but resolving it fails, so the person reads the provider's own
        // message and where to fix it.
        firstAvailable: async () => "a/b",
        resolve: () => Promise.reject(new ModelUnavailableError("A is disabled.")),
      },
    },
    { code: "no_model", message: "A is disabled.", fix: "settings/providers" },
    "error",
  ],
  [
    "a reached limit",
    { limits: { ...scriptedServices.limits, admit: async () => ({ error: limit }) } },
    limit,
    "error",
  ],
  [
    "a hook that says no",
    { hooks: blockingHooks },
    {
      code: "hook_blocked",
      message: "A UserPromptSubmit hook blocked this message: No secrets.",
    },
    "idle",
  ],
])("with %s the person reads why there is no answer", async (_, options, error, end) => {
  const { say, idle, repo, sessionId, requests, status } = await start(() => [], options);
  await say("Hi");
  await idle();
  const { messages } = await repo.branch(sessionId);
  expect(messages.at(-1)).toMatchObject({
    role: "assistant",
    parts: [],
    stopReason: "error",
    error,
  });
  // Each refusal comes before the model is asked, yet the reply is stored, empty and with its
  // error.
  expect(requests).toEqual([]);
  expect(await status()).toBe(end);
});

test("a reply that fails leaves the session in error, and its error on the reply", async () => {
  // Unlike the rows above, this failure comes from the scripted answer itself, after the turn has
  // begun.
  const { say, idle, lines, status } = await start(() => [fails("provider_auth", false)]);
  await say("Hi");
  await idle();
  expect((await lines()).at(-1)).toBe("assistant (error)");
  expect(await status()).toBe("error");
});
