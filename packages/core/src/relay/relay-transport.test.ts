/*
 * Drives one host and one guest through the ports of relayTransport against a scripted relay. The
 * guest joins by the invite, both sides move to a member secret, and a dropped connection then
 * forces a second handshake. Being removed and being refused come last, as they need the invite to
 * be withdrawn.
 */
import { expect, test } from "vitest";
import type { PeerPort } from "./coop-transport.ts";
import { generateStaticKey } from "./noise/static-key.ts";
import { relayTransport } from "./relay-transport.ts";
import { next, trialRelay } from "./trial-relay.ts";

test("a guest comes back with its own secret after the invite is gone", async () => {
  const { relay } = await trialRelay();
  const keys = new Map([null, "ada"].map((userId) => [userId, generateStaticKey()]));
  const transport = relayTransport({
    deviceKey: async (userId) => keys.get(userId) ?? generateStaticKey(),
  });
  const room = await transport.createRoom(relay.url);
  const [invite, member] = [transport.newSecret(), transport.newSecret()];
  const place = { relayUrl: relay.url, ...room };
  const host = await transport.openHostRoom({ ...place, secrets: { invite, members: [member] } });
  const peers: PeerPort[] = [];
  host.onPeer((peer) => peers.push(peer));
  const who = { name: "Ada", version: "1", userId: "ada" };
  const guest = await transport.join({ ...place, ...who, secret: invite });
  const before = guest.fingerprint;

  // Both sides change before the drop: the new handshake can only succeed with a secret that the
  // host still accepts.
  guest.setSecret(member);
  host.setSecrets({ invite: null, members: [member] });
  const back = next<void>((tell) => guest.onReconnected(tell));
  relay.drop("guests");
  await back;
  const [first, second] = peers;
  // Index 0 means two things here: first the invite out of [invite, member], then the member
  // secret, which moved up when the invite went.
  expect(first).toMatchObject({ pskIndex: 0, fingerprint: before });
  expect(second).toMatchObject({ pskIndex: 0, fingerprint: guest.fingerprint });
  expect(second?.remoteKey).toBe(first?.remoteKey);
  expect(guest.fingerprint).not.toEqual(before);

  const removed = next<string>((tell) => guest.onClose(tell));
  second?.close();
  expect(await removed).toBe("removed");
  await expect(transport.join({ ...place, ...who, secret: invite })).rejects.toMatchObject({
    code: "refused",
  });
  await transport.deleteRoom(relay.url, room.roomId, room.hostToken);
  await host.close();
});
