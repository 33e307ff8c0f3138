/*
 * Plays whole shares through between a host and its recipients: making and redeeming codes, asking
 * for answers, hitting limits, restarting and ending. Each test gets its own setup from
 * trialSharer, whose run starts a host; a second run after close stands for a restart with the
 * same stored shares. Time for the shares moves by clock.pass, while until polls in real time for
 * what happens in the background. Most checks are made from the recipient's side, by the answers
 * to ask and the messages gathered in told.
 */
import { createHash } from "node:crypto";
import { expect, test, vi } from "vitest";
import { generateStaticKey, serializeStaticKey } from "../../relay/noise/static-key.ts";
import { madeMessage } from "../../sessions/made-message.ts";
import { stranger, trialSharer, wanted } from "./trial-sharer.ts";

const MINUTE = 60_000;
const sha256 = (bytes: string) => createHash("sha256").update(bytes).digest("hex");
/**
 * Refers to a file by the SHA-256 of its bytes; the bytes themselves travel beside the request, in
 * blobs.
 */
const image = { type: "image", mime: "image/png", blob: sha256("a picture") } as const;
const base64 = (text: string) => Buffer.from(text).toString("base64");

/**
 * Fields in more win over the defaults. The 4,000 output tokens exceed what the limited share
 * below has left, so its cap shows.
 */
const request = (more: object = {}) => ({
  ...{ model: "large", system: [], messages: [madeMessage("user", "Hi")], maxOutputTokens: 4_000 },
  ...more,
});

const until = <Result>(check: () => Result) => vi.waitFor(check, { timeout: 3_000, interval: 2 });

