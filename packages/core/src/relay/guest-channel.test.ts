/*
 * Checks a guest's joining, retrying and coming back against a host room, both connected through a
 * trial relay. Each test makes a relay of its own. Its `carry` hook takes a frame and returns
 * those to pass on instead, so a test can lose, change or repeat traffic, while `goDown` and
 * `comeBack` cut and restore the link.
 */
import { expect, test } from "vitest";
import { FrameType } from "./frames.ts";
import { generateStaticKey } from "./noise/static-key.ts";
import { next, trialRelay } from "./trial-relay.ts";

test("joining waits for the host, and tells how far it is", async () => {
  const { host, join } = await trialRelay();
  const statuses: string[] = [];
  const waiting = Promise.withResolvers<void>();
  const joining = join({
    onStatus: (status) => {
      statuses.push(status);
      if (status === "waiting-for-host") waiting.resolve();
    },
  });
  // The host may come only now; if it were there at the welcome, "waiting-for-host" would never be
  // reported.
  await waiting.promise;
  await host();
  const guest = await joining;
  expect(statuses).toEqual(["connecting", "waiting-for-host", "handshaking"]);
  expect(guest).toMatchObject({ open: true, ready: true, hostPresent: true });
});

test("whoever can't join hears why, and nothing is left open", async () => {
  const { host, join, relay } = await trialRelay();
  const signal = AbortSignal.abort();
  await expect(join({ signal })).rejects.toMatchObject({ code: "aborted" });
  // No host is in the room yet, so nothing but the timeout can end this join.
  await expect(join({ timeoutMs: 50 })).rejects.toThrow("The host didn't answer in time.");
  await expect(join({ roomId: "A".repeat(22) })).rejects.toMatchObject({ code: "not_found" });
  await host();
  await expect(join({ psk: new Uint8Array(32) })).rejects.toMatchObject({ code: "refused" });
  const hostKey = generateStaticKey().publicKey;
  // Here the guest itself breaks off, when the host's answer shows another key than the one given.
  await expect(join({ hostKey })).rejects.toMatchObject({ code: "host_key_changed" });
  const hello = { name: " ", version: "1" };
  await expect(join({ hello })).rejects.toThrow(/^The hello needs a name and a version/);
  await relay.goDown();
  await expect(join()).rejects.toMatchObject({ code: "network" });
});

test("a lost answer starts the handshake over", async () => {
  const { host, join, relay } = await trialRelay();
  await host();
  let lost = 0;
  relay.carry = ({ bytes, from }) => {
    // `lost` counts the dropped frames: at 0 the next hello2 goes, at 1 the next data frame, and
    // from 2 on all pass.
    const isFirst = from === "host" && lost < 2 && bytes[0] !== FrameType.reset;
    // First the host's message, then its confirmation.
    if (isFirst && bytes[0] === (lost === 0 ? FrameType.hello2 : FrameType.data)) {
      lost++;
      return [];
    }
    return [bytes];
  };
  // Each loss costs one wait for the host's step, so a short one keeps the test quick.
  const guest = await join({ timing: { handshakeMs: 100 } });
  expect(lost).toBe(2);
  await guest.send("through");
});

test("frames that the relay repeats or changes bring no message twice or changed", async () => {
  const { host, join, relay } = await trialRelay();
  const room = await host();
  const guest = await join();
  const [peer] = room.peers;
  const got: unknown[] = [];
  peer?.onMessage((message) => got.push(message));
  relay.carry = ({ bytes }) => {
    // A copy, so that flipping a bit leaves the true frame intact for sending.
    const changed = Buffer.from(bytes);
    changed.writeUInt8(changed.readUInt8(20) ^ 1, 20);
    // The damaged frames go first: the true one must still open after two failures, and its repeat
    // must bring nothing.
    return [changed, bytes.subarray(0, -1), bytes, bytes];
  };
  for (let n = 0; n < 5; n++) await guest.send(n);
  relay.carry = ({ bytes }) => [bytes];
  // Messages arrive in order, so once this one is here, a repeat of an earlier one would show in
  // `got` too.
  await guest.send("last");
  await expect.poll(() => got).toContain("last");
  expect(got).toEqual([0, 1, 2, 3, 4, "last"]);
});

test("people who are away from the relay for a while go on where they were", async () => {
  const { host, join, relay } = await trialRelay();
  const room = await host();
  const guest = await join();
  const got: unknown[] = [];
  const listen = () => room.peers[0]?.onMessage((message) => got.push(message));
  listen();
  // The guest drops its session with the link and makes a new one later, so the listener has to be
  // attached again.
  room.onPeer(listen);
  const absent = next((tell) => guest.onHost(tell));
  await guest.send(1);
  await expect.poll(() => got).toEqual([1]);
  await relay.goDown();
  expect(await absent).toBe(false);
  // A message that fails here isn't kept for later, which is why 2 is sent again below and arrives
  // once.
  await expect(guest.send(2)).rejects.toMatchObject({ code: "offline" });
  // Listening starts before the relay returns, or the event could be missed.
  const back = next<void>((tell) => guest.onReconnected(tell));
  await relay.comeBack();
  await back;
  await guest.send(2);
  await guest.send(3);
  await expect.poll(() => got).toEqual([1, 2, 3]);

  guest.close();
  await expect(guest.send(4)).rejects.toThrow("The co-op channel is closed.");
  await expect.poll(() => room.peers).toEqual([]);
});
