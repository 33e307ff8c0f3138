/*
 * These tests run a sharer, a relay server and a recipient's link together, and script only what
 * the model answers. `lent` starts a host, creates a share, redeems its code and wraps the
 * resulting record in a `SharedLink`. Each test then disturbs one part, such as the host, the
 * relay, the room or the reader, and looks at the last event of the reply, because a failure
 * arrives as a `finish` event and not as a thrown error. The parsing of share codes is checked at
 * the end without any of this.
 */
import { createHash } from "node:crypto";
import { expect, test, vi } from "vitest";
import { systemClock } from "../../clock.ts";
import type { ChatRequest } from "../../providers/model-adapter.ts";
import { chatRequest, eventsOf, trialDeps } from "../../providers/trial-provider.ts";
import { madeMessage } from "../../sessions/made-message.ts";
import { parseShareCode } from "./share-code.ts";
import { joinShare } from "./share-relay.ts";
import { SharedLink } from "./shared-link.ts";
import { trialSharer, wanted } from "./trial-sharer.ts";

/** A provider that Ada lends, as its recipient reaches it. */
async function lent() {
  const sharer = await trialSharer();
  const host = await sharer.run();
  const { share, code } = await host.create(wanted);
  const record = await sharer.redeem(code);
  const save = vi.fn();
  // Each call gives a separate link with no channel yet, so a test can let the very first join of
  // a link fail.
  const make = () =>
    new SharedLink(record, {
      ...{ name: "Velmora", version: "1", save, clock: systemClock },
      // These values come after the spread on purpose: the 500 ms replace the link's own 20
      // seconds, so a join that gets no answer fails while the test still runs.
      join: (options) => joinShare({ ...options, timeoutMs: 500, timing: { backoff: () => 10 } }),
    });
  const link = make();
  const ask = (more: Partial<ChatRequest> = {}) =>
    eventsOf(link.stream(chatRequest({ model: "large", ...more }), trialDeps.readBlob));
  /** The model begins to answer, and goes on until it is told to stop. */
  const hang = async (more?: Partial<ChatRequest>) => {
    const stopped = vi.fn();
    // Without this, calls from an earlier request would satisfy the wait below before the new
    // request reached the model.
    sharer.answer.mockClear();
    sharer.answer.mockImplementationOnce(async function* ({ signal }) {
      yield { type: "text", delta: "Well" };
      // The model stays silent until its signal aborts, so `stopped` shows that the end of a
      // request got as far as the sharer's model.
      await new Promise((end) => signal.addEventListener("abort", end));
      stopped();
    });
    const reply = ask(more);
    await vi.waitFor(() => expect(sharer.answer).toHaveBeenCalled());
    // The reply is wrapped in an object because an async function that returned the promise itself
    // would wait for it, and it doesn't end before the test acts.
    return { reply, stopped };
  };
  return { ...sharer, host, share, link, make, ask, hang, save };
}

const hello = [
  { type: "text", delta: "Hello" },
  { type: "usage", usage: { input: 30, output: 10 } },
  { type: "finish", reason: "end" },
];
const failed = (error: object) => ({ type: "finish", reason: "error", error });

test("requests fail while the sharer is away, and go through again afterwards", async () => {
  const { host, run, relay, link, ask, hang, stored } = await lent();
  const { reply } = await hang();
  host.close();
  const message = "The connection to the sharer’s Velmora dropped.";
  const dropped = failed({ code: "provider_offline", message, retryable: true });
  expect((await reply).at(-1)).toEqual(dropped);
  const down = "The co-op link is down; send again after it reconnects.";
  expect(await ask()).toEqual([
    failed({ code: "provider_offline", message: down, retryable: true }),
  ]);
  // Nobody answers the question, so the list kept in the record is given: "large" and "free",
  // without the hidden model.
  expect(await link.models(50)).toHaveLength(2);

  const next = await run();
  await vi.waitFor(async () => expect(await next.list()).toMatchObject([{ online: true }]), 5_000);
  // The sharer knows of the connection a moment before its own side does.
  await vi.waitFor(async () => expect(await ask()).toEqual(hello));
  // Parts of the answer may be lost where the relay was.
  const cutOff = await hang();
  relay.drop("guests");
  expect((await cutOff.reply).at(-1)).toEqual(dropped);
  // The link sends no cancel for a request that it has already ended itself, so here the sharer's
  // side has to stop the model when the guest's connection goes.
  await vi.waitFor(() => expect(cutOff.stopped).toHaveBeenCalled());
  const last = await hang();
  link.close();
  expect((await last.reply).at(-1)).toEqual(dropped);
  expect(stored()).toMatchObject([{ state: "active" }]);
});

