/*
 * Checks when `Loops` sends its prompts, how loops wait in a busy session, and how they end. Fake
 * timers drive the schedule, and each send is recorded as the prompt with its run number. Loops
 * share a real `BackgroundTasks`, through which the tests read their state and stop one of them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BackgroundTasks } from "../sub-agents/background-tasks.ts";
import { LoopLimitError, Loops } from "./loops.ts";

const MINUTE = 60_000;

let busy: boolean;
let sent: string[];
let tasks: BackgroundTasks;
let loops: Loops;
beforeEach(() => {
  // The clock starts at 0, so an expected `nextAt` is simply a multiple of the interval. It has to
  // be faked before a loop is started.
  vi.useFakeTimers({ now: 0 });
  busy = false;
  sent = [];
  tasks = new BackgroundTasks({ changed: () => {}, stopAgent: async () => {} });
  loops = new Loops({
    tasks,
    // Reads the variable at each call, so a test can make the session busy or idle after `loops`
    // is built.
    busy: () => busy,
    send: (_sessionId, { prompt, run }) => sent.push(`${prompt} ${run}`),
  });
});
afterEach(() => vi.useRealTimers());

const schedules = () => tasks.list("s").map(({ status, loop }) => ({ status, ...loop }));

test("a loop sends at once and then at its interval, which has a lower bound", () => {
  expect(loops.start("s", "check", 10_000)).toMatchObject({ intervalMs: MINUTE });
  expect(sent).toEqual(["check 1"]);
  vi.advanceTimersByTime(2 * MINUTE);
  expect(sent).toEqual(["check 1", "check 2", "check 3"]);
  expect(schedules()).toMatchObject([{ runs: 3, nextAt: 3 * MINUTE, waiting: false }]);
});

test("loops that come due in a busy session wait, and one goes once it is idle", () => {
  busy = true;
  loops.start("s", "a", MINUTE);
  loops.start("s", "b", MINUTE);
  expect(schedules()).toMatchObject([{ waiting: true }, { waiting: true }]);
  expect(loops.idle("s")).toBe(false);
  busy = false;
  expect(loops.idle("s")).toBe(true);
  // One call to `idle` sends one prompt only; "b" is still waiting, which is what `stopped` then
  // drops.
  expect(sent).toEqual(["a 1"]);

  // After the person's Stop, nothing that was due is sent late.
  loops.stopped("s");
  expect(loops.idle("s")).toBe(false);
  vi.advanceTimersByTime(MINUTE);
  // Run numbers count sends, not due times: "b" never got its first one out, so it now goes as run
  // 1.
  expect(sent).toEqual(["a 1", "a 2", "b 1"]);
});

test("loops are stopped by number or id, in the list of tasks, or all at once", async () => {
  const [first, , third] = ["a", "b", "c", "d"].map((prompt) => loops.start("s", prompt, MINUTE));
  expect(loops.stop("s", "2")).toBe(1);
  // The id is also accepted without the `loop:` prefix that the task id carries.
  expect(loops.stop("s", third?.taskId.replace("loop:", "") ?? "")).toBe(1);
  await tasks.stop("s", first?.taskId ?? "");
  expect(loops.list("s")).toMatchObject([{ prompt: "d" }]);
  expect(loops.stop("s", null)).toBe(1);
  expect(new Set(schedules().map(({ status, nextAt }) => `${status} ${nextAt}`))).toEqual(
    new Set(["stopped null"]),
  );
  // A stopped loop must leave no timer behind, or it would still fire later.
  expect(vi.getTimerCount()).toBe(0);
});

test("a loop ends after 500 sends or seven days", () => {
  loops.start("s", "often", MINUTE);
  loops.start("s", "seldom", 24 * 60 * MINUTE);
  // The first send is at minute 0, so the 500th comes at minute 499. The daily loop sends on days
  // 0 to 6, which makes 7, and is over by day 7.
  vi.advanceTimersByTime(8 * 24 * 60 * MINUTE);
  expect(sent.filter((text) => text.startsWith("often")).at(-1)).toBe("often 500");
  expect(sent.at(-1)).toBe("seldom 7");
  expect(schedules()).toMatchObject([
    { status: "done", runs: 500, nextAt: null },
    { status: "done", runs: 7, nextAt: null },
  ]);
});

test("a session has at most 5 loops, a person 20", () => {
  // Four sessions with five loops each bring "me" to exactly 20, with every one of these sessions
  // full.
  for (const session of ["a", "b", "c", "d"]) {
    for (let count = 0; count < 5; count++) loops.start(session, "x", MINUTE, "me");
  }
  const refused = (sessionId: string, owner: string | null) => () =>
    loops.start(sessionId, "x", MINUTE, owner);
  // Another owner has none yet, so this can only be the session's limit; session "e" is empty, so
  // there it is the person's.
  expect(refused("a", "other")).toThrow("This session already has 5 loops running");
  expect(refused("e", "me")).toThrow("You already have 20 loops running across your sessions");
  expect(refused("e", "me")).toThrow(LoopLimitError);
  expect(refused("e", "other")).not.toThrow();
  expect(refused("f", null)).not.toThrow();
});
