/** Does what once held everybody up, on a server's socket: `worst-person.ts ADDRESS TOKEN`. */
import { once } from "node:events";
import { contract } from "@velmora/protocol/rpc/contract";
import { createRpcClient } from "@velmora/protocol/rpc/rpc-client";
import { socketTransport } from "@velmora/protocol/rpc/socket-transport";
import { WebSocket } from "ws";

/**
 * Opens one signed-in WebSocket, sends six costly calls over it at once, waits until all have
 * settled and exits. It prints no results.
 */
const [address = "", token] = process.argv.slice(2);
const socket = new WebSocket(address, { headers: { authorization: `Bearer ${token}` } });
await once(socket, "open");
const person = createRpcClient(contract, socketTransport(socket));

const words = Array.from({ length: 20_000 }, (_, place) => `w${place}`).join(" ");
/**
 * Base64 makes 44,739,244 characters of the 32 MiB.
 */
const dataBase64 = Buffer.alloc(32 * 1024 * 1024, "abc").toString("base64");
// With Promise.all, the first refused call would end the script before the others had finished.
await Promise.allSettled([
  ...["a ".repeat(200), words, "a", "w"].map((query) =>
    person.call("sessions.list", { query, limit: 500 }),
  ),
  person.call("prefs.set", { path: Array(100_000).fill("deep"), value: 1 }),
  person.call("files.upload", { name: "a.txt", mime: "text/plain", dataBase64 }),
]);
// The open socket would otherwise keep the process running.
process.exit();
