/*
 * Runs a real WebSocket server on a free loopback port with two clients, and checks that only the
 * one that stops reading is cut off.
 */
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { WebSocket, WebSocketServer } from "ws";
import { endWhenSilent } from "./end-when-silent.ts";

test("a client that stops reading loses its connection, and no other does", async () => {
  const server = new WebSocketServer({ port: 0, host: "127.0.0.1" });
  onTestFinished(() => {
    for (const socket of server.clients) socket.terminate();
    server.close();
  });
  // Three ticks send pings and the fourth ends a client that answered none, after roughly 200 ms.
  server.on("connection", (socket) => endWhenSilent(socket, 50));
  await once(server, "listening");
  const address = `ws://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const reader = new WebSocket(address);
  const sleeper = new WebSocket(address);
  await Promise.all([once(reader, "open"), once(sleeper, "open")]);
  // A paused socket doesn't read the pings, so it sends no pongs.
  sleeper.pause();
  await expect.poll(() => server.clients.size).toBe(1);
  // Another ping shows that the reader is still served after the sleeper has gone.
  await once(reader, "ping");
  expect(reader.readyState).toBe(WebSocket.OPEN);
});
