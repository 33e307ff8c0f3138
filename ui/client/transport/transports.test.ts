/*
 * Runs the WebSocket transport against real local servers and the side panel transport against a
 * fake extension runtime. Both tests record what the transport tells in one log, so they check the
 * order of events as well as their content. A smaller test covers how the socket address follows
 * from the page's.
 */
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test, vi } from "vitest";
import { WebSocketServer } from "ws";
import type { ExtensionApi } from "../platform.ts";
import type { RpcTransport } from "./rpc-transport.ts";
import { panelArtifactBase, SidePanelTransport } from "./side-panel-transport.ts";
import { WebSocketTransport, webSocketAddress } from "./web-socket-transport.ts";

/** Everything that a transport tells, in order. */
function logOf(transport: RpcTransport): unknown[] {
  const log: unknown[] = [];
  transport.onMessage((message) => log.push(message));
  transport.onClose(() => log.push("closed"));
  transport.onStatus((up) => log.push(up ? "up" : "down"));
  transport.onReconnect(() => log.push("reconnected"));
  return log;
}

const note = (method: string) => ({ jsonrpc: "2.0", method }) as const;

/**
 * Port 0 lets the system pick a free port; passing an earlier server's port lets a second one take
 * over the same address.
 */
async function listen(port = 0) {
  const server = new WebSocketServer({ port, host: "127.0.0.1" });
  const received: string[] = [];
  server.on("connection", (socket) => socket.on("message", (data) => received.push(`${data}`)));
  await once(server, "listening");
  const close = () => {
    // Ends the open connections as well, so that the client notices the loss.
    for (const socket of server.clients) socket.terminate();
    server.close();
  };
  onTestFinished(close);
  return { server, received, close, port: (server.address() as AddressInfo).port };
}

test("a socket that is lost comes back, and what was said meanwhile goes out first", async () => {
  const first = await listen();
  const transport = new WebSocketTransport(`ws://127.0.0.1:${first.port}/`);
  onTestFinished(() => transport.close());
  const log = logOf(transport);
  // Said before the socket is open, so this goes through the queue.
  transport.send(note("early"));
  await vi.waitFor(() => expect(first.received).toEqual([JSON.stringify(note("early"))]));
  for (const socket of first.server.clients) {
    // Text that can't be parsed is dropped: only the second message may reach the log.
    socket.send("no JSON");
    socket.send(JSON.stringify(note("hello")));
  }
  await vi.waitFor(() => expect(log).toEqual(["up", note("hello")]));

  first.close();
  // Tries that fail tell the status again, but not a second end.
  await vi.waitFor(() => expect(log.slice(2, 5)).toEqual(["closed", "down", "down"]));
  transport.send(note("one"));
  transport.send(note("two"));
  const second = await listen(first.port);
  // The wait is longer than the default because the delay between tries doubles from 250 ms.
  // "reconnected" is told after the queue has been sent, so "three" can only follow "one" and
  // "two".
  await vi.waitFor(() => expect(log.at(-1)).toBe("reconnected"), 5_000);
  transport.send(note("three"));
  await vi.waitFor(() =>
    expect(second.received).toEqual(["one", "two", "three"].map((m) => JSON.stringify(note(m)))),
  );
});

// The call path is resolved against the page's folder, so "/app/" stays, the fragment goes, and
// https leads to wss.
test.each([
  ["https://velmora.example/app/#/code/1", "wss://velmora.example/app/api/ws"],
  ["http://192.168.1.20:7340/", "ws://192.168.1.20:7340/api/ws"],
])("the page %s calls %s", (page, address) => {
  expect(webSocketAddress(page)).toBe(address);
});

test("the side panel follows what the extension says of the desktop app", () => {
  const sent: unknown[] = [];
  const listeners: ((message: unknown) => void)[] = [];
  const runtime: ExtensionApi["runtime"] = {
    connect: () => ({
      postMessage: (message) => sent.push(message),
      onMessage: { addListener: (listener) => listeners.push(listener) },
      onDisconnect: { addListener: () => {} },
    }),
  };
  const transport = new SidePanelTransport({ runtime });
  const log = logOf(transport);
  // The transport connects in its constructor, so its message listener is already the first in the
  // list.
  const tell = (message: unknown) => listeners[0]?.(message);

  transport.send(note("early"));
  // Being offline before any link tells nothing: neither "closed" nor "down" is logged, and the
  // early message goes on waiting.
  tell({ state: "offline" });
  expect([sent, log]).toEqual([[], []]);
  tell({ state: "open", artifacts: "http://127.0.0.1:4000/" });
  expect(sent).toEqual([{ rpc: note("early") }]);
  expect(panelArtifactBase()).toBe("http://127.0.0.1:4000/");
  tell({ rpc: note("hello") });
  tell({ state: "offline" });
  tell({ state: "open" });
  const tooOld = "models.list isn't available from the browser's side panel";
  // This refusal is not passed on as a message; it takes the link down, which gives the last
  // "closed" and "down" in the log.
  tell({ rpc: { jsonrpc: "2.0", id: 1, error: { code: -32601, message: tooOld } } });
  expect(log).toEqual([
    "up",
    note("hello"),
    "closed",
    "down",
    "up",
    "reconnected",
    "closed",
    "down",
  ]);
});
