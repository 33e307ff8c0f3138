/*
 * Sets up both ends of a shared session for tests. trialHost starts a relay, a scripted model
 * server and a web backend that is pointed at both, and returns a guest function tied to that
 * relay. Each guest has one key and can connect several times; a connection gives the test the
 * calls, the events heard and whether the channel has closed. Cleanup is registered with
 * onTestFinished, so trialHost and connect have to be called while a test is running.
 */
import { parseInviteFragment } from "@velmora/protocol/coop";
import { CoopContract, type CoopHello, type CoopWelcome } from "@velmora/protocol/coop-contract";
import type { EventName, EventPayload } from "@velmora/protocol/rpc/jsonrpc";
import { PeerContract } from "@velmora/protocol/rpc/peer-contract";
import { serveRpc } from "@velmora/protocol/rpc/serve-rpc";
import { checkedClient } from "@velmora/testkit/checked-client";
import { quietSideRequests, type Rule } from "@velmora/testkit/model-server/script";
import { RelayServer } from "@velmora/testkit/relay-server/relay-server";
import { onTestFinished, vi } from "vitest";
import { keyIdOf } from "../../coop/lanes/key-id.ts";
import { lanes } from "../../coop/lanes/lanes.ts";
import { trialServer } from "../../providers/trial-server.ts";
import { encodeKey, generateStaticKey } from "../../relay/noise/static-key.ts";
import { relayTransport } from "../../relay/relay-transport.ts";
import type { BackendPlatform } from "../backend-platform.ts";
import { trialBackend } from "../handlers/trial-backend.ts";

type Payload<Name extends EventName<typeof CoopContract>> = EventPayload<typeof CoopContract, Name>;

/** For tests: a server with a scripted model, whose sessions people join over a scripted relay. */
export async function trialHost(rules: readonly Rule[], platform: Partial<BackendPlatform> = {}) {
  const relay = await RelayServer.start({ participants: 8 });
  onTestFinished(() => relay.close());
  // The rules for side requests come first, ahead of those that the test passes in.
  const models = await trialServer({ rules: [...quietSideRequests, ...rules] });
  const env = { ...process.env, VELMORA_COOP_RELAY: relay.url };
  // The platform is spread last, so a test that passes its own env replaces this one entirely,
  // relay address included.
  const backend = await trialBackend({ surface: "web", env, ...platform });
  const { settings, providers } = backend.services;
  const type = "openai-compatible";
  const provider = { id: "ours", type, name: "Ours", baseUrl: models.url(type) };
  // The provider is written to the settings first, because the sync that follows is what makes the
  // providers service take it up.
  await settings.set("global", ["providers"], [provider]);
  await providers.syncWithSettings();
  return { ...backend, relay, models, guest: (name: string) => trialGuest(relay, name) };
}

/** Somebody's computer elsewhere, which says only what the test lets it say. */
function trialGuest(relay: RelayServer, name: string) {
  // Made once per guest and not per connection, so keyId and participantId stay the same when the
  // guest connects again.
  const key = generateStaticKey();
  const transport = relayTransport({ deviceKey: async () => key });
  const keyId = keyIdOf(encodeKey(key.publicKey));
  const about = { name, avatar: null, models: "host", model: null, version: "1" } as const;

  /** Gets in with an invite link, or with the secret that the guest got when they were let in. */
  const connect = async (invite: string, secret?: string) => {
    const link = parseInviteFragment(invite);
    if (!link) throw new Error("That isn’t an invite.");
    // A member's secret takes the place of the link's, but the room still comes from the link, so
    // coming back needs the invite as well.
    const room = { relayUrl: relay.url, roomId: link.roomId, secret: secret ?? link.secret };
    const channel = await transport.join({ ...room, name, version: "1" });
    onTestFinished(() => channel.close());
    let isClosed = false;
    channel.onClose(() => {
      isClosed = true;
    });
    const { coop, peer } = lanes(channel);
    const client = checkedClient(CoopContract, coop);
    // The host can call the guest too, over the peer lane. This guest answers that it has no MCP
    // servers.
    const handlers = { "mcp.list": () => [] };
    serveRpc({ contract: PeerContract, handlers, transport: peer, context: {} });
    const hear = <Name extends EventName<typeof CoopContract>>(event: Name) => {
      // The array is returned at once and keeps filling, so tests can look at it again later.
      // Events from before the call to hear aren't in it.
      const heard: Payload<Name>[] = [];
      client.on(event, (payload) => heard.push(payload));
      return heard;
    };
    // isClosed is handed out as a function, because a copied boolean would stay false after the
    // channel closes.
    return {
      ...{ call: client.call, hear, channel, isClosed: () => isClosed },
      hello: (hello: Partial<CoopHello> = {}): Promise<CoopWelcome> =>
        client.call("coop.hello", { ...about, ...hello }),
    };
  };
  return { keyId, participantId: `peer:${keyId}`, connect };
}

/**
 * Runs the check every 5 ms until it stops throwing, for 20 seconds at most. A check that merely
 * returns false counts as passed, so it should contain an expect.
 */
export const until = <Result>(check: () => Result) =>
  vi.waitFor(check, { timeout: 20_000, interval: 5 });
