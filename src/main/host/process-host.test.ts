/*
 * Drives a ProcessHost by hand, with fake children and a clock that moves when the test says so.
 * The trial host records each child, each wait, each offered socket and each change of the
 * problem. A test speaks as the child through says and ends, then checks what was posted back, so
 * that starts, restarts and requests run without a real process or real time.
 */
import { Socket } from "node:net";
import type { Connection, LinkProblem } from "@velmora/protocol/connection";
import { expect, test } from "vitest";
import type { PageSocket } from "../../runtime/window/window-ports.ts";
import { trialWindow } from "../trial-window.ts";
import type { HostedChild } from "./child-program.ts";
import { ProcessHost } from "./process-host.ts";

/** A child that does what the test says, and the time that it takes the host to start the next one. */
function trialHost(connection: Connection | null = { mode: "local" }) {
  const children: ReturnType<typeof trialChild>[] = [];
  const waits: number[] = [];
  const offers: ((socket: PageSocket) => void)[] = [];
  const problems: (LinkProblem | null)[] = [];
  // Replaced by each sleep, so it ends the latest one; the returned object calls it through a
  // function to reach the current value.
  let passTime = () => {};
  const host = new ProcessHost({
    connection: () => connection,
    token: () => "t1",
    start: () => {
      const child = trialChild();
      children.push(child);
      return child;
    },
    // Gives one outcome of each sort: a failure, a text, and an object that has to be turned into
    // JSON.
    answer: async ({ op }) => {
      if (op === "decrypt") throw new Error("Locked.");
      return op === "encrypt" ? "secret" : { done: true };
    },
    // push returns the new length, so the first offer gets the address ending in 1.
    offerSocket: (taken) => `ws://port/${offers.push(taken)}`,
    ready: () => {},
    problemChanged: (problem) => problems.push(problem),
    coopAwake: () => {},
    trusted: () => {},
    clock: {
      sleep: (ms, signal) => {
        waits.push(ms);
        // An abort resolves the sleep as well, so a cancelled wait doesn't stay pending.
        return new Promise((resolve) => {
          passTime = resolve;
          signal?.addEventListener("abort", () => resolve());
        });
      },
    },
  });
  return { host, children, waits, offers, problems, passTime: () => passTime() };
}

function trialChild() {
  // Does nothing until the host registers its listener, which it does within start.
  let receive: (message: unknown) => void = () => {};
  const ended = Promise.withResolvers<number | null>();
  const posted: unknown[] = [];
  const channel = {
    post: (message: unknown) => posted.push(message),
    // Records the message alone; the socket and its facts are left out of the comparison.
    postWithSocket: (message: unknown) => posted.push(message),
    onMessage: (listener: typeof receive) => {
      receive = listener;
      return () => {};
    },
  } as unknown as HostedChild["channel"];
  return {
    channel,
    posted,
    ended: ended.promise,
    says: (message: unknown) => receive(message),
    kill: () => ended.resolve(null),
    ends: async (code: number) => {
      ended.resolve(code);
      // Lets the host's reaction to the exit run before the test goes on.
      await new Promise(setImmediate);
    },
  };
}

test("a window gets its port once the backend is ready, after the token", () => {
  const { host, children, offers } = trialHost();
  const window = trialWindow();
  host.start();
  // Asked for twice before the backend is ready, yet the window gets one port, since the host
  // keeps waiting windows in a set.
  host.connect(window);
  host.connect(window);
  expect(window.sent).toEqual([]);
  const [child] = children;
  child?.says({ kind: "ready" });
  expect(window.sent).toEqual([["backend-port", "ws://port/1"]]);
  // The page takes its socket. Not until then does the host post the connect message, so the token
  // message comes first.
  offers[0]?.({ socket: new Socket(), headers: {}, head: Buffer.of() });
  expect(child?.posted).toEqual([
    { kind: "token", token: "t1" },
    { kind: "connect", token: "t1" },
  ]);
});

test("a backend that doesn't start is tried ever more slowly, and the windows know why", async () => {
  const { host, children, waits, problems, passTime } = trialHost();
  host.start();
  // The child's own reason is kept: the exits that follow find a not-started problem and don't
  // replace it, hence the single entry in problems.
  children[0]?.says({ kind: "failed", message: "The disk is full." });
  for (let tries = 0; tries < 8; tries++) {
    await children.at(-1)?.ends(1);
    passTime();
    await new Promise(setImmediate);
  }
  // The wait is 500 times 2 to the power of failures less one. The seventh would be 32,000 and is
  // cut to 30,000.
  expect(waits).toEqual([500, 1000, 2000, 4000, 8000, 16_000, 30_000, 30_000]);
  expect(problems).toEqual([{ code: "not-started", message: "The disk is full." }]);
  expect(host.problem).toMatchObject({ message: "The disk is full." });
  children.at(-1)?.says({ kind: "ready" });
  expect(host.problem).toBeNull();
  // One that worked is back at once.
  await children.at(-1)?.ends(1);
  // Being ready set the count of failures back to 0, so the wait is the shortest again.
  expect(waits.at(-1)).toBe(500);
});

test("choosing anew ends the wait for a restart, and starts one process only", async () => {
  const { host, children, passTime } = trialHost();
  host.start();
  await children[0]?.ends(1);
  await host.stop();
  host.start();
  // The wait that stop cancelled runs out now, and must not start another child.
  passTime();
  await new Promise(setImmediate);
  // A child is running, so this start does nothing.
  host.start();
  expect(children).toHaveLength(2);
  const stopped = host.stop();
  // The shutdown is posted before stop first awaits, so it can be checked at once. This child was
  // never ready and so got no token.
  expect(children[1]?.posted).toEqual([{ kind: "shutdown" }]);
  // An exit with code 1 would lead to a restart, but stop had already let go of this child.
  await children[1]?.ends(1);
  await stopped;
  expect(children).toHaveLength(2);
});

test("reads end with the backend, and questions are always answered", async () => {
  const { host, children } = trialHost();
  expect(await host.readBlob("a")).toBeNull();
  host.start();
  const [child] = children;
  child?.says({ kind: "ready" });
  const [read, lost] = [host.readBlob("a", "bytes=0-1"), host.readBlob("b")];
  // The first message, left out here, is the token. A read without a range has no such key.
  expect(child?.posted.slice(1)).toEqual([
    { kind: "blob", id: 1, sha256: "a", range: "bytes=0-1" },
    { kind: "blob", id: 2, sha256: "b" },
  ]);
  const bytes = new Uint8Array([1, 2]);
  child?.says({ kind: "blob", id: 1, found: true, bytes, mime: "image/png", size: 9 });
  expect(await read).toEqual({ bytes, mime: "image/png", size: 9 });

  child?.posted.splice(0);
  child?.says({ kind: "req", id: 1, op: "encrypt", value: "x" });
  child?.says({ kind: "req", id: 2, op: "decrypt", value: "x" });
  child?.says({ kind: "req", id: 3, op: "browser", method: "status", params: {} });
  // Answers are posted after an await, so the list is polled. Texts go back as they are, other
  // values as JSON.
  await expect
    .poll(() => child?.posted)
    .toEqual([
      { kind: "res", id: 1, ok: true, value: "secret" },
      { kind: "res", id: 2, ok: false, error: "Locked." },
      { kind: "res", id: 3, ok: true, value: '{"done":true}' },
    ]);
  // The second read was never answered; the end of the child settles it with null.
  await child?.ends(1);
  expect(await lost).toBeNull();
});
