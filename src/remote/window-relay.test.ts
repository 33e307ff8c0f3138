/*
 * Tests the way between a window and the server, and how trouble on it is told. The first test
 * runs `createRelay` with a made-up port against a real socket server that goes down and comes
 * back. The second drives `ProblemReports` alone, with a variable as its clock.
 */
import type { Port } from "@velmora/protocol/channel";
import { expect, test, vi } from "vitest";
import type { WebSocket } from "ws";
import { ProblemReports } from "./problem-reports.ts";
import { trialSocketServer } from "./trial-socket-server.ts";
import { createRelay } from "./window-relay.ts";

const until = <Result>(check: () => Result) => vi.waitFor(check, 10_000);

/** A window's end of a port. */
function trialPort() {
  const got: unknown[] = [];
  const closed = Promise.withResolvers<void>();
  let say = (_message: unknown) => {};
  let leave = () => {};
  const port: Port = {
    post: (message) => void got.push(message),
    onMessage: (listener) => {
      say = (message) => listener(message, null);
      return () => {};
    },
    onClose: (listener) => {
      leave = listener;
      return () => {};
    },
    close: closed.resolve,
  };
  return {
    port,
    got,
    closed: closed.promise,
    // Looks `say` up at each call, because the relay's listener replaces it later; handing out
    // `say` itself would give the empty first function.
    say: (message: unknown) => say(message),
    leave: () => leave(),
  };
}

test("what a window says while the server is down arrives in order once it is back", async () => {
  const heard: unknown[] = [];
  const sockets: WebSocket[] = [];
  const server = await trialSocketServer((socket, { url, headers }) => {
    heard.push([url, headers.authorization, headers["x-velmora-device-id"]]);
    sockets.push(socket);
    socket.on("message", (data) => heard.push(JSON.parse(data.toString())));
  });
  // Down before the window is linked, so the first attempts must fail and its messages have to
  // wait.
  await server.goDown();
  const failures: number[] = [];
  const up = vi.fn();
  const failed = (count: number) => void failures.push(count);
  const relay = createRelay({ serverUrl: server.url, deviceId: "laptop", up, failed });
  const window = trialPort();
  relay.link(window.port, "token");
  window.say({ id: 1 });
  window.say({ id: 2 });
  await until(() => expect(failures).toEqual([1, 2]));
  await server.comeBack();
  const opening = ["/api/ws", "Bearer token", "laptop"];
  await until(() => expect(heard).toEqual([opening, { id: 1 }, { id: 2 }]));
  expect(up).toHaveBeenCalledOnce();

  const [socket] = sockets;
  socket?.send("no JSON");
  // A buffer goes out as a binary message. Neither it nor the broken text may reach the window,
  // and as messages keep their order, the third one's arrival shows that both were dropped.
  socket?.send(Buffer.from("{}"));
  socket?.send('{"id":1}');
  await until(() => expect(window.got).toEqual([{ id: 1 }]));
  socket?.close();
  await window.closed;
  const other = trialPort();
  // Without a token no authorization header is sent, which the last check sees as undefined.
  relay.link(other.port, undefined);
  await until(() => expect(sockets).toHaveLength(2));
  const ended = new Promise((resolve) => sockets[1]?.on("close", resolve));
  other.leave();
  await ended;
  expect(heard.at(-1)).toEqual(["/api/ws", undefined, "laptop"]);
});

test("a problem is looked into at the second failure, and told once until it is over", async () => {
  let time = 0;
  const told: unknown[] = [];
  const problem = { code: "ECONNREFUSED", message: "Refused." };
  const diagnose = vi.fn(async () => problem);
  const reports = new ProblemReports({
    diagnose,
    report: (each) => told.push(each),
    now: () => time,
  });
  reports.connected();
  await reports.failed(1);
  expect(diagnose).not.toHaveBeenCalled();
  // The second call finds the first still looking and returns, so one diagnosis serves both.
  await Promise.all([reports.failed(2), reports.failed(3)]);
  time = 14_999;
  await reports.failed(4);
  expect(diagnose).toHaveBeenCalledOnce();
  // The last look ended at 0, so 14,999 was still too soon and 15,000 is not. The same problem is
  // found again but not told again.
  time = 15_000;
  await reports.failed(5);
  expect(diagnose).toHaveBeenCalledTimes(2);
  expect(told).toEqual([problem]);
  reports.connected();
  reports.connected();
  expect(told).toEqual([problem, null]);

  time = 30_000;
  // This look starts, but `connected` comes before its result, which is then dropped.
  const late = reports.failed(2);
  reports.connected();
  await late;
  expect(told).toEqual([problem, null]);
});
