/*
 * Checks the client against a channel whose other end the test plays, and the real process channel
 * and the line splitter on their own. Messages are handed straight to the handlers that the client
 * registered, and timers are fake, so heartbeat and shutdown limits are reached by moving the
 * clock. The handshake takes id 1, so a test's first call has id 2.
 */
import { RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { LineSplitter } from "../line-splitter.ts";
import { type ChannelExit, type LineChannel, processChannel } from "./line-channel.ts";
import { RunnerClient } from "./runner-client.ts";

const INFO = { roots: ["/w"], home: "/home/p", os: "linux", shell: "/bin/bash", pathSep: "/" };

/** A link whose other end the test plays. */
class ScriptedChannel implements LineChannel {
  readonly sent: Record<string, unknown>[] = [];
  line = (_line: string) => {};
  activity = () => {};
  end = (_exit: ChannelExit) => {};
  /**
   * The executor runs at once and replaces the empty `end` with the resolver. This field must come
   * after `end`, whose own initial value would otherwise overwrite the resolver.
   */
  readonly closed = new Promise<ChannelExit>((resolve) => {
    this.end = resolve;
  });

  send(line: string) {
    this.sent.push(JSON.parse(line));
  }
  onLine(handler: (line: string) => void) {
    this.line = handler;
  }
  onActivity(handler: () => void) {
    this.activity = handler;
  }
  kill() {
    this.end({ code: null, signal: "SIGKILL" });
  }
  say(message: Record<string, unknown>) {
    this.line(JSON.stringify({ jsonrpc: "2.0", ...message }));
  }
  methods = () => this.sent.map(({ method }) => method);
}

async function connected() {
  const channel = new ScriptedChannel();
  const connecting = RunnerClient.connect(channel);
  // `connect` runs up to its first await before it returns, so the request with id 1 already waits
  // for this answer.
  channel.say({ id: 1, result: INFO });
  return { channel, client: await connecting };
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

describe("calls", () => {
  test("match their answers by id, and an answer with an error fails", async () => {
    const { channel, client } = await connected();
    expect(client.info).toEqual(INFO);
    const first = client.call("fs.stat", { path: "a" });
    const second = client.call("fs.stat", { path: "b" });
    channel.line("not JSON");
    // An id counts only as a number; the text "2" must not settle the call with id 2.
    channel.say({ id: "2", result: "of nobody" });
    channel.say({ id: 3, result: "b" });
    // With both a result and an error in the message, the error wins.
    channel.say({
      id: 2,
      result: "a",
      error: { code: -32000, message: "no", data: { code: "EIO" } },
    });
    await expect(first).rejects.toEqual(new RpcError(RunnerErrorCode.IO, "no", { code: "EIO" }));
    await expect(second).resolves.toBe("b");
  });

  test("are cancelled only while they wait", async () => {
    const { channel, client } = await connected();
    const answered = new AbortController();
    const waiting = new AbortController();
    const first = client.call("fs.stat", { path: "a" }, { signal: answered.signal });
    const second = client.call("fs.stat", { path: "b" }, { signal: waiting.signal });
    channel.say({ id: 2, result: "a" });
    // Call 2 has its answer and no longer listens to its signal, so this abort sends nothing.
    answered.abort();
    waiting.abort();
    await expect(first).resolves.toBe("a");
    await expect(second).rejects.toMatchObject({ code: RunnerErrorCode.Cancelled });
    // The signal is aborted beforehand, so the call fails without taking an id or reaching the
    // runner.
    const third = client.call("fs.stat", { path: "c" }, { signal: waiting.signal });
    await expect(third).rejects.toMatchObject({ code: RunnerErrorCode.Cancelled });
    // The first three messages are the handshake and the two `fs.stat` calls; just one
    // cancellation follows, for id 3.
    expect(channel.sent.slice(3)).toEqual([
      { jsonrpc: "2.0", method: "$/cancel", params: { id: 3 } },
    ]);
  });

  test("fail when the link ends, before `exited` completes, and afterwards", async () => {
    const { channel, client } = await connected();
    const order: string[] = [];
    // Both outcomes write into one list, which shows that the call fails before `exited`
    // completes.
    const call = client.call("fs.stat", { path: "a" }).catch((error) => order.push(error.message));
    channel.end({ code: 3, signal: null });
    expect(await client.exited).toEqual({ code: 3, signal: null });
    order.push("exited");
    await call;
    expect(order).toEqual(["Runner exited (code 3, signal null)", "exited"]);
    expect(client.alive).toBe(false);
    await expect(client.call("sys.ping", {})).rejects.toThrow("Runner is not running");
  });
});

describe("the heartbeat", () => {
  test("gives a silent runner up at the fifth beat", async () => {
    const { channel, client } = await connected();
    // The expectation is attached before the clock moves, so the rejection finds a handler when it
    // comes.
    const call = expect(client.call("fs.stat", { path: "a" })).rejects.toThrow(
      "The runner stopped answering; the connection to it was lost.",
    );
    // Pings go out at 10, 20, 30 and 40 seconds; the beat at 50 seconds finds four without a sign
    // of life and kills the channel.
    await vi.advanceTimersByTimeAsync(49_999);
    expect(client.alive).toBe(true);
    expect(channel.methods().filter((method) => method === "sys.ping")).toHaveLength(4);
    await vi.advanceTimersByTimeAsync(1);
    await call;
    expect(await client.exited).toEqual({ code: null, signal: "SIGKILL" });
  });

  test.each(["a broken line", "a part of a line"])("takes %s for a sign of life", async (sign) => {
    const { channel, client } = await connected();
    for (let beat = 0; beat < 10; beat++) {
      // With a sign every 15 seconds, one or two beats fall between two signs, so the count never
      // gets to four, though no ping is ever answered.
      await vi.advanceTimersByTimeAsync(15_000);
      if (sign === "a broken line") channel.line("{");
      else channel.activity();
    }
    expect(client.alive).toBe(true);
  });
});

test("shutdown kills a runner that ignores it", async () => {
  const { channel, client } = await connected();
  const exit = client.shutdown();
  await vi.advanceTimersByTimeAsync(2_999);
  // The first heartbeat is due only after ten seconds, so the shutdown request is still the last
  // message.
  expect([client.alive, channel.methods().at(-1)]).toEqual([true, "shutdown"]);
  await vi.advanceTimersByTimeAsync(1);
  expect(await exit).toEqual({ code: null, signal: "SIGKILL" });
});

test("a program that can't be started fails with the reason", async () => {
  const start = RunnerClient.spawn({ binaryPath: "/no/such/runner", roots: [] });
  // The system's own error has to come through, not the general one about a runner that exited.
  await expect(start).rejects.toMatchObject({ code: "ENOENT" });
});

test("a process channel carries lines both ways and tells the exit", async () => {
  const log: string[] = [];
  // The script prints its answer without a line end, so the last piece must be delivered when the
  // output closes.
  const channel = processChannel(
    "sh",
    ["-c", 'read line; printf "got $line"; echo oops >&2; exit 4'],
    {
      env: { PATH: process.env.PATH },
      onLog: (line) => log.push(line),
    },
  );
  const lines: string[] = [];
  channel.onLine((line) => lines.push(line));
  channel.send("hello");
  expect(await channel.closed).toEqual({ code: 4, signal: null });
  // Sending to an ended process must not throw.
  channel.send("too late");
  expect([lines, log]).toEqual([["got hello"], ["oops"]]);
});

test("lines end in any of the three ways, wherever the pieces are cut", () => {
  const source = "a\r\nb\rc\n\nd\u2028e\r\n\rlast";
  const expected = ["a", "b", "c", "", "d\u2028e", "", "last"];
  // Pieces of one character part every `\r\n`, which must still count as one line end.
  for (const size of [1, 2, 3, source.length]) {
    const lines: string[] = [];
    const splitter = new LineSplitter((line) => lines.push(line));
    for (let at = 0; at < source.length; at += size) splitter.push(source.slice(at, at + size));
    // "last" has no line end and comes out only here.
    splitter.end();
    expect(lines).toEqual(expected);
  }
});
