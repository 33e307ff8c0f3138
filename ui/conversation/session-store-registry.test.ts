/*
 * Drives a `SessionStoreRegistry` against a made-up backend and fake timers, so that each test
 * decides when a snapshot arrives, which events come before it and how much time passes.
 * `trialRegistry` holds each `sessions.subscribe` open until `answer` or `refuse` settles the
 * oldest one, while events go straight to the handlers that the registry registered. The tests
 * then read the store of `s1` and the list of calls.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { SessionStoreRegistry } from "./session-store-registry.ts";
import { trialMessage, trialSnapshot } from "./trial-messages.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A backend whose answers the test gives one by one. */
function trialRegistry() {
  const calls: string[] = [];
  // Waiting subscriptions, oldest first. `refusals` runs parallel to it, so `answer` and `refuse`
  // each shift both; otherwise a later one would settle the wrong load.
  const answers: ((snapshot: ReturnType<typeof trialSnapshot>) => void)[] = [];
  const refusals: ((error: Error) => void)[] = [];
  const handlers = new Map<string, (payload: never) => void>();
  let reconnect = () => {};
  const rpc = {
    call: (name: string) => {
      calls.push(name);
      // Other calls resolve at once: `artifacts.list` gets an empty list, and the release calls
      // get the promise whose `catch` the registry uses.
      if (name !== "sessions.subscribe") return Promise.resolve([]);
      const { promise, resolve, reject } = Promise.withResolvers<unknown>();
      answers.push(resolve);
      refusals.push(reject);
      return promise;
    },
    on: (name: string, handler: (payload: never) => void) => {
      handlers.set(name, handler);
      return () => {};
    },
  };
  const registry = new SessionStoreRegistry({
    rpc: () => rpc as never,
    onReconnect: (listener) => {
      reconnect = listener;
    },
  });
  const tell = (name: string, payload: unknown) => handlers.get(name)?.(payload as never);
  const event = (seq: number, runEvent: RunEvent) =>
    tell("session.event", { sessionId: "s1", seq, event: runEvent });
  const answer = async (snapshot = trialSnapshot()) => {
    answers.shift()?.(snapshot);
    refusals.shift();
    // Lets the promise chain run on through the artifact list to the state change, without moving
    // the clock.
    await vi.advanceTimersByTimeAsync(0);
  };
  const refuse = async (error: Error) => {
    answers.shift();
    refusals.shift()?.(error);
    await vi.advanceTimersByTimeAsync(0);
  };
  const state = () => registry.store("s1").getState();
  // `reconnect` is wrapped because the registry sets it only when it opens its first conversation;
  // passed directly, it would stay the empty function.
  return { registry, calls, event, tell, answer, refuse, state, reconnect: () => reconnect() };
}

const title = (value: string): RunEvent => ({ type: "title", title: value });
const subscriptions = (calls: string[]) => calls.filter((name) => name === "sessions.subscribe");

test("events that arrive while a conversation loads follow its snapshot, each once", async () => {
  const { registry, event, answer, state } = trialRegistry();
  registry.retain("s1");
  event(4, title("already part of the snapshot"));
  event(5, title("new"));
  expect(state().status).toBe("loading");
  // The snapshot counts up to 4, so the buffered 4 is skipped and 5 is applied.
  await answer(trialSnapshot({ seq: 4 }));
  expect(state()).toMatchObject({ status: "ready", seq: 5, session: { title: "new" } });

  event(7, title("newer"));
  event(6, title("late"));
  expect(state()).toMatchObject({ seq: 7, session: { title: "newer" } });
  // `host_away` has no place in the count: it applies in spite of its 1, and `seq` stays 7.
  event(1, { type: "host_away", away: true });
  expect(state()).toMatchObject({ seq: 7, hostAway: true });
});

test("what the events can't tell is loaded again, one load at a time", async () => {
  const { registry, calls, event, answer, state, reconnect } = trialRegistry();
  registry.retain("s1");
  await answer(trialSnapshot({ messages: [trialMessage({ id: "a" })] }));

  event(5, { type: "branch" });
  // This and the reconnection fall into the load that `branch` began, so they only mark it to run
  // again.
  event(5, { type: "resync" });
  reconnect();
  expect(subscriptions(calls)).toHaveLength(2);
  // Its snapshot may be older than the reconnection: another one is asked for.
  await answer(trialSnapshot({ seq: 1 }));
  expect(state().seq).toBe(4);
  event(2, title("after the restart"));
  await answer(trialSnapshot({ seq: 1 }));
  // A loaded snapshot replaces the state even when its number is lower: `seq` goes from 4 to the
  // snapshot's 1 plus the buffered event, which makes 2.
  expect(state()).toMatchObject({ seq: 2, session: { title: "after the restart" } });
  expect(subscriptions(calls)).toHaveLength(3);

  event(3, { type: "message", message: trialMessage({ id: "x", parentId: "unknown" }) });
  expect(subscriptions(calls)).toHaveLength(3);
});

test("a failed load says why, and the next one mends it", async () => {
  const { registry, tell, answer, refuse, state } = trialRegistry();
  registry.retain("s1");
  await refuse(new Error("Not found."));
  expect(state()).toMatchObject({ status: "error", error: "Not found." });
  // Not awaited yet, since the load can't end before `answer` settles it.
  const loaded = registry.reload("s1");
  await answer();
  await loaded;
  expect(state()).toMatchObject({ status: "ready", error: null });
  tell("sessions.removed", { id: "s1" });
  expect(state().error).toBe("This conversation was deleted.");
});

test("a conversation is let go of a while after its last view, a temporary one soon", async () => {
  const { registry, calls, answer } = trialRegistry();
  registry.retain("s1");
  registry.retain("s1");
  await answer();
  registry.release("s1");
  registry.release("s1");
  // One second short of the 30, so `retain` still cancels the timer.
  vi.advanceTimersByTime(29_000);
  registry.retain("s1");
  vi.advanceTimersByTime(60_000);
  expect(calls).not.toContain("sessions.unsubscribe");
  registry.release("s1");
  vi.advanceTimersByTime(30_000);
  expect(calls).toContain("sessions.unsubscribe");

  const { session } = trialSnapshot();
  registry.retain("s1");
  await answer(trialSnapshot({ session: { ...session, temporary: "private" } }));
  registry.release("s1");
  vi.advanceTimersByTime(1000);
  expect(calls).toContain("sessions.leave");

  registry.retain("s1");
  registry.release("s1");
  const before = calls.length;
  registry.clear();
  vi.advanceTimersByTime(60_000);
  expect(calls).toHaveLength(before);
});
