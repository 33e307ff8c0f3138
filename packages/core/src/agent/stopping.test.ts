/*
 * Checks what Stop and the end of the backend leave behind: stored lines, events, status and
 * waiting work. The scripted tools and models hang on purpose, so each test decides when, or
 * whether, they come back.
 */
import { afterEach, expect, test } from "vitest";
import { textOutput } from "../tools/agent-tool.ts";
import { type Answer, endless, type ScriptedChatOptions, scriptedChat } from "./scripted-chat.ts";
import { callsTool, echoTool, says } from "./scripted-turn.ts";

const open: { end: () => Promise<void> }[] = [];
// Emptying the list with splice keeps a chat from being ended again after the next test.
afterEach(async () => {
  for (const { end } of open.splice(0)) await end();
});

async function start(answer: Answer, options?: ScriptedChatOptions) {
  const started = await scriptedChat(answer, options);
  open.push(started);
  return started;
}

test("a tool that hangs past Stop changes nothing in the turns that follow", async () => {
  const comesBack = Promise.withResolvers<void>();
  const hangs = { ...echoTool, run: () => comesBack.promise.then(() => textOutput("Late")) };
  // One reply for each request, so "Hello again" can only answer the turn after the Stop.
  const replies = [callsTool("Echo"), says("Hello again")];
  const started = await start(() => replies.shift() ?? [], { agentTools: [hangs] });
  const { chat, say, sessionId, heard, idle, lines, status, warnings, events } = started;
  await say("Run it");
  // The model's reply is done, and the turn now hangs on the tool.
  await heard("done");
  await chat.stop(sessionId);
  expect(await status()).toBe("idle");
  expect(warnings).toContain(
    `A stopped turn in session ${sessionId} did not end within 0.02 s; it was let go.`,
  );

  await say("Never mind");
  await idle();
  const before = await lines();
  const count = events.length;
  comesBack.resolve();
  // Lets the callbacks of the late tool run before the comparison, which would otherwise pass
  // without proving anything.
  await new Promise(setImmediate);
  expect(before.slice(-2)).toEqual([
    expect.stringContaining("text:Never mind"),
    "assistant text:Hello again (end)",
  ]);
  expect(await lines()).toEqual(before);
  expect(events).toHaveLength(count);
});

test("a model that doesn't heed the Stop is left with what it had written", async () => {
  const deaf: Answer = async function* () {
    yield { type: "phase", phase: "loading" };
    yield { type: "text", delta: "Well" };
    yield { type: "phase", phase: "reading" };
    // Never settles and pays no heed to the signal, so the Stop can't count on the model to end
    // the turn.
    await new Promise(() => {});
  };
  const { chat, say, sessionId, heard, lines, told } = await start(deaf);
  await say("Hi");
  await heard("phase", 3);
  await chat.stop(sessionId);
  // Text that came before the Stop is kept and marked as aborted.
  expect((await lines()).at(-1)).toBe("assistant text:Well (aborted)");
  expect(told("done")).toMatchObject([{ stopReason: "aborted" }]);
  expect(await chat.snapshot(sessionId)).toMatchObject({ phase: null, runStartedAt: null });
});

test("after a Stop nothing that waited starts by itself", async () => {
  const { chat, parts, say, sessionId, heard, requests, status } = await start(endless);
  await say("Hi");
  await heard("part");
  // Three things now wait that could each start a turn: a queued message, a notice that wakes the
  // session and a loop.
  await chat.queue(sessionId, [{ type: "text", text: "And then?" }]);
  const part = { type: "context" as const, text: "A sub-agent has finished." };
  parts.notices.add(sessionId, { part, wake: true });
  chat.startLoop(sessionId, "Check the mail", 60_000);
  await chat.stop(sessionId);
  expect(await chat.snapshot(sessionId)).toMatchObject({ outbox: [], runStartedAt: null });
  expect(await status()).toBe("idle");
  // The single request is the turn that was stopped.
  expect(requests).toHaveLength(1);
  // Stop ends the turn but not the loop, which stays running with no run made yet.
  expect((await chat.snapshot(sessionId)).tasks).toMatchObject([
    { status: "running", loop: { runs: 0, waiting: false } },
  ]);
});

test("when the backend ends, the model's notes are kept and the turn is marked as cut off", async () => {
  const { chat, parts, say, sessionId, heard, lines, status } = await start(endless);
  await say("Hi");
  await heard("part");
  const part = { type: "context" as const, text: "A sub-agent has finished." };
  parts.notices.add(sessionId, { part, wake: true });
  await chat.stopAll();
  // Unlike a Stop by the person, which leaves "idle", this marks the turn as cut off.
  expect(await status()).toBe("interrupted");
  // The waiting notice is written into the conversation, so it isn't lost with the process.
  expect((await lines()).at(-1)).toBe("user context:A sub-agent has finished.");
});
