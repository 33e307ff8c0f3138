/** How many calls a second one process answers another, and how many a bare socket would. */
import { fork } from "node:child_process";
import { once } from "node:events";
import { WebSocket } from "ws";

const rounds = 5;
export const perRound = 20_000;
/** Calls that wait at the same time, as they do when several windows are at work. */
const atOnce = 32;

export async function startServer(): Promise<string> {
  const child = fork(new URL(import.meta.resolve("@velmora/testkit/number-server")));
  const [{ port }] = await once(child, "message");
  return `ws://127.0.0.1:${port}`;
}

export async function connect(address: string): Promise<WebSocket> {
  const socket = new WebSocket(address);
  await once(socket, "open");
  return socket;
}

/** Keeps `atOnce` runs of the task going until a round is full; answers how many ran per second. */
export async function perSecond(task: () => Promise<unknown>): Promise<number> {
  let left = perRound;
  const started = performance.now();
  const line = async () => {
    while (left-- > 0) await task();
  };
  await Promise.all(Array.from({ length: atOnce }, line));
  return (perRound * 1000) / (performance.now() - started);
}

/** A bare socket's side of the same exchange: the frames of a call, told apart by their order. */
export function echoTask(socket: WebSocket): () => Promise<unknown> {
  const frame = '{"jsonrpc":"2.0","id":1000,"method":"numbers.double","params":{"value":21}}';
  const waiting: (() => void)[] = [];
  socket.on("message", () => waiting.shift()?.());
  return () =>
    new Promise<void>((resolve) => {
      waiting.push(resolve);
      socket.send(frame);
    });
}

/** The best of several rounds that take turns, so that a busy moment hits neither side alone. */
export async function bestOf(tasks: readonly (() => Promise<number>)[]): Promise<number[]> {
  const best = tasks.map(() => 0);
  for (let round = 0; round < rounds; round++)
    for (const [index, task] of tasks.entries())
      best[index] = Math.max(best[index] ?? 0, await task());
  return best;
}
