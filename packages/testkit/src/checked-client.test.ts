/*
 * Tests the transports between real neighbours and the client that checks shapes. The first test
 * starts the number server as a worker thread and as a child process, hides both behind one small
 * interface, and puts them through the same calls, events and sudden death. The second stays
 * within one process: its handler returns whatever note the call carries, so the test itself
 * chooses which shapes the client must judge.
 */
import { fork } from "node:child_process";
import { once } from "node:events";
import { MessageChannel, Worker } from "node:worker_threads";
import type { MessageTransport } from "@velmora/protocol/rpc/jsonrpc";
import { portTransport } from "@velmora/protocol/rpc/port-transport";
import { serveRpc } from "@velmora/protocol/rpc/serve-rpc";
import { socketTransport } from "@velmora/protocol/rpc/socket-transport";
import { expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { z } from "zod";
import { checkedClient } from "./checked-client.ts";
import { joinNumbers } from "./number-contract.ts";
import { transportPair } from "./transport-pair.ts";

const program = new URL("./number-server.ts", import.meta.url);

/** Another thread or process at work, the way to it, and how it dies. */
interface Neighbour {
  readonly transport: MessageTransport;
  kill(): void;
}

async function thread(): Promise<Neighbour> {
  const { port1, port2 } = new MessageChannel();
  // A port can't be copied to another thread, so it must stand in the transfer list too; with
  // `workerData` alone the constructor would throw.
  const worker = new Worker(program, { workerData: port2, transferList: [port2] });
  return { transport: portTransport(port1), kill: () => void worker.terminate() };
}

async function childProcess(): Promise<Neighbour> {
  const child = fork(program);
  // The child's first message names its port, so the test needs no fixed one and can't connect
  // before it knows where.
  const [{ port }] = await once(child, "message");
  const socket = new WebSocket(`ws://127.0.0.1:${port}`);
  await once(socket, "open");
  return { transport: socketTransport(socket), kill: () => void child.kill("SIGKILL") };
}

test.each([
  ["threads over a message port", thread],
  ["processes over a WebSocket", childProcess],
])("two %s call each other until one dies", async (_name, start) => {
  const { transport, kill } = await start();
  const other = joinNumbers(transport);
  const counted: number[] = [];
  other.on("numbers.counted", ({ value }) => counted.push(value));

  // All three calls go out before an answer is awaited, so each answer has to find its own call;
  // values come back doubled, 3 as 6.
  const answers = [1, 2, 3].map((value) => other.call("numbers.askBack", { value }));
  expect(await Promise.all(answers)).toEqual([{ value: 2 }, { value: 4 }, { value: 6 }]);
  // This side's own refusal, after it went there and back.
  await expect(other.call("numbers.askBack", { value: -1 })).rejects.toMatchObject({
    message: "Only numbers from 0 on.",
    data: { code: "negative" },
  });
  await other.call("numbers.count", { value: 3 });
  expect(counted).toEqual([1, 2, 3]);

  // This call has to be still open when the other side dies, because its rejection is what shows
  // that the loss was noticed.
  const never = other.call("numbers.never", {});
  kill();
  await expect(never).rejects.toThrow("Connection closed");
});

test("answers and events of a wrong shape don't pass", async () => {
  const Note = z.object({ text: z.string(), tags: z.array(z.string()).default(() => []) });
  const contract = {
    procedures: { "notes.get": { input: z.object({ note: z.unknown() }), output: Note } },
    events: { "notes.changed": Note },
  };
  const { client: near, server: far } = transportPair();
  const server = serveRpc({
    contract,
    transport: far,
    context: {},
    handlers: { "notes.get": ({ note }) => note as z.infer<typeof Note> },
  });
  const wrongEvent = vi.fn();
  const client = checkedClient(contract, near, wrongEvent);
  const right = { text: "hi", tags: ["a"] };
  await expect(client.call("notes.get", { note: right })).resolves.toEqual(right);
  server.emit("notes.changed", right);

  // The first note fails the schema itself. The other two parse well and differ only from the
  // parsed value: `tags` was filled in by its default, `password` was dropped.
  const wrong: [note: object, problem: RegExp][] = [
    [{ text: 5, tags: [] }, /expected string/],
    [{ text: "hi" }, /tags is missing/],
    [{ ...right, password: "hunter2" }, /password isn’t declared/],
  ];
  for (const [note, problem] of wrong) {
    await expect(client.call("notes.get", { note })).rejects.toThrow(problem);
    server.emit("notes.changed", note as typeof right);
  }
  // No call waits for an event, so the test polls. Three reports must come, one for each wrong
  // note, and none for the right event sent earlier.
  await vi.waitFor(() => expect(wrongEvent).toHaveBeenCalledTimes(wrong.length));
  for (const [index, [, problem]] of wrong.entries())
    expect(wrongEvent.mock.calls[index]?.[0].message).toMatch(problem);
});
