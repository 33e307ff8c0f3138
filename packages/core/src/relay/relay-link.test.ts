/*
 * Runs links and room requests against a trial relay to check refusals, the dead timer and the
 * pacing of writers, and tests the token bucket alone with made-up times. Links take their
 * handlers from `nobody`, which ignores everything, so a test overrides just what it needs.
 */
import { setTimeout as wait } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { rec } from "../loose-values.ts";
import { RelayLink } from "./relay-link.ts";
import { hostHeaders, socketUrl } from "./relay-protocol.ts";
import { createRoom, deleteRoom } from "./relay-rooms.ts";
import { DEFAULT_TIMING } from "./relay-timing.ts";
import { TokenBucket } from "./token-bucket.ts";
import { trialRelay } from "./trial-relay.ts";

const nobody = { opened() {}, text() {}, binary() {}, closed() {} };

test("a refusal of the relay says what is wrong", async () => {
  const { relay, room } = await trialRelay({ participants: 1 });
  const join = (roomId: string, role: "host" | "guest", token = room.hostToken) =>
    RelayLink.open(socketUrl(relay.url, roomId, role), DEFAULT_TIMING, nobody, hostHeaders(token));
  // Well-formed as a room id, so it is the relay that has to turn it down.
  const gone = "A".repeat(22);
  await expect(join(gone, "guest")).rejects.toMatchObject({ code: "not_found" });
  await expect(join(room.roomId, "host", "wrong")).rejects.toMatchObject({ code: "forbidden" });
  // The host counts as a participant too, so a room for one has no place for a guest.
  await expect(join(room.roomId, "guest")).rejects.toMatchObject({ code: "full" });
  await expect(deleteRoom(relay.url, room.roomId, "wrong")).rejects.toMatchObject({
    code: "forbidden",
  });
  await deleteRoom(relay.url, room.roomId, room.hostToken);
  // Deleting again gets a 404, which `deleteRoom` takes as success.
  await deleteRoom(relay.url, room.roomId, room.hostToken);

  for (let n = 1; n < 10; n++) await createRoom(relay.url);
  await expect(createRoom(relay.url)).rejects.toMatchObject({ code: "rate_limited" });
  await relay.goDown();
  await expect(createRoom(relay.url)).rejects.toMatchObject({ code: "network" });
  // The relay is still down here, yet the caller's aborted signal decides the code.
  const signal = AbortSignal.abort();
  await expect(createRoom(relay.url, { signal })).rejects.toMatchObject({ code: "aborted" });
  await expect(join(room.roomId, "guest")).rejects.toThrow(/^The co-op relay can't be reached: ./);
});

test("a link that hears nothing is given up, while the relay's pongs keep one alive", async () => {
  const { relay, room } = await trialRelay();
  const url = socketUrl(relay.url, room.roomId, "guest");
  const timing = { ...DEFAULT_TIMING, pingMs: 20, deadMs: 200 };
  const link = await RelayLink.open(url, timing, nobody);
  // Twice `deadMs`, so the link survives only because each incoming message, even a "pong" that is
  // no JSON, restarts the dead timer.
  await wait(400);
  expect(link.open).toBe(true);
  relay.mute = true;
  await link.ended;
  expect(link.open).toBe(false);
  await expect(link.writable(1)).rejects.toMatchObject({ code: "offline" });
  await expect(link.send(new Uint8Array(2))).rejects.toMatchObject({ code: "offline" });
});

test("writers keep to the room's rate, and hear at once when the link ends", async () => {
  const { relay, room } = await trialRelay({ bytesPerSecond: 1_000_000, burstBytes: 200_000 });
  const url = socketUrl(relay.url, room.roomId, "guest");
  const welcome = Promise.withResolvers<void>();
  const now = vi.fn(DEFAULT_TIMING.now);
  const link = await RelayLink.open(
    url,
    { ...DEFAULT_TIMING, now },
    {
      ...nobody,
      text: (link, { limits }) => {
        link.setLimits(rec(limits));
        welcome.resolve();
      },
    },
  );
  // Until the welcome is applied, the default bucket of 8 MiB would let all the writes below
  // through at once.
  await welcome.promise;
  const start = performance.now();
  for (let n = 0; n < 8; n++) await link.writable(50_000);
  // The bucket holds half the burst, 100,000 bytes. Of the 400,000 asked for, 300,000 must wait
  // for the rate of 1,000,000 a second, about 300 ms; the bound leaves some slack.
  expect(performance.now() - start).toBeGreaterThan(280);

  // Without a burst or a rate the limits stay as they are.
  link.setLimits({ bytesPerSecond: 0, burstBytes: 1 });
  // Capacity is raised to 65,536 bytes, so one largest frame passes and the next would need a wait
  // far longer than a timer can hold.
  link.setLimits({ bytesPerSecond: 1e-6, burstBytes: 1 });
  await link.writable(65_536);
  const stuck = link.writable(65_536);
  // Forgets the call that `stuck` has already made; another within 50 ms would mean that the
  // writer spins instead of sleeping.
  now.mockClear();
  await wait(50);
  expect(now).not.toHaveBeenCalled();
  link.close();
  await expect(stuck).rejects.toMatchObject({ code: "offline" });
});

test("a bucket tells when it will have enough", () => {
  const bucket = new TokenBucket(1000, 100, 0);
  expect(bucket.take(100, 0)).toBe(true);
  // At 1000 a second one token comes back per millisecond, so 50 are there at 50 and not yet at
  // 49.
  expect(bucket.readyAt(50, 0)).toBe(50);
  expect(bucket.take(50, 49)).toBe(false);
  expect(bucket.take(50, 50)).toBe(true);
  // More than the capacity of 100 is refused however long the bucket has filled.
  expect(bucket.take(101, 10_000)).toBe(false);
});
