/**
 * A relay for people who work together on their own computers, or lend each other providers:
 *
 *     npm run relay -- 0.0.0.0:8790 [FILE]
 *
 * Its rooms last over a restart in the file, by default `velmora-relay.json` in the home folder. It reads
 * nothing of what it carries, which both ends encrypt.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { RelayServer } from "./relay-server.ts";

const [place = "127.0.0.1:8790", roomsFile = join(homedir(), "velmora-relay.json")] =
  process.argv.slice(2);
const address = URL.parse(`http://${place}`);
if (!address) throw new Error(`Say where to listen, as in 0.0.0.0:8790, not ${place}.`);
const host = address.hostname.replace(/^\[|\]$/g, "");

const relay = await RelayServer.start(
  {},
  { address: host, port: Number(address.port || 80), roomsFile },
);
console.log(`The relay listens on ${relay.url}`);

for (const signal of ["SIGINT", "SIGTERM"] as const) {
  process.once(signal, async () => {
    await relay.close();
    process.exit(0);
  });
}
