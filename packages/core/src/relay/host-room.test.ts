/*
 * Runs a host room against a trial relay, with ordinary guests from `join` and with a `TrialGuest`
 * whose handshake messages are sent one at a time, so that they can come late, stale or too often.
 * Each test gets its own relay and room from `hosting`. Promises for an event are made before the
 * step that causes it, because a listener added afterwards could miss it.
 */
import { setTimeout as wait } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { FrameType, handshakeFrame } from "./frames.ts";
import { generateStaticKey } from "./noise/static-key.ts";
import { deleteRoom } from "./relay-rooms.ts";
import { TrialGuest } from "./trial-guest.ts";
import { next, nextPeer, trialRelay } from "./trial-relay.ts";

const key = (byte: number) => new Uint8Array(32).fill(byte);

/**
 * `host` is the opened room here, so the trial's own function for opening one is passed on as
 * `open`, for a second host in the same room.
 */
async function hosting(options = {}) {
  const trial = await trialRelay();
  const host = await trial.host({ psks: [key(1), key(2)], ...options });
  const stranger = () => new TrialGuest(trial.relay.url, trial.room.roomId);
  return { ...trial, open: trial.host, host, stranger };
}

test("who proves one of the keys and says a name is let in; others are sent away", async () => {
  const staticKey = generateStaticKey();
  const { host, join, stranger } = await hosting({ knownPeers: [staticKey.publicKey] });
  const peer = nextPeer(host);
  const guest = await join({ psk: key(2), staticKey });
  // `key(2)` is second in the list, hence index 1.
  expect(await peer).toMatchObject({ pskIndex: 1, known: true, hello: { name: "Ada" } });
  expect((await peer).fingerprint).toEqual(guest.fingerprint);

  // The key is no longer good for newcomers, and stays so for those who are in.
  host.setPsks([key(1)]);
  // `setPsks` throws before it assigns anything, so after both bad calls `key(1)` is still the
  // only key and `key(2)` is refused below.
  expect(() => host.setPsks(Array(9).fill(key(2)))).toThrow(/at most 8/);
  expect(() => host.setPsks([key(2).subarray(1)])).toThrow("A pre-shared key is 32 bytes.");
  await expect(join({ psk: key(2) })).rejects.toMatchObject({ code: "refused" });
  await guest.send("still here");

  const nameless = stranger();
  // The key is right, but a name of blanks makes `readHello` return null, and a slot without a
  // peer is then kicked.
  await nameless.finish(1, await nameless.begin(1, key(1)), { name: " ", version: "1" });
  await expect.poll(() => nameless.closeCode).toBe(4011);
  expect(host.peers).toEqual([await peer]);
});

test("late, stale and too many handshakes harm no session", async () => {
  let now = 0;
  // The clock that counts handshakes stands still at 0, while the 200 ms limit on a waiting
  // handshake runs in real time.
  const { host, stranger } = await hosting({ timing: { handshakeMs: 200, now: () => now } });
  const guest = stranger();
  const late = await guest.begin(1, key(1));
  await wait(300);
  await guest.finish(1, late);
  await guest.next(FrameType.reset);

  const handshake = await guest.begin(7, key(1));
  const stale = { attempt: 6, message: key(0) };
  // Attempt 7 is waiting, so the host ignores a last message for 6 without using up the handshake.
  // If it took it, the `finish` below would fail.
  await guest.send(handshakeFrame(new Uint8Array(), FrameType.hello3, stale));
  const knocked = nextPeer(host);
  const session = await guest.finish(7, handshake);
  await guest.next(FrameType.data);
  const peer = await knocked;

  // A wrong key, and more beginnings than a minute allows: the guest that is in stays so.
  await guest.finish(8, await guest.begin(8, key(9)));
  // Attempts 1, 7 and 8 and these seven make ten within the minute, so 16 is one too many. It gets
  // no answer, and no kick either, since the slot has a peer.
  for (let attempt = 9; attempt < 16; attempt++) await guest.begin(attempt, key(1));
  await guest.knock(16, key(1));
  const heard = next((tell) => peer.onMessage(tell));
  await guest.say(session, "still here");
  expect(await heard).toBe("still here");
  expect(guest.got).toEqual([]);
  // Only starts later than 1,000 still count, so the ten at 0 are dropped and attempt 17 is
  // answered.
  now = 61_000;
  await guest.begin(17, key(1));

  const restless = stranger();
  for (let attempt = 1; attempt < 11; attempt++) await restless.begin(attempt, key(1));
  await restless.knock(11, key(1));
  // The same eleventh start closes this connection, because no session protects it.
  await expect.poll(() => restless.closeCode).toBe(4012);
});

