/*
 * Stops sessions at awkward moments: while a tool or a model ignores the signal, before the model
 * was asked, while files are on their way, and with more work waiting. Promises settled by hand
 * hold work open past the Stop, so a test decides when something comes back late. Stored lines,
 * events and status then show what the Stop left behind.
 */
import { expect, test } from "vitest";
import { type AgentTool, textOutput } from "../../tools/agent-tool.ts";
import { noHooks } from "../hooks/command-hooks.ts";
import type { SessionHooks } from "../ports.ts";
import { type Answer, endless } from "../scripted-chat.ts";
import { scriptedServices } from "../scripted-services.ts";
import { trialChat } from "../trial-chat.ts";
import { callsTool, echoTool, says } from "../turn/scripted-turn.ts";

test("a tool that hangs past Stop changes nothing in the turns that follow", async () => {
  const comesBack = Promise.withResolvers<void>();
  const hangs: AgentTool = {
    ...echoTool,
    run: async (_input, { messageId, callId, emit }) => {
      // Nothing here looks at a signal, so the Stop has to wait out its grace time and let the run
      // go.
      await comesBack.promise;
      emit({ type: "tool_output", messageId, callId, text: "Late" });
      return textOutput("Late");
    },
  };
  const replies = [callsTool("Echo"), says("Hello again")];
  const started = await trialChat(() => replies.shift() ?? [], { agentTools: [hangs] });
  const { chat, say, sessionId, heard, idle, lines, status, warnings, events } = started;
  await say("Run it");
  // The reply that calls the tool is done while the tool itself still hangs.
  await heard("done");
  await chat.stop(sessionId);
  expect(await status()).toBe("idle");
  // The time in the text is graceMs / 1,000, so the grace is 20 ms here.
  expect(warnings).toContain(
    `A stopped turn in session ${sessionId} did not end within 0.02 s; it was let go.`,
  );

  await say("Never mind");
  await idle();
  // Taken before the tool comes back, so that whatever its late output added would show as a
  // difference.
  const before = await lines();
  const count = events.length;
  comesBack.resolve();
  // Lets the callbacks of the resolved promise run first; without this the checks could pass too
  // early.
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
    // Never settles, so the run can't end by itself and its reply has to be stored by whoever lets
    // it go.
    await new Promise(() => {});
  };
  const { chat, say, sessionId, heard, lines, told } = await trialChat(deaf);
  await say("Hi");
  await heard("phase", 3);
  await chat.stop(sessionId);
  expect((await lines()).at(-1)).toBe("assistant text:Well (aborted)");
  // The arrays must also match in length, so a second "done" would fail here.
  expect(told("done")).toMatchObject([{ stopReason: "aborted" }]);
  expect(await chat.snapshot(sessionId)).toMatchObject({ phase: null, runStartedAt: null });
});

test("a message whose files take longer than the Stop is not stored behind the next one", async () => {
  const comesBack = Promise.withResolvers<void>();
  const runner = { call: () => comesBack.promise };
  const workspace = { id: "folder", root: "/home", runner };
  const folders = {
    ...scriptedServices.folders,
    forAttachments: async () => ({ workspace, scratch: true }),
  };
  const { chat, blobs, say, sessionId, idle, lines } = await trialChat(() => says("Hello"), {
    folders,
  });
  const { sha256: blob } = await blobs.putText("Notes");
  const attached = { type: "document" as const, mime: "text/plain", name: "notes.txt", blob };
  // Not awaited, since the Stop has to come while the files are still under way. The catch turns
  // the rejection into its text for the check at the end.
  const sent = chat.send(sessionId, [attached]).catch((error: Error) => error.message);
  await chat.stop(sessionId);
  await say("Never mind");
  await idle();
  // Only now, after the next message was answered: a message stored late would land behind it.
  comesBack.resolve();
  expect(await sent).toBe("The message was stopped.");
  expect(await lines()).toEqual([
    expect.stringContaining("text:Never mind"),
    "assistant text:Hello (end)",
  ]);
});

test("what a Stop breaks off before the model was asked is no error", async () => {
  const { promise: waits, resolve } = Promise.withResolvers<void>();
  // Calling resolve tells the test that the hook was reached. After that only the abort settles
  // the hook, by rejecting with the signal's reason.
  const beforeTurn: SessionHooks["beforeTurn"] = (_facts, signal) => {
    resolve();
    return new Promise((_, reject) =>
      signal.addEventListener("abort", () => reject(signal.reason)),
    );
  };
  const hooks = { forSession: async () => ({ ...noHooks, beforeTurn }) };
  const { chat, say, sessionId, lines, status } = await trialChat(() => [], { hooks });
  await say("Hi");
  await waits;
  await chat.stop(sessionId);
  // carryOut catches that rejection with the signal aborted and chooses "idle", so no error reply
  // follows.
  expect(await lines()).toEqual(["user text:Hi"]);
  expect(await status()).toBe("idle");
});

test("after a Stop nothing that waited starts by itself", async () => {
  const { chat, parts, say, sessionId, heard, requests, status } = await trialChat(endless);
  await say("Hi");
  await heard("part");
  await chat.queue(sessionId, [{ type: "text", text: "And then?" }]);
  const part = { type: "context" as const, text: "A sub-agent has finished." };
  parts.notices.add(sessionId, { part, wake: true });
  chat.startLoop(sessionId, "Check the mail", 60_000);
  await chat.stop(sessionId);
  expect(await chat.snapshot(sessionId)).toMatchObject({ outbox: [], runStartedAt: null });
  expect(await status()).toBe("idle");
  // Neither the queued message nor the notice with wake nor the loop has asked the model.
  expect(requests).toHaveLength(1);
  // The loop outlives the Stop, but hasn't run.
  expect((await chat.snapshot(sessionId)).tasks).toMatchObject([
    { status: "running", loop: { runs: 0, waiting: false } },
  ]);
});

test("a track's agent is stopped alone, and has ended when that is said", async () => {
  const { chat, parts, sessionId } = await trialChat(endless);
  const works = (childId: string) => {
    const stop = parts.subAgents.begin(childId);
    const ended = Promise.withResolvers<void>();
    // The work ends a moment after its abort, so stopTrack has to wait for the end and not just
    // for the signal.
    stop.signal.addEventListener("abort", () => setImmediate(ended.resolve));
    parts.subAgents.worksInBackground(sessionId, childId, ended.promise);
  };
  works("track");
  works("other");
  expect(chat.trackWorking(sessionId, "track")).toBe(true);
  await chat.stopTrack(sessionId, "track");
  const working = ["track", "other"].map((id) => chat.trackWorking(sessionId, id));
  expect(working).toEqual([false, true]);
});

test("when the backend ends, the model's notes are kept and the turn is marked as cut off", async () => {
  const { chat, parts, say, sessionId, heard, lines, status } = await trialChat(endless);
  await say("Hi");
  await heard("part");
  const part = { type: "context" as const, text: "A sub-agent has finished." };
  parts.notices.add(sessionId, { part, wake: true });
  await chat.stopAll();
  // The stopped run leaves "idle" behind, and stopAll writes "interrupted" over it afterwards.
  expect(await status()).toBe("interrupted");
  // Notices are delivered once the runs have ended, which puts the note behind the reply that was
  // cut off.
  expect((await lines()).at(-1)).toBe("user context:A sub-agent has finished.");
});
