/*
 * Checks how the broker queues a session's questions, shows them and ends them, on a fake clock
 * that starts at 1,000 ms. Before a test, a fresh broker is set up whose callback notes each
 * change in `shown` and keeps the current question in `open`, where the tests find the id to
 * answer with. Showing a question takes asynchronous steps, so the tests let waiting promises run
 * before they look at either.
 */
import type { PendingInteraction } from "@velmora/protocol/interactions";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type AskOptions, InteractionBroker } from "./interactions.ts";

const question = (callId: string) => ({ callId, questions: [] });
const skipped = { answers: {} };
const yes = { answers: { "Go on?": "Yes" } };

/** Every change of a session's open question, as call ids; null where none is open. */
let shown: (string | null)[];
let open: PendingInteraction | null;
let broker: InteractionBroker;
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000 });
  shown = [];
  open = null;
  broker = new InteractionBroker({
    pendingChanged: async (_sessionId, pending) => {
      open = pending;
      const payload = pending?.payload as { callId: string } | undefined;
      shown.push(payload?.callId ?? null);
    },
  });
});
afterEach(() => vi.useRealTimers());

const ask = (callId: string, signal = new AbortController().signal, options?: AskOptions) =>
  broker.ask("s", "question", question(callId), signal, skipped, options);
/**
 * Moves the clock by nothing but lets waiting promise callbacks run, so the queue gets to its next
 * question without a timeout coming nearer.
 */
const settled = () => vi.advanceTimersByTimeAsync(0);

test("questions of a session are shown one after the other, and answered once", async () => {
  const [first, second] = [ask("1"), ask("2")];
  await settled();
  const { id = "" } = open ?? {};
  expect(shown).toEqual(["1"]);
  expect(broker.respond("another", id, yes)).toBe(false);
  // A `behavior` field marks a permission answer, so the broker refuses it here and leaves the
  // question open for the next line.
  expect(broker.respond("s", id, { behavior: "allow" })).toBe(false);
  expect(broker.respond("s", id, yes)).toBe(true);
  expect(broker.respond("s", id, yes)).toBe(false);
  expect(await first).toEqual(yes);

  await settled();
  expect(shown).toEqual(["1", null, "2"]);
  expect(broker.respond("s", id, yes)).toBe(false);
  expect(broker.respond("s", open?.id ?? "", yes)).toBe(true);
  expect(await second).toEqual(yes);
  expect(broker.asking("s")).toBe(false);
});

test("a question ends without an answer when the run stops, in time or when its person leaves", async () => {
  const stop = new AbortController();
  const stopped = ask("stopped", stop.signal);
  // Waits behind the first with the same signal, which is already aborted when its turn comes: it
  // answers `skipped` and its id never gets into `shown`.
  const neverShown = ask("never shown", stop.signal);
  const late = ask("late", undefined, { timeoutMs: 300_000 });
  const guests = ask("guest's", undefined, { approver: "guest" });
  await settled();
  stop.abort();
  expect(await Promise.all([stopped, neverShown])).toEqual([skipped, skipped]);

  // Its time begins when it is shown.
  await settled();
  // The fake clock still stands at 1,000 here, so 1,000 + 300,000 gives 301,000.
  expect(open).toMatchObject({ payload: question("late"), expiresAt: 301_000 });
  await vi.advanceTimersByTimeAsync(300_000);
  expect(await late).toEqual(skipped);

  await settled();
  expect(broker.pendingOf("s", open?.id ?? "")).toEqual({ approver: "guest" });
  broker.denyFor("s", "another");
  expect(broker.openApprover("s")).toBe("guest");
  broker.denyFor("s", "guest");
  expect(await guests).toEqual(skipped);
  expect(shown).toEqual(["stopped", null, "late", null, "guest's", null]);
  expect(broker.openApprover("s")).toBeUndefined();
});

test("a question that can't be shown fails alone, and an answer may come while it is being shown", async () => {
  let fail = true;
  broker = new InteractionBroker({
    pendingChanged: async (sessionId, pending) => {
      if (pending && fail) throw new Error("disk full");
      // Answers before `ask` has begun to wait, which works because the question is registered
      // first and its promise keeps the answer.
      if (pending) broker.respond(sessionId, pending.id, yes);
    },
  });
  await expect(ask("1")).rejects.toThrow("disk full");
  expect(broker.asking("s")).toBe(false);
  fail = false;
  expect(await ask("2")).toEqual(yes);
});
