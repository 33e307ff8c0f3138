import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";

/** A port that nothing listens on, for what can't choose one itself. */
export async function freePort(): Promise<number> {
  const server = createServer().listen();
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  server.close();
  return port;
}
