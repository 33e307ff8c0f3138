/*
 * Checks that many ports can share one line, first with a real child process and a real worker
 * that send bytes back doubled, then within this process. The first test runs the same program
 * both ways and stops it at the end, which has to close the ports too. The second uses a line in
 * memory to pin down order, buffering and closing.
 */
import { fork } from "node:child_process";
import { setImmediate as nextTurn } from "node:timers/promises";
import { Worker } from "node:worker_threads";
import { expect, test } from "vitest";
import { channelOver, type Line, type Port } from "./channel.ts";
import { processLine, workerLine } from "./channel-lines.ts";

const program = new URL(import.meta.resolve("@velmora/testkit/doubling-program"));

const startProcess = () => {
  const child = fork(program, { serialization: "advanced" });
  return { channel: channelOver(processLine(child)), stop: () => child.kill() };
};
const startWorker = () => {
  const worker = new Worker(program);
  return { channel: channelOver(workerLine(worker)), stop: () => worker.terminate() };
};

const nextMessage = (port: Port) =>
  new Promise((resolve) => {
    const stop = port.onMessage((message) => {
      stop();
      resolve(message);
    });
  });
const closed = (port: Port) => new Promise<void>((resolve) => port.onClose(resolve));

/** Two ends of one line within this process. */
function linePair(): [Line, Line] {
  // One list of listeners for each end: end(0, 1) listens in list 0 and sends into list 1, whose
  // listeners run before send returns.
  const listeners: ((frame: unknown) => void)[][] = [[], []];
  const end = (mine: number, other: number): Line => ({
    send: (frame) => {
      for (const listener of listeners[other] ?? []) listener(frame);
    },
    onFrame: (listener) => void listeners[mine]?.push(listener),
    onClose: () => {},
  });
  return [end(0, 1), end(1, 0)];
}

test.each([
  ["process", startProcess],
  ["worker", startWorker],
])("bytes cross to a %s on ports of their own, until it ends", async (_name, start) => {
  const { channel, stop } = start();
  const port = channel.postWithPort("a port");
  port.post(Uint8Array.of(1, 2));
  channel.post(Uint8Array.of(3));
  expect(await nextMessage(port)).toEqual(Uint8Array.of(2, 4));
  // This answer may arrive while the port's is still awaited; the channel keeps it until its first
  // listener is added here.
  expect(await nextMessage(channel)).toEqual(Uint8Array.of(6));
  void stop();
  await Promise.all([closed(port), closed(channel)]);
});

test("a port keeps what came before its first listener, and hears of its end once", async () => {
  const [near, far] = linePair();
  const here = channelOver(near);
  const there = channelOver(far);
  const arrived = new Promise<Port | null>((resolve) => {
    there.onMessage((_message, port) => resolve(port));
  });
  const port = here.postWithPort("connect");
  port.post("early");
  const otherEnd = await arrived;
  const heard: unknown[] = [];
  otherEnd?.onMessage((message) => heard.push(message));
  otherEnd?.onClose(() => heard.push("closed"));
  await nextTurn();
  port.post("late");
  port.close();
  // Posting on a closed port does nothing, so this must not show up below.
  port.post("too late");
  expect(heard).toEqual(["early", "late", "closed"]);
});
