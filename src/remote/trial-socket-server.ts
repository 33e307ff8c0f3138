/*
 * Runs a WebSocket server on the loopback address that a test can take down and bring back under
 * the same URL.
 */
import { once } from "node:events";
import type { IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { onTestFinished } from "vitest";
import { type WebSocket, WebSocketServer } from "ws";

/** For tests: a server that takes WebSockets, until the test ends or it goes down. */
export async function trialSocketServer(
  onSocket: (socket: WebSocket, request: IncomingMessage) => void,
) {
  const listen = async (port: number) => {
    const server = new WebSocketServer({ host: "127.0.0.1", port });
    server.on("connection", onSocket);
    await once(server, "listening");
    return server;
  };
  // Port 0 lets the system choose a free one, which `comeBack` then uses again.
  let server = await listen(0);
  const { port } = server.address() as AddressInfo;
  const goDown = async () => {
    // Closing the server doesn't end its open sockets, and "close" would wait for them.
    for (const socket of server.clients) socket.terminate();
    server.close();
    await once(server, "close");
  };
  onTestFinished(() => void goDown());
  return {
    url: `http://127.0.0.1:${port}`,
    goDown,
    comeBack: async () => {
      server = await listen(port);
    },
  };
}