test("after a gap each guest hears whether its session holds, and kicks are made up for", async () => {
  const { host, relay, join, stranger } = await hosting();
  const stays = await join();
  const [kept] = host.peers;
  const removed = await join();
  const unknown = stranger();
  // Stops halfway: the host has a slot for this guest but no peer, so it gets a reset once the
  // link is back.
  await unknown.begin(1, key(1));

  const { fingerprint } = stays;
  const away = next((tell) => host.onRelayState(tell));
  relay.drop("host");
  expect(await away).toBe("reconnecting");
  const [closed, back] = [
    next((tell) => removed.onClose(tell)),
    next<void>((tell) => stays.onReconnected(tell)),
  ];
  // Peers are listed in the order they were let in, so this is `removed`. With the link down, its
  // kick is kept by slot and posted at the next welcome.
  host.peers[1]?.close();
  await expect(kept?.send("lost")).rejects.toMatchObject({ code: "offline" });

  expect(await closed).toBe("removed");
  await unknown.next(FrameType.reset);
  await back;
  expect(stays.fingerprint).toEqual(fingerprint);
  expect(host.peers).toEqual([kept]);
  const heard = next((tell) => stays.onMessage(tell));
  await kept?.send("again");
  expect(await heard).toBe("again");
});

test("a host that takes the room over ends the first, and guests follow only its own key", async () => {
  const staticKey = generateStaticKey();
  const { host: first, room, relay, open, join } = await hosting({ staticKey });
  const guest = await join();
  const { fingerprint } = guest;
  const left = next((tell) => first.onPeerLeft(tell));
  const back = next<void>((tell) => guest.onReconnected(tell));
  const second = await open({ staticKey });
  expect(await left).toMatchObject({ reason: "relay-closed" });
  expect(first.state).toBe("closed");
  await back;
  // The second host has the same static key but none of the first one's sessions, so the guest
  // made a new handshake.
  expect(guest.fingerprint).not.toEqual(fingerprint);

  const ended = next((tell) => guest.onClose(tell));
  const impostor = await open();
  expect(await ended).toBe("host-key-changed");

  const other = await join();
  const outcomes = [next((tell) => other.onClose(tell)), next((tell) => impostor.onPeerLeft(tell))];
  await deleteRoom(relay.url, room.roomId, room.hostToken);
  expect(await Promise.all(outcomes)).toMatchObject(["room-closed", { reason: "room-closed" }]);
  expect([second.state, impostor.state]).toEqual(["closed", "closed"]);
});

test("strangers who know the room keep nobody out who was let in", async () => {
  // With one member, only the last key, `key(2)`, is a member's. A quarter of `handshakeMs`, 50
  // ms, is how long a silent guest may hold a place in a crowded room.
  const { host, join, stranger } = await hosting({ members: 1, timing: { handshakeMs: 200 } });
  const silent = [stranger(), stranger(), stranger()];
  // They go one by one as others need their places.
  const member = await vi.waitFor(() => join({ psk: key(2) }), { timeout: 5_000 });
  expect(silent.map(({ closeCode }) => closeCode)).toContain(4012);

  // Those with an invite may wait at the door, as long as one place is left for who comes back.
  await vi.waitFor(() => expect(host.peers).toHaveLength(1));
  const waiting = [await join(), await join()];
  member.close();
  await vi.waitFor(() => expect(host.peers).toHaveLength(2));
  // This guest would take the place kept for the absent member, so it is removed and the two
  // already waiting stay.
  const last = await join();
  expect(await next((tell) => last.onClose(tell))).toBe("removed");
  await join({ psk: key(2) });
  expect(waiting.every(({ ready }) => ready)).toBe(true);
});
