/*
 * Runs events through applySessionEvent and checks the state that comes out. The tests share one
 * conversation, a question `q` with its answer `a`, and `after` applies events to a state in
 * order, so each test reads as a short history. They cover a streamed reply, branches, what lasts
 * only as long as a run, and reactions and typing.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { expect, test } from "vitest";
import { applySessionEvent } from "./apply-session-event.ts";
import { type SessionState, sessionStateFromSnapshot } from "./session-state.ts";
import { call, text, trialMessage, trialSnapshot } from "./trial-messages.ts";

const question = trialMessage({ id: "q", role: "user", parts: [text("Why?")] });
const answer = trialMessage({ id: "a", parentId: "q", parts: [text("Because.")] });
const start = sessionStateFromSnapshot(trialSnapshot({ messages: [question, answer] }), []);
/**
 * The given state isn't changed, so a test can go on from the same one several times.
 */
const after = (state: SessionState, ...events: RunEvent[]) =>
  events.reduce(applySessionEvent, state);

test("a reply builds up piece by piece, and leaves other messages as they are", () => {
  // A stopReason of null marks a reply still being written, which makes it the streaming message.
  const reply = trialMessage({ id: "r", parentId: "a", stopReason: null });
  // The phase is set here to show that the reply's first part clears it.
  const written = after(
    { ...start, phase: "thinking" },
    { type: "message", message: reply },
    { type: "part", messageId: "r", index: 0, part: text("") },
    { type: "delta", messageId: "r", index: 0, kind: "text", text: "Dou" },
    { type: "delta", messageId: "r", index: 0, kind: "text", text: "gh" },
    { type: "part", messageId: "r", index: 1, part: call("c1", "Read") },
    { type: "delta", messageId: "r", index: 1, kind: "tool_input", text: '{"path":' },
    // Nothing that names what isn't there does harm.
    { type: "part", messageId: "r", index: 9, part: text("far away") },
    { type: "delta", messageId: "gone", index: 0, kind: "text", text: "lost" },
  );
  // The deltas add up in the part: "" with "Dou" and "gh" gives "Dough". Index 9 lies beyond the
  // two parts and is dropped.
  expect(written.messages.at(-1)?.parts).toEqual([text("Dough"), call("c1", "Read")]);
  expect(written).toMatchObject({
    streamingMessageId: "r",
    phase: null,
    toolInputs: { "r:1": '{"path":' },
  });
  // Checks identity, not just equal content: a view that compares by reference then has nothing to
  // draw again.
  expect(written.messages[1]).toBe(answer);

  const done = after(written, {
    type: "done",
    messageId: "r",
    usage: null,
    stopReason: null,
    error: null,
  });
  // The event brought null, and "end" takes its place.
  expect(done.messages.at(-1)?.stopReason).toBe("end");
  expect(done.streamingMessageId).toBeNull();
  // A retried reply comes again, emptied.
  expect(after(written, { type: "message", message: reply }).toolInputs).toEqual({});
});

test("a message beside another cuts the branch, and both know of each other", () => {
  // Its parent is q, and the place after q is held by a, so a is cut off and b goes there.
  const again = trialMessage({ id: "b", parentId: "q" });
  const branched = after(start, { type: "message", message: again });
  expect(branched.messages).toEqual([question, again]);
  expect(branched.siblings).toEqual({ a: ["a", "b"], b: ["a", "b"] });

  // A message without a parent goes to the very start, so the whole conversation gives way and q
  // becomes its sibling.
  const edited = trialMessage({ id: "q2", role: "user" });
  const restarted = after(start, { type: "message", message: edited });
  expect(restarted.messages).toEqual([edited]);
  expect(restarted.siblings).toEqual({ q: ["q", "q2"], q2: ["q", "q2"] });
});

test("a run's state ends with it", () => {
  // The output adds up to 29,999 + 2 = 30,001 characters, one over the limit, so the oldest one is
  // cut.
  const running = after(
    start,
    { type: "status", status: "running", runStartedAt: 7 },
    { type: "phase", phase: "retrying", retryAttempt: 3 },
    { type: "tool_output", messageId: "a", callId: "c1", text: "x".repeat(29_999) },
    { type: "tool_output", messageId: "a", callId: "c1", text: "yz" },
  );
  expect(running).toMatchObject({ runStartedAt: 7, retryAttempt: 3 });
  expect(running.toolOutput.c1).toHaveLength(30_000);
  // Waiting still belongs to the run, so 7 stays although this event brings no start time.
  expect(after(running, { type: "status", status: "waiting" }).runStartedAt).toBe(7);
  expect(after(running, { type: "phase", phase: "thinking" }).retryAttempt).toBeUndefined();
  expect(after(running, { type: "status", status: "idle" })).toMatchObject({
    runStartedAt: null,
    phase: null,
    session: { status: "idle" },
  });
  // The results of the calls are now a message, so the live output is no longer kept.
  const results = trialMessage({ id: "t", role: "tool", parentId: "a" });
  expect(after(running, { type: "message", message: results }).toolOutput).toEqual({});
});

test("company: reactions move to the end when touched, and who has sent no longer types", () => {
  const react = (participantId: string, emoji: string, on = true) =>
    ({ type: "reaction", messageId: "a", participantId, emoji, on }) as const;
  const reacted = after(start, react("ada", "👍"), react("ben", "👍"), react("ben", "🎉"));
  // Ben's 👍 stays when Ada takes hers back, but the change moves that emoji behind 🎉.
  expect(after(reacted, react("ada", "👍", false)).reactions?.a).toEqual([
    { emoji: "🎉", participants: ["ben"] },
    { emoji: "👍", participants: ["ben"] },
  ]);

  // An outbox item by ada counts as sent, so only ben is left typing until his own message comes.
  const typing = after(
    start,
    { type: "typing", participantId: "ada" },
    { type: "typing", participantId: "ben" },
    { type: "outbox", items: [{ id: "o", parts: [], author: "ada" }] },
  );
  expect(Object.keys(typing.typing ?? {})).toEqual(["ben"]);
  const sent = trialMessage({ id: "m", role: "user", parentId: "a", author: "ben" });
  expect(after(typing, { type: "message", message: sent }).typing).toEqual({});
});
