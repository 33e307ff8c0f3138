/*
 * Tries out sending and receiving without a network. `joined` ties an outbox to an inbox through a
 * link that opens each frame and hands on its chunk within the same call, and tests change
 * `place.route` to take the link down or begin another session. Tests of the inbox alone feed it
 * handmade chunks, and a closing 9 shows that everything before it has been dealt with.
 */
import { randomBytes } from "node:crypto";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { setImmediate } from "node:timers/promises";
import { deflateSync } from "node:zlib";
import { expect, test, vi } from "vitest";
import { CipherState } from "../noise/cipher-state.ts";
import { TransportSession } from "../noise/transport-session.ts";
import { type Chunk, writeChunk } from "./chunks.ts";
import { Inbox } from "./inbox.ts";
import { Outbox, type OutboxRoute } from "./outbox.ts";

const cipher = () => new CipherState(new Uint8Array(32).fill(7));
/**
 * One key serves both directions and counting starts at 0, so any session opens what another
 * sealed, as long as no frame is missed.
 */
const session = () => new TransportSession({ send: cipher(), receive: cipher() });

/** An outbox whose frames arrive at an inbox at once. */
function joined() {
  const inbox = new Inbox();
  inbox.letIn();
  const receiver = session();
  const sizes: number[] = [];
  const link = {
    // These are the sizes the outbox announces, not those of the frames it sends.
    writable: async (bytes: number) => void sizes.push(bytes),
    send: async (frame: Uint8Array) => {
      const plaintext = receiver.openData(frame.subarray(2));
      if (plaintext) inbox.chunk(plaintext);
    },
  };
  const route: OutboxRoute = { link, session: session(), prefix: Uint8Array.of(3) };
  // The outbox asks for the route again before each message and each chunk, so a change here takes
  // effect in the middle of a message.
  const place: { route: OutboxRoute | null } = { route };
  return { inbox, sizes, place, route, outbox: new Outbox(() => place.route) };
}

test("messages of any size arrive whole and in order, in frames as large as the relay takes", async () => {
  const { inbox, outbox, sizes } = joined();
  const got: unknown[] = [];
  // The listener below must get every message although this one throws each time.
  inbox.listen(() => {
    throw new Error("A listener's failure is its own.");
  });
  inbox.listen((message) => got.push(message));
  // 400,000 characters of random base64 still deflate to about 300,000 bytes and need at least
  // five frames, while the million equal letters shrink to very little.
  const varied = randomBytes(300_000).toString("base64");
  const messages = [{ text: "…" }, null, "a".repeat(1_000_000), varied, 4];
  await Promise.all(messages.map((message) => outbox.send(message)));
  await expect.poll(() => got.length).toBe(messages.length);
  expect(got).toEqual(messages);
  // Only a full chunk reaches this size, prefix, seal and header included.
  expect(Math.max(...sizes)).toBe(65_536);
});

test("each send tells whether its message went out, whatever became of the others", async () => {
  const { place, route, outbox } = joined();
  const outcome = (message: unknown) =>
    outbox.send(message).then(
      () => "sent",
      (error: Error) => error.message,
    );
  const offline = "The co-op link is down; send again after it reconnects.";
  place.route = null;
  expect(await outcome("while offline")).toBe(offline);

  // Between two chunks a new session begins: nobody could open the rest.
  const writable = async () => {
    // This builds on the first route, whose link has the plain `writable`, so the session changes
    // only once and "next" gets through.
    place.route = { ...route, session: session() };
  };
  place.route = { ...route, link: { ...route.link, writable } };
  const cut = outcome("begun");
  // All three are queued together, and the failures of the first two must not stop the third.
  expect(await Promise.all([cut, outcome(undefined), outcome("next")])).toEqual([
    offline,
    "Only JSON values can be sent.",
    "sent",
  ]);
});

test("an outbox takes so many messages, and gives up all of them at once", async () => {
  const { place, route, outbox } = joined();
  const gate = Promise.withResolvers<void>();
  // The first message waits at the gate and keeps its place in the queue until it is written, so
  // it counts among the 1024.
  place.route = { ...route, link: { ...route.link, writable: () => gate.promise } };
  const waiting = Array.from({ length: 1024 }, (_, n) => outbox.send(n));
  await expect(outbox.send("one more")).rejects.toMatchObject({ code: "busy" });
  outbox.fail(new Error("over"));
  const outcomes = await Promise.allSettled(waiting);
  expect(outcomes.every(({ status }) => status === "rejected")).toBe(true);
  gate.resolve();
  // The pump still holds the first message when this one is queued. It must notice that the head
  // of the queue has changed, or it would drop "again" unsent.
  await outbox.send("again");
});

