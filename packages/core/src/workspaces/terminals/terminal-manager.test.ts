/*
 * Runs the terminal manager against a runner whose far side is faked inside the test. The
 * manager's calls go through a real RunnerClient as JSON lines, the fake answers them at once, and
 * output or exits are pushed back over the same line. What the manager tells its windows gathers
 * in one list, which the tests compare whole. Fake timers drive the waiting and the retries, and
 * each test begins after the prompt has been shown, so two characters are already counted.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { RunnerClient } from "../runner-client.ts";
import type { Workspace } from "../workspace.ts";
import { TerminalManager } from "./terminal-manager.ts";

const KEPT = 262_144;
const size = { cols: 80, rows: 24 };
const closed = "This terminal is closed.";

/** A terminal that Ada opened in a window, on a machine that prints what the test says. */
async function start() {
  const calls: string[] = [];
  const lost = Promise.withResolvers<never>();
  // Does nothing until the client hands over its listener in onLine.
  let receive = (_line: string) => {};
  const tell = (message: object) => receive(JSON.stringify(message));
  const print = (text: string | Buffer) => {
    const b64 = Buffer.from(text).toString("base64");
    tell({ method: "pty.data", params: { ptyId: "pty", b64 } });
  };
  const exit = (code: number) => tell({ method: "pty.exit", params: { ptyId: "pty", code } });
  const runner = await RunnerClient.connect({
    // Answers before send returns, with the same result for each method. The prompt therefore
    // arrives before open has continued past its await, which makes the manager hold it as early
    // output.
    send: (line) => {
      const { id, method } = JSON.parse(line);
      calls.push(method);
      tell({ id, result: { ptyId: "pty" } });
      // The first output often comes together with the answer.
      if (method === "pty.open") print("$ ");
    },
    onLine: (listener) => {
      receive = listener;
    },
    closed: lost.promise,
    kill: () => {},
  });
  const folder: Workspace = {
    ...{ id: "project", kind: "local", host: null, deviceId: null, trusted: true, runner },
    ...{ root: "/p", home: "/h", os: "linux", shell: "sh", pathSep: "/" },
    shellFor: async () => "shell",
  };
  // Has to come before the terminal is opened, so that the manager's expiry and retry timers are
  // fake ones.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Drops what was called while connecting, so the lists in the tests start at pty.open.
  calls.length = 0;

  const shown: string[] = [];
  // Both sets are asked anew at each check, so a test can change a window's state midway.
  const slow = new Set<string>();
  const gone = new Set<string>();
  const terminals = new TerminalManager<string>({
    data: (owner, _id, text) => shown.push(`${owner}: ${text}`),
    exit: (owner, _id, code) => shown.push(`${owner} ended: ${code}`),
    isThere: (owner) => !gone.has(owner),
    isBehind: (owner) => slow.has(owner),
  });
  const id = await terminals.open("window", "ada", folder, size);
  // Taking the entries out also empties the list, so the tests see only what comes later.
  expect(shown.splice(0)).toEqual(["window: $ "]);
  return { lost, terminals, id, folder, print, exit, calls, shown, slow, gone };
}

// Positions count characters, not bytes: the prompt is 2, the two halves of "é" add one to make 3,
// and "!" makes 4.
test("a window that comes back gets exactly what it missed", async () => {
  const { terminals, id, print, exit, shown } = await start();
  const [half, rest] = [Buffer.from("é").subarray(0, 1), Buffer.from("é").subarray(1)];
  print(half);
  terminals.detachAll("window");
  print(rest);
  expect(() => terminals.attach("thief", "bob", id, 0)).toThrow(closed);
  expect(terminals.attach("window 2", "ada", id, 2)).toEqual({ data: "é", truncated: false });
  // A position beyond the 3 characters written is lowered to 3, so nothing is missed. The terminal
  // now belongs to window 3, which is why window 2 may no longer write.
  expect(terminals.attach("window 3", "ada", id, 9)).toEqual({ data: "", truncated: false });
  await expect(terminals.write("window 2", id, "ls")).rejects.toThrow(closed);
  print("!");
  terminals.detachAll("window 3");
  print("x".repeat(KEPT * 3));
  // Of the three times KEPT characters missed since 4, just the last KEPT come back. The count
  // then stands at 4 + KEPT, leaving out what was never sent.
  const { data, truncated } = terminals.attach("window", "ada", id, 4);
  expect([data.length, truncated]).toEqual([KEPT, true]);
  // From here on, the window has counted what it got.
  expect(terminals.attach("window", "ada", id, 4 + KEPT).data).toBe("");
  exit(0);
  expect(shown).toEqual(["window 3: !", "window ended: 0"]);
  expect(() => terminals.attach("window", "ada", id, 0)).toThrow(closed);
});

test("a terminal that nobody comes back to is closed after five minutes", async () => {
  const { terminals, id, folder, calls, gone } = await start();
  terminals.detachAll("window");
  vi.advanceTimersByTime(299_000);
  // Coming back one second before the limit stops the expiry for good, so the ten minutes that
  // follow close nothing. The next detach starts a full wait again.
  terminals.attach("window", "ada", id, 0);
  vi.advanceTimersByTime(600_000);
  terminals.detachAll("window");
  expect(calls).toEqual(["pty.open"]);
  vi.advanceTimersByTime(300_000);
  expect(calls).toEqual(["pty.open", "pty.close"]);
  expect(() => terminals.attach("window", "ada", id, 0)).toThrow(closed);

  // The owner vanishes while the terminal is opening. The pty exists by then, so it has to be
  // closed before open rejects.
  gone.add("window");
  await expect(terminals.open("window", "ada", folder, size)).rejects.toThrow(closed);
  expect(calls.slice(2)).toEqual(["pty.open", "pty.close"]);
});

test("a window that can’t keep up gets the end of the output once it can", async () => {
  const { terminals, id, print, shown, slow } = await start();
  slow.add("window");
  // The first print sets a retry timer, and while that is pending the later prints are just
  // stored.
  for (let count = 0; count < 10; count++) print("x".repeat(KEPT));
  print("end");
  vi.advanceTimersByTime(1_000);
  expect(shown).toEqual([]);
  slow.clear();
  vi.advanceTimersByTime(1_000);
  // The whole backlog comes as one message of KEPT characters, with "end" as its last three.
  expect(shown).toEqual([`window: ${"x".repeat(KEPT - 3)}end`]);
  print("$ ");
  expect(shown[1]).toBe("window: $ ");
  expect(terminals.attach("window", "ada", id, 2 + KEPT)).toEqual({ data: "$ ", truncated: false });
});

test("a lost machine ends its terminals", async () => {
  const { lost, shown } = await start();
  // The end of the connection becomes an exit without a code. It passes through promises, hence
  // the waiting.
  lost.resolve({ code: 1, error: "gone" } as never);
  await vi.waitFor(() => expect(shown).toEqual(["window ended: null"]));
});