test("a code lets one recipient in, and for five minutes", async () => {
  const { run, redeem, clock } = await trialSharer();
  let host = await run();
  const { code, share } = await host.create(wanted);
  expect(share).toMatchObject({ label: "Someone", state: "pending" });
  expect(JSON.stringify(share)).not.toMatch(/secret|token"/i);
  // The code outlives a restart.
  host.close();
  // The new host finds the share still pending and its code unexpired, so it opens the room with
  // the same invite secret.
  host = await run();
  const record = await redeem(code);
  expect(record.models.map(({ modelId }) => modelId)).toEqual(["large", "free"]);
  await expect(redeem(code)).rejects.toThrow("This code is no longer valid");
  const recipient = await stranger(record);
  // Not even with the recipient's secret does another computer get in.
  const thief = await stranger({ ...record, staticKey: serializeStaticKey(generateStaticKey()) });
  // The secret alone opens the room, but the host then compares the connection's public key with
  // the recipient's and closes this one. The true recipient is still served afterwards.
  await until(() => expect(thief.closed()).toBe("removed"));
  expect(await recipient.ask(request())).toEqual({ type: "finish", reason: "end" });

  const late = await host.create(wanted);
  // Exactly five minutes is already too late, since a code counts only while now is before its
  // expiry. The host's own timer waits a second longer, so it is list() that ends the overdue
  // share before showing it.
  clock.pass(5 * MINUTE);
  await expect(redeem(late.code)).rejects.toThrow("This code is no longer valid");
  expect((await host.list()).at(-1)).toMatchObject({
    state: "ended",
    endedReason: "The code was not redeemed in time.",
  });
});

test("a recipient gets what is on offer within the terms, and nothing else", async () => {
  const { run, redeem, clock, answer, blobs, provider, log } = await trialSharer();
  const host = await run();
  // The cost limit takes "free" off the offer, because a model without a known price can't be held
  // to it. That is why only "large" is listed, and "free" is refused below like a hidden model.
  const terms = { ...wanted, maxTokens: 140, maxCostUsd: 1, durationMs: 60 * MINUTE };
  const { code } = await host.create(terms);
  const record = await redeem(code);
  expect(record.models).toMatchObject([{ modelId: "large" }]);
  const recipient = await stranger(record);
  // Past the code's five minutes, which no longer matter once the share is active.
  clock.pass(6 * MINUTE);
  const withImage = request({ messages: [madeMessage("user", [image])] });
  const result = { type: "tool_result" as const, callId: "c", content: [image] };

  const notWhole = "An image or file of the request did not arrive whole.";
  // The last three rows lack a file, lack one that sits inside a tool result, and bring bytes
  // whose hash differs from their name. None of the six may reach the provider.
  const refused: [asked: unknown, blobs: unknown, code: string, message: string][] = [
    [request({ model: "free" }), {}, "model_not_found", "This share does not offer that model."],
    [request({ model: "hidden" }), {}, "model_not_found", "This share does not offer that model."],
    [{ model: "large" }, {}, "provider_error", "The request is malformed."],
    [withImage, {}, "provider_error", notWhole],
    [request({ messages: [madeMessage("tool", [result])] }), null, "provider_error", notWhole],
    [withImage, { [image.blob]: base64("another") }, "provider_error", notWhole],
  ];
  for (const [asked, files, code, message] of refused) {
    const error = { code, message, retryable: false };
    expect(await recipient.ask(asked, files)).toEqual({ type: "finish", reason: "error", error });
  }
  expect(answer).not.toHaveBeenCalled();

  // The cap is the smaller of what was asked and what is left: 140 of 4,000 at first. The file can
  // be read while the provider answers and is gone once the request is over. The error reaches the
  // recipient without the address of the sharer's provider.
  answer.mockImplementationOnce(async function* ({ maxOutputTokens }) {
    expect(maxOutputTokens).toBe(140);
    expect(blobs.get(image.blob)).toEqual(Buffer.from("a picture"));
    yield { type: "usage", usage: { input: 30, output: 10 } };
    const message = `Cannot reach Work at ${new URL(provider.baseUrl).host}`;
    const error = { code: "provider_offline", message, fix: "settings/providers", retryable: true };
    yield { type: "finish", reason: "error", error };
  });
  expect(await recipient.ask(withImage, { [image.blob]: base64("a picture") })).toMatchObject({
    error: { code: "provider_offline", message: "Cannot reach Work", retryable: true },
  });
  expect(blobs.get(image.blob)).toBeUndefined();
  await recipient.ask(request());
  // The first request used 30 + 10 = 40 tokens, which leaves 140 - 40 = 100. This one and the next
  // two bring the total to 160: the limit is checked before a request starts, so the last one may
  // go beyond it, and only the one after that is refused.
  expect(answer.mock.lastCall?.[0].maxOutputTokens).toBe(100);
  await recipient.ask(request());
  await recipient.ask(request());
  expect(await recipient.ask(request())).toMatchObject({
    error: { code: "provider_quota", message: "Its token limit is used up." },
  });
  expect(log).toContainEqual(expect.stringMatching(/reached its limit\.$/));
  expect(recipient.told.at(-1)).toMatchObject({ t: "status", share: { usedTokens: 160 } });

  clock.pass(60 * MINUTE);
  // The refusal comes first, as an ordinary answer. Only when the request is over does the host
  // look for overdue shares, tell the recipient of the end and close the connection.
  expect(await recipient.ask(request())).toMatchObject({ error: { message: "Its time is up." } });
  await until(() => expect(recipient.closed()).toBe("removed"));
  expect(recipient.told.at(-1)).toEqual({ t: "ended", reason: "Its time is up." });
});

test("a recipient can’t rush, nor get around the limits by cancelling", async () => {
  const { run, redeem, clock, answer } = await trialSharer();
  const host = await run();
  const recipient = await stranger(await redeem((await host.create(wanted)).code));
  const busy = { error: { code: "provider_busy", retryable: true } };
  // Gives some text, then hangs until it is cancelled, and never reports its usage.
  answer.mockImplementation(async function* ({ signal }) {
    yield { type: "text", delta: "x".repeat(400) };
    await new Promise((end) => signal.addEventListener("abort", end));
    yield { type: "finish", reason: "aborted" };
  });
  // Four may run at once, so neither the repeated "d" nor the request after the loop reaches the
  // provider, which is called four times.
  for (const id of ["a", "b", "c", "d", "d"]) {
    await recipient.send({ t: "chat", id, request: request() });
  }
  expect(await recipient.ask(request())).toMatchObject(busy);
  expect(answer).toHaveBeenCalledTimes(4);
  for (const id of ["a", "b", "c", "d"]) await recipient.send({ t: "cancel", id });
  await until(async () => expect(await host.list()).toMatchObject([{ requests: 4 }]));
  const [{ usedTokens = 0 } = {}] = await host.list();
  // Without a usage report the tokens still count: the four answers were 400 characters each,
  // 1,600 in all. Cancelling just before the end therefore gains nothing.
  expect(usedTokens).toBeGreaterThan(400);

  answer.mockImplementation(async function* () {
    yield { type: "finish", reason: "end" };
  });
  // Asks 56 times, which with the four from before makes 60, the most that may start within a
  // minute. The next one is busy until the clock has moved on by a minute.
  for (let count = 4; count < 60; count++) await recipient.ask(request());
  expect(await recipient.ask(request())).toMatchObject(busy);
  clock.pass(MINUTE);
  expect(await recipient.ask(request())).toMatchObject({ reason: "end" });
});

test("a share of a plan stops at a percentage of its allowance", async () => {
  const { run, redeem, provider } = await trialSharer();
  provider.type = "chatgpt";
  // Read anew for each request, so a change takes hold on the share that is already open.
  let used: number | null = 59;
  const host = await run({ planUsedPercent: async () => used });
  const { code } = await host.create({ ...wanted, acceptPlanTerms: true, maxPlanPercent: 60 });
  const recipient = await stranger(await redeem(code));
  expect(await recipient.ask(request())).toMatchObject({ reason: "end" });
  // 61.7 is past the limit of 60 and is told as 62%. Usage that can't be read refuses the request
  // too, since the limit couldn't be kept.
  const refusals: [number | null, string][] = [
    [61.7, "The plan is 62% used; this share stops at 60%."],
    [null, "The plan’s usage can’t be read right now, so its limit can’t be kept."],
  ];
  for (const [now, message] of refusals) {
    used = now;
    const error = { code: "provider_quota", message, retryable: false };
    expect(await recipient.ask(request())).toMatchObject({ error });
  }
});

test("a share ends with its provider, and with its time while nobody was there", async () => {
  const { run, redeem, clock, stored } = await trialSharer();
  const host = await run();
  const recipient = await stranger(await redeem((await host.create(wanted)).code));
  // Redeemed as well, so that it ends by its duration and not by an expired code.
  await host.create({ ...wanted, durationMs: 10 * MINUTE }).then(({ code }) => redeem(code));
  host.close();
  clock.pass(10 * MINUTE);
  const next = await run();
  expect(await next.list()).toMatchObject([
    { state: "active" },
    { state: "ended", endedReason: "Its time is up." },
  ]);
  // The recipient comes back to the restarted host by itself; it has to be online before the
  // provider goes, or it wouldn't hear the reason.
  await until(async () => expect(await next.list()).toMatchObject([{ online: true }, {}]));
  await next.providerRemoved("work");
  const reason = "The provider was removed.";
  await until(() => expect(recipient.told.at(-1)).toEqual({ t: "ended", reason }));
  // The share that had ended before keeps its own reason, as ending it twice does nothing. Ending
  // also wipes the secrets from what is stored.
  expect(stored()).toMatchObject([{ state: "ended", endedReason: reason }, {}]);
  expect(JSON.stringify(stored())).not.toMatch(/(invite|member)Secret/);
  for (const { id } of await next.list()) await next.forget(id);
  expect(stored()).toEqual([]);
});

test("a share is there again as soon as the relay can be reached", async () => {
  const { relay, run, redeem, clock, log } = await trialSharer();
  const host = await run();
  const record = await redeem((await host.create(wanted)).code);
  host.close();
  await relay.goDown();
  await run();
  // The host starts to wait in the same step in which it logs this, so once the line is there,
  // moving the clock by a minute wakes it for the next try.
  await until(() => expect(log).toMatchObject([expect.stringContaining("not reach the relay")]));
  await relay.comeBack();
  clock.pass(MINUTE);
  const recipient = await stranger(record);
  expect(await recipient.ask(request())).toEqual({ type: "finish", reason: "end" });
});

test("says why a provider can’t be shared", async () => {
  const { run, provider } = await trialSharer(["free"]);
  const host = await run();
  const plan = { ...wanted, acceptPlanTerms: true, maxPlanPercent: 50 };
  const cases: [change: Partial<typeof provider>, asked: Partial<typeof wanted>, says: string][] = [
    [{}, { providerId: "gone" }, "That provider is not configured here."],
    [{ type: "ollama" }, {}, "Work can't be shared: only providers paid per use"],
    [{ type: "copilot" }, {}, "Sharing Work needs your confirmation"],
    [{ type: "copilot" }, plan, "Work doesn’t report how much of its allowance is used"],
    [{ baseUrl: "http://192.168.1.7" }, {}, "Work runs on this computer or its network"],
    [{}, { maxCostUsd: 5 }, "None of these models has a price Velmora knows"],
    [{}, { models: ["gone"] }, "None of these models is available."],
    [{ enabled: false }, {}, "None of these models is available."],
  ];
  const before = { ...provider };
  for (const [change, asked, says] of cases) {
    // Starts from the untouched provider every time, so that no case inherits the change of the
    // one before.
    Object.assign(provider, before, change);
    await expect(host.create({ ...wanted, ...asked })).rejects.toThrow(says);
  }
  const off = await run({ relayUrl: () => null });
  Object.assign(provider, before);
  await expect(off.create(wanted)).rejects.toThrow("Sharing needs the co-op relay");
  // A refused share is never added to the list, so nothing is left to clean up.
  expect(await host.list()).toEqual([]);
});

test("shares that can’t be read at the start open later, and nothing is saved meanwhile", async () => {
  const { run, redeem, clock, stored } = await trialSharer();
  const before = await run();
  const record = await redeem((await before.create(wanted)).code);
  before.close();
  const kept = stored();
  let tries = 0;
  const load = async () => {
    if (++tries === 1) throw new Error("The keyring is locked.");
    // A copy, because the host changes the records it has loaded in place.
    return structuredClone([...kept]);
  };
  // Not awaited yet: the start goes on only after the clock has moved.
  const starting = run({ load });
  await until(() => expect(tries).toBe(1));
  // The very same array, not just an equal one, which shows that nothing was saved.
  expect(stored()).toBe(kept);
  await until(() => {
    // Moves the clock on every try, since the host may not have begun its wait when the first
    // minute passes.
    clock.pass(MINUTE);
    expect(tries).toBe(2);
  });
  await starting;
  expect(await (await stranger(record)).ask(request())).toEqual({ type: "finish", reason: "end" });
});
