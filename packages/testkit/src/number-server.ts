/**
 * Serves the number contract: as a thread over the port that it was given, as a process over WebSockets at a
 * free port that it tells its parent. The address /echo returns every frame as it came.
 */
import { isMainThread, workerData } from "node:worker_threads";
import { portTransport } from "@velmora/protocol/rpc/port-transport";
import { socketTransport } from "@velmora/protocol/rpc/socket-transport";
import { WebSocketServer } from "ws";
import { joinNumbers } from "./number-contract.ts";

if (!isMainThread) {
  joinNumbers(portTransport(workerData));
} else {
  const server = new WebSocketServer({ host: "127.0.0.1", port: 0 });
  server.on("connection", (socket, request) => {
    if (request.url === "/echo")
      socket.on("message", (data) => socket.send(data, { binary: false }));
    else joinNumbers(socketTransport(socket));
  });
  server.on("listening", () => process.send?.(server.address()));
  process.on("disconnect", () => process.exit());
}
