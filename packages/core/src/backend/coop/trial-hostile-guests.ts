/**
 * A program that does to a shared session's host what strangers and guests could:
 * `trial-hostile-guests.ts RELAY INVITE FILE`. It says "knocking" when somebody has to let it in, and
 * "done" when all was tried.
 */
import { parseInviteFragment } from "@velmora/protocol/coop";
import { CoopContract } from "@velmora/protocol/coop-contract";
import { createRpcClient } from "@velmora/protocol/rpc/rpc-client";
import { WebSocket } from "ws";
import { lanes } from "../../coop/lanes/lanes.ts";
import { generateStaticKey } from "../../relay/noise/static-key.ts";
import { socketUrl } from "../../relay/relay-protocol.ts";
import { relayTransport } from "../../relay/relay-transport.ts";

const [relayUrl = "", invite = "", sha256 = ""] = process.argv.slice(2);
const { roomId = "", secret = "" } = parseInviteFragment(invite) ?? {};

const join = async (name: string) => {
  const key = generateStaticKey();
  const transport = relayTransport({ deviceKey: async () => key });
  return transport.join({ relayUrl, roomId, secret, name, version: "1" });
};

// Some 60 KB on the wire, and 60 MB of JSON with millions of values.
const zeros = Array(30_000_000).fill(0);
const stranger = await join("Stranger");
for (let time = 0; time < 3; time++) await stranger.send(zeros).catch(() => {});

const guest = await join("Guest");
const client = createRpcClient(CoopContract, lanes(guest).coop);
const admitted = new Promise((resolve) => client.on("admitted", resolve));
await client.call("coop.hello", {
  ...{ name: "Guest", avatar: null, models: "host", model: null, version: "1" },
});
process.send?.("knocking");
await admitted;
guest.letIn();
await guest.send(zeros).catch(() => {});
const files = Array.from({ length: 100 }, () => client.call("blob.get", { sha256 }));
await Promise.race(files);

// They know the room, and never say a word.
for (let place = 0; place < 3; place++) new WebSocket(socketUrl(relayUrl, roomId, "guest"));
process.send?.("done");
