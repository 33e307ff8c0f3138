/*
 * Sets up a relay, one room and one key for a test, and hands out functions that open real hosts
 * and guests in that room. Both sides share the key by default, so they can meet without further
 * options. Everything that is opened registers its own closing with the running test, so this must
 * be called from inside one. The helpers at the end turn a subscription into a promise for its
 * next event.
 */
import type { RelayLimits } from "@velmora/testkit/relay-server/relay-limits";
import { RelayServer } from "@velmora/testkit/relay-server/relay-server";
import { onTestFinished } from "vitest";
import { type GuestChannel, joinRoom } from "./guest-channel.ts";
import { type HostRoom, openHostRoom } from "./host-room.ts";
import type { HostRoomOptions } from "./host-room-options.ts";
import type { JoinRoomOptions } from "./join-room-options.ts";
import { generateStaticKey } from "./noise/static-key.ts";
import type { Peer } from "./peer.ts";
import { createRoom } from "./relay-rooms.ts";

/** A room at a scripted relay, for real hosts and guests that try again at once. */
export async function trialRelay(limits: Partial<RelayLimits> = {}) {
  const relay = await RelayServer.start(limits);
  onTestFinished(() => relay.close());
  const room = await createRoom(relay.url);
  // A fixed 10 ms between attempts replaces the growing, random waits, which keeps reconnect tests
  // short.
  const place = { relayUrl: relay.url, roomId: room.roomId, timing: { backoff: () => 10 } };
  const psk = new Uint8Array(32).fill(1);
  return {
    relay,
    room,
    psk,
    async host(options: Partial<HostRoomOptions> = {}): Promise<HostRoom> {
      const staticKey = generateStaticKey();
      const { hostToken } = room;
      // The options come last, so a test can replace any default, even the key list or the timing.
      const host = await openHostRoom({ ...place, hostToken, staticKey, psks: [psk], ...options });
      onTestFinished(() => host.close());
      return host;
    },
    async join(options: Partial<JoinRoomOptions> = {}): Promise<GuestChannel> {
      const staticKey = generateStaticKey();
      const hello = { name: "Ada", version: "1" };
      const guest = await joinRoom({ ...place, staticKey, psk, hello, ...options });
      onTestFinished(() => guest.close());
      return guest;
    },
  };
}

export const nextPeer = (host: HostRoom): Promise<Peer> => next((tell) => host.onPeer(tell));

/** What an `on…` tells next. */
export function next<Event>(
  subscribe: (listener: (event: Event) => void) => () => void,
): Promise<Event> {
  // Ends the subscription before it resolves, so later events are ignored. The listener must not
  // be called while `subscribe` still runs, as `end` has no value until it returns.
  return new Promise((resolve) => {
    const end = subscribe((event) => {
      end();
      resolve(event);
    });
  });
}