test("a request’s files go with it", async () => {
  const { link, answer, blobs } = await lent();
  const bytes = Buffer.from("a picture");
  // Files are named by the hex SHA-256 of their bytes, and the sharer looks them up by that same
  // name.
  const blob = createHash("sha256").update(bytes).digest("hex");
  const messages = [madeMessage("user", [{ type: "image", mime: "image/png", blob }])];
  let seen: Uint8Array | undefined;
  answer.mockImplementationOnce(async function* () {
    // Read inside the answer, so this is what the sharer holds at the moment the model runs.
    seen = blobs.get(blob);
    yield { type: "finish", reason: "end" };
  });
  await eventsOf(link.stream(chatRequest({ model: "large", messages }), async () => bytes));
  expect(seen).toEqual(bytes);
});

test("a request ends at once for whoever cancels it or stops reading", async () => {
  const { link, hang, answer } = await lent();
  const stop = new AbortController();
  const { reply, stopped } = await hang({ signal: stop.signal });
  stop.abort();
  expect((await reply).at(-1)).toEqual({ type: "finish", reason: "aborted" });
  await vi.waitFor(() => expect(stopped).toHaveBeenCalled());

  const unread = vi.fn();
  answer.mockImplementationOnce(async function* ({ signal }) {
    signal.addEventListener("abort", unread);
    yield { type: "text", delta: "Well" };
    await new Promise((end) => signal.addEventListener("abort", end));
  });
  const events = link.stream(chatRequest({ model: "large" }), trialDeps.readBlob);
  // Leaving the loop runs the `finally` block of `stream`, which is what sends the cancel.
  for await (const _ of events) break;
  await vi.waitFor(() => expect(unread).toHaveBeenCalled());

  // A signal that is already aborted fires no event any more, so this covers the separate check in
  // `stream`.
  const ended = { signal: AbortSignal.abort() };
  answer.mockClear();
  expect(await eventsOf(link.stream(chatRequest(ended), trialDeps.readBlob))).toHaveLength(1);
  expect(answer).not.toHaveBeenCalled();
});

test("a relay that can’t be reached ends no share, but a room that is gone does", async () => {
  const { relay, host, share, make, save } = await lent();
  const ask = (link: SharedLink) =>
    eventsOf(link.stream(chatRequest({ model: "large" }), trialDeps.readBlob));
  const link = make();
  await relay.goDown();
  expect(await ask(link)).toMatchObject([
    failed({ code: "provider_offline", message: expect.stringMatching(/not reachable right now/) }),
  ]);
  // The kept list is still given, which shows that the share didn't end.
  expect(await link.models()).toHaveLength(2);
  await relay.comeBack();
  await host.revoke(share.id);
  // A failed join isn't kept, so each try joins anew until the link learns that the room is gone.
  await vi.waitFor(async () => {
    expect(await ask(link)).toMatchObject([failed({ code: "provider_auth", retryable: false })]);
  });
  const ended =
    "The share was ended, or the sharer’s Velmora was away for more than a day. Ask for a new share code.";
  expect(save).toHaveBeenLastCalledWith(expect.objectContaining({ ended }));
  expect(await link.models()).toEqual([]);
  expect(await ask(link)).toMatchObject([
    failed({ message: `This share has ended: ${ended}`, fix: "settings/providers" }),
  ]);
});

test("codes are read however they were pasted, and only whole ones", async () => {
  const room = "abcdefghijklmnopqrstuv";
  const secret = Buffer.alloc(32, 7).toString("base64url");
  const code = `velmora-share:v1.${room}.${secret}`;
  const pasted = ` velmora-share:v1.\n${room} .${secret.slice(0, 9)}\r\n ${secret.slice(9)}`;
  expect(parseShareCode(pasted)).toEqual({ roomId: room, secret, code });
  // 32 bytes are 256 bits, which take 43 base64url characters and leave two bits of the last one
  // unused. The secret ends in `c` (011100), and `d` (011101) differs only in those bits, so both
  // decode to the same bytes, yet only the first spelling may pass.
  const broken = [
    `${code}.more`,
    code.replace("v1", "v2"),
    code.replace("abc", "ab"),
    // Another text for the same bytes.
    `${code.slice(0, -1)}d`,
    code.slice("velmora-share:".length),
  ];
  for (const text of broken) expect(parseShareCode(text)).toBeNull();
});
