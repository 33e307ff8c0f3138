/** A backend with an account for each of many people: `server-for-several.ts FOLDER PEOPLE`. */
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { createBackend } from "@velmora/core/backend/create-backend";
import { clientTransport } from "@velmora/core/network/client-transport";
import { WebSocketServer } from "ws";

const [dataDir = "", people = ""] = process.argv.slice(2);
const backend = await createBackend({
  surface: "web",
  configDir: dataDir,
  dataDir,
  cipher: { encrypt: async (text) => text, decrypt: async (text) => text },
  env: {},
  logger: { info: () => {}, error: console.error },
});

const { accounts } = backend;
const client = { clientKind: "web" } as const;
/**
 * The local setup makes the first person, and the loop inserts the others: PEOPLE 3 adds Person 1
 * and Person 2. Without PEOPLE, Number("") is 0 and Person 0 stays alone.
 */
const tokens = [(await accounts.setupLocal("Person 0", client)).token];
while (tokens.length < Number(people)) {
  const name = `Person ${tokens.length}`;
  const user = accounts.insertUser({ username: name, name, role: "user", passwordHash: "" });
  tokens.push(accounts.startSession(user.id, client).token);
}

const server = new WebSocketServer({ host: "127.0.0.1", port: 0 });
server.on("connection", (socket, { headers }) => {
  const token = headers.authorization?.slice("Bearer ".length);
  const end = backend.connect(clientTransport(socket), { client, token });
  // connect gives back the function that ends the connection, so it runs once the socket has
  // closed.
  socket.once("close", end);
});
await once(server, "listening");
const { port } = server.address() as AddressInfo;
// Port 0 lets the system choose, so the address is known only after listening. `send` exists only
// in a process started with a message channel. The token at index 2 is that of Person 2.
process.send?.({ address: `ws://127.0.0.1:${port}`, tokens });
