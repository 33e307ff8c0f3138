/*
 * Drives a scripted chat to check which turns a session opens when nobody typed: those for notices
 * that ask for a wake, and those for loops. Each test queues a notice or starts a loop, waits for
 * the turn to end, then reads the stored transcript or counts the model requests. Waiting first
 * matters, since such turns run in the background and their callers get no promise.
 */
import { LIMIT_REACHED } from "@velmora/protocol/limits";
import { expect, test } from "vitest";
import type { Answer, ScriptedChatOptions } from "../scripted-chat.ts";
import { scriptedServices } from "../scripted-services.ts";
import { trialChat } from "../trial-chat.ts";
import { says } from "../turn/scripted-turn.ts";
import { MAX_WAKES } from "./notices.ts";

const start = (answer: Answer = () => says("I see"), options?: ScriptedChatOptions) =>
  trialChat(answer, options);

const limit = { code: LIMIT_REACHED, message: "No tokens left today.", retryable: false };

test("an idle session hears of a few ends by itself, then waits for the person", async () => {
  const { parts, sessionId, say, idle, requests, lines } = await start();
  const agentEnds = async (name: string) => {
    parts.notices.add(sessionId, { part: { type: "context", text: name }, wake: true });
    parts.nextTurns.wake(sessionId);
    await idle();
  };
  // With a cap of 5, ends 1 to 5 each start a turn; at the sixth the count is 5, so its notice
  // stays queued.
  for (let end = 1; end <= MAX_WAKES + 1; end++) await agentEnds(`End ${end}`);
  expect(requests).toHaveLength(MAX_WAKES);
  await say("What's new?");
  await idle();
  expect((await lines()).slice(-3)).toEqual([
    expect.stringContaining("What's new?"),
    `user context:End ${MAX_WAKES + 1}`,
    "assistant text:I see (end)",
  ]);
  // Five wakes, the person's turn and this one make 7 requests; it starts only because the wake
  // count was cleared.
  await agentEnds("One more");
  expect(requests).toHaveLength(MAX_WAKES + 2);
});

test("a turn that nobody asked for ends without a word when a limit is reached", async () => {
  const limits = { ...scriptedServices.limits, admit: async () => ({ error: limit }) };
  const { parts, sessionId, idle, lines, status } = await start(undefined, { limits });
  parts.notices.add(sessionId, { part: { type: "context", text: "End" }, wake: true });
  parts.nextTurns.wake(sessionId);
  await idle();
  expect(await lines()).toEqual([]);
  expect(await status()).toBe("idle");
});

test("a loop sends its prompt as the person's, and ends at a usage limit", async () => {
  let isReached = false;
  const admit = async () => (isReached ? { error: limit } : { release: () => {} });
  const limits = { ...scriptedServices.limits, admit };
  const { chat, sessionId, heard, idle, repo, lines } = await start(undefined, { limits });
  chat.startLoop(sessionId, "Check the mail", 60_000);
  await heard("done");
  await idle();
  const [asked] = (await repo.branch(sessionId)).messages;
  expect(asked?.parts).toContainEqual({ type: "text", text: "Check the mail" });
  expect(asked?.parts.at(-1)).toMatchObject({
    text: expect.stringContaining("every 1m"),
    notice: { kind: "loop", run: 1 },
  });

  // The first loop is still scheduled here. The new one is due at once, meets the limit before its
  // prompt is stored, and takes both loops down.
  isReached = true;
  chat.startLoop(sessionId, "Check the news", 60_000);
  await heard("done", 2);
  expect((await repo.branch(sessionId)).messages.at(-1)?.error?.message).toBe(
    "No tokens left today. The loop was stopped; start it again once the limit resets.",
  );
  expect(chat.tasks.running(sessionId)).toBe(0);
  expect(await lines()).toHaveLength(3);
});

// The second loop starts while the first tick still looks up its session, before a run has the
// slot. It goes out once the first turn has ended.
test("loops that are due in the same moment send one after the other", async () => {
  const { chat, sessionId, heard, lines } = await start();
  chat.startLoop(sessionId, "Check the mail", 60_000);
  chat.startLoop(sessionId, "Check the news", 60_000);
  await heard("done", 2);
  expect(await lines()).toEqual(
    expect.arrayContaining([
      expect.stringContaining("Check the mail"),
      expect.stringContaining("Check the news"),
    ]),
  );
});