/**
 * The inbox's messages until a 9. Each chunk is given by its text and what differs from a message
 * of one chunk.
 */
function received(...chunks: [string | Uint8Array, Partial<Chunk>?][]): Promise<unknown[]> {
  const inbox = new Inbox();
  const got: unknown[] = [];
  for (const [text, differs] of chunks) {
    const whole = { compressed: false, id: 1, index: 0, count: 1, data: Buffer.from(text) };
    inbox.chunk(writeChunk({ ...whole, ...differs }));
  }
  return new Promise((resolve) => {
    // Listening starts after all chunks are in, so this relies on the inbox keeping early
    // messages.
    inbox.listen((message) => {
      got.push(message);
      if (message === 9) resolve(got);
    });
  });
}

test("chunks that don't fit cost their own message only", async () => {
  const last: [string] = ["9"];
  const second = { index: 1, count: 2 };
  // Two chunks with the texts 1 and 2 make the JSON 12, a single number.
  expect(await received(["1", { count: 2 }], ["2", second], last)).toEqual([12, 9]);
  // The third chunk never comes; the 9 starts a message of its own and ends the wait.
  expect(await received(["1", { count: 3 }], ["2", { index: 1, count: 3 }], last)).toEqual([9]);
  expect(await received(["1", second], last)).toEqual([9]);
  // The second chunk has another id here, and another count in the next case.
  expect(await received(["1", { count: 2 }], ["2", { ...second, id: 2 }], last)).toEqual([9]);
  expect(await received(["1", { count: 2 }], ["2", { index: 1, count: 3 }], last)).toEqual([9]);
  for (const count of [0, 1026]) expect(await received(["1", { count }], last)).toEqual([9]);
  expect(await received(["no JSON"], last)).toEqual([9]);
});

test("strangers send little, and nobody’s message keeps the others waiting", async () => {
  // About 60 MB of JSON, within the 64 MiB allowed, but its 30 million commas far exceed the
  // weight of 600,000 that the worker accepts.
  const zeros = deflateSync(`[0${",0".repeat(30_000_000)}]`);
  // 2.5 MB of JSON in one text. Its commas and brackets lie between quotes and weigh nothing, so
  // only its length sends it to the worker.
  const text = JSON.stringify("a,[\\".repeat(500_000));
  const messages = [zeros, deflateSync(text), Buffer.from("9")];
  const heard = async (inbox: Inbox) => {
    const got: unknown[] = [];
    inbox.listen((message) => got.push(message));
    const pause = monitorEventLoopDelay({ resolution: 5 });
    pause.enable();
    for (const data of messages) {
      const compressed = data.length > 1;
      inbox.chunk(writeChunk({ compressed, id: 1, index: 0, count: 1, data }));
    }
    await vi.waitFor(() => expect(got).toContain(9), { timeout: 20_000 });
    // The delay is measured in nanoseconds, so this allows 100 milliseconds.
    expect(pause.max / 1e6).toBeLessThan(100);
    return got;
  };
  expect(await heard(new Inbox())).toEqual([9]);
  const friend = new Inbox();
  friend.letIn();
  expect(await heard(friend)).toEqual([JSON.parse(text), 9]);
});

test("the first listener gets what came early, before anything newer", async () => {
  const inbox = new Inbox();
  const give = (n: number) => {
    const data = Buffer.from(JSON.stringify(n));
    inbox.chunk(writeChunk({ compressed: false, id: 1, index: 0, count: 1, data }));
  };
  for (let n = 0; n < 70; n++) give(n);
  await setImmediate();
  // Nothing has read this one yet when the listeners arrive, so both get it, and it needs no place
  // among those kept.
  give(100);
  const [first, second]: unknown[][] = [[], []];
  inbox.listen((message) => first?.push(message));
  inbox.listen((message) => second?.push(message));
  await setImmediate();
  // Of the 70 early messages the first 64 are kept, 0 to 63; 64 to 69 are lost.
  expect(first).toEqual([...Array(64).keys(), 100]);
  expect(second).toEqual([100]);

  give(101);
  // Closing comes before 101 has been read, and must keep it from the listeners.
  inbox.close();
  await setImmediate();
  expect(first).not.toContain(101);
});
