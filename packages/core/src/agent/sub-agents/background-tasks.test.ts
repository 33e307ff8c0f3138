/*
 * Tests BackgroundTasks against a scripted runner and a fake clock. A test changes the entries in
 * commands and moves the clock on, and the runner answers reads from those entries; reads, killed
 * and shown record what the class asked for and announced. beforeEach sets all of this anew, so
 * each test starts with an empty list at time 1000.
 */
import type { BackgroundTask } from "@velmora/protocol/domain";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BackgroundTasks } from "./background-tasks.ts";

/** What each command has put out, and the exit code of the ones that ended; null while they run. */
let commands: Map<string, { output: string; exitCode: number | null }>;
let reads: unknown[];
const runner = {
  call: async (method: string, params: unknown) => {
    const { execId, sinceOffset = 0 } = params as { execId: string; sinceOffset?: number };
    const command = commands.get(execId);
    // Deleting a command from the map makes its next read reject, which the class takes for a
    // stopped command.
    if (!command) throw new Error("The runner started anew.");
    // push answers the new length, so this records the id and yields true in one expression.
    if (method === "shell.kill") return { killed: killed.push(execId) > 0 };
    reads.push([execId, sinceOffset]);
    const { output, exitCode } = command;
    const answer = { truncated: false, running: exitCode === null, exitCode };
    // The offset is the full length, so a read from there gets only what came later: after "12345"
    // it is 5.
    return { ...answer, output: output.slice(sinceOffset), offset: output.length };
  },
};

let killed: unknown[];
let shown: BackgroundTask[];
const changed = vi.fn((_sessionId: string, list: BackgroundTask[]) => {
  shown = list;
});
const stopAgent = vi.fn(async () => {});
let tasks: BackgroundTasks;
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000 });
  vi.clearAllMocks();
  commands = new Map();
  reads = [];
  killed = [];
  shown = [];
  tasks = new BackgroundTasks({ changed, stopAgent });
});
afterEach(() => vi.useRealTimers());

function startCommand(execId: string, output = "") {
  const command = { output, exitCode: null as number | null };
  commands.set(execId, command);
  tasks.addCommand("s", { runner }, { execId, command: `run ${execId}` });
  return command;
}
const outcomes = () => tasks.list("s").map(({ id, status, exitCode }) => [id, status, exitCode]);

test("running commands are looked after until each has ended", async () => {
  const good = startCommand("good", "12345");
  const bad = startCommand("bad");
  startCommand("lost");
  commands.delete("lost");
  expect(tasks.runningWork()).toBe(3);
  // The async variant also lets the promises of each check settle. Checks fall at 3000 and 5000:
  // the first loses "lost", and the second sees the two exit codes set below.
  await vi.advanceTimersByTimeAsync(2_000);
  good.output += "6";
  good.exitCode = 0;
  bad.exitCode = 3;
  await vi.advanceTimersByTimeAsync(2_000);

  expect(outcomes()).toEqual([
    ["good", "done", 0],
    ["bad", "failed", 3],
    ["lost", "stopped", null],
  ]);
  expect(shown[0]).toMatchObject({ title: "run good", startedAt: 1_000, endedAt: 5_000 });
  // Each check asks only for what is new.
  expect(reads.filter((read) => String(read).startsWith("good"))).toEqual([
    ["good", 0],
    ["good", 5],
  ]);
  // This check finds nothing running and clears the interval.
  await vi.advanceTimersByTimeAsync(2_000);
  expect(vi.getTimerCount()).toBe(0);
});

test("a command's output can be read, and the command stopped", async () => {
  startCommand("a", "hello");
  expect(await tasks.output("s", "a", 3)).toMatchObject({ output: "lo", offset: 5, running: true });
  await tasks.stop("s", "a");
  await tasks.stop("s", "a");
  expect(outcomes()).toEqual([["a", "stopped", null]]);
  // The runner still says that the command runs, as its exitCode is null; the ended task is what
  // makes running false.
  expect(await tasks.output("s", "a", 0)).toMatchObject({ output: "hello", running: false });

  const agent = tasks.addAgent("s", { childSessionId: "child", description: "Look" });
  await tasks.stop("s", agent);
  expect(stopAgent).toHaveBeenCalledWith("child");
  // stopAgent is a mock that ends nothing, so the task counts as running until endAgent is called.
  expect(tasks.running("s")).toBe(1);
  tasks.endAgent("s", agent, "stopped");
  expect(tasks.running("s")).toBe(0);
  await expect(tasks.output("s", agent, 0)).rejects.toThrow("There is no such background command.");
  await expect(tasks.stop("s", "b")).rejects.toThrow("There is no such background task.");
});

test("nothing goes on of a session that is deleted", async () => {
  startCommand("ended").exitCode = 0;
  startCommand("running");
  await vi.advanceTimersByTimeAsync(2_000);
  tasks.forget("s");
  expect(killed).toEqual(["running"]);
  expect(tasks.list("s")).toEqual([]);
});

test("only the latest ended tasks stay, and running ones always", () => {
  const add = (name: string) => tasks.addAgent("s", { childSessionId: name, description: name });
  add("running");
  const ids = Array.from({ length: 22 }, (_, index) => add(`${index}`));
  for (const id of ids) tasks.endAgent("s", id, "done");
  // Ending tasks drops none of them; this add trims the 22 ended ones to 20. "0" and "1" go, and
  // 20 plus the two running ones make 22.
  add("last");
  const kept = tasks.list("s").map(({ title }) => title);
  expect([kept.length, ...kept.slice(0, 2)]).toEqual([22, "running", "2"]);

  tasks.clearFinished("s");
  expect(shown.map(({ title }) => title)).toEqual(["running", "last"]);
  changed.mockClear();
  tasks.clearFinished("s");
  expect(changed).not.toHaveBeenCalled();
});
