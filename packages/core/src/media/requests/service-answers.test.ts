/*
 * Checks how a service's answers become the end of a job, along with the helpers around them: the
 * usage, the hosts that may get the key, the wait between looks and data inside an address. Most
 * cases are rows of a table that run against one invented instance. Its key also stands in one of
 * the bodies, to show that it's masked in the message. The answers are built in place, so no
 * service is asked.
 */
import { describe, expect, test } from "vitest";
import { assertOwnHost } from "./assert-own-host.ts";
import { bytesOfDataUrl } from "./result-bytes.ts";
import { failureOf, noImage, refusal, streamedError, usageEvent } from "./service-answers.ts";
import { waitFor } from "./wait-for.ts";

const instance = {
  id: "ip_1",
  type: "fal",
  name: "Painter",
  baseUrl: "https://api.painter.test",
  apiKey: "secret-key-1",
  headers: {},
  models: [],
  workflows: [],
} as const;

// Status and words count together: at 400 and 422 these words make a refusal, while much the same
// words at 500 leave it an error. In the second body the entry of detail without a msg is skipped,
// and the other sentences are joined with a space.
test.each([
  [
    400,
    { error: { message: "Our safety system said no to secret-key-1" } },
    "refused",
    "Painter refused this: Our safety system said no to ***",
  ],
  [
    422,
    { errors: ["Flagged."], detail: [{ msg: "Too much." }, { loc: ["body"] }] },
    "refused",
    "Painter refused this: Flagged. Too much.",
  ],
  [
    500,
    { error: { message: "Our safety system fell over" } },
    "error",
    "Painter is busy or unavailable (500): Our safety system fell over",
  ],
])("an answer of %i ends a job: %j", async (status, body, reason, message) => {
  const end = await failureOf(instance, Response.json(body, { status }));
  expect(end).toMatchObject({ reason, error: { message } });
});

// The first has an empty message, so its code alone makes it a refusal. The third has no error
// record, so the event itself is read, and "Blocked" in its message decides.
test.each([
  [{ error: { code: "content_policy_violation", message: "" } }, "provider_refused", false],
  [{ type: "error", error: { type: "server_error", message: "Oh" } }, "provider_busy", true],
  [{ type: "error", error: null, message: "Blocked by a filter" }, "provider_refused", false],
])("an error inside a stream ends a job: %j", (event, code, retryable) => {
  expect(streamedError(instance, event)).toMatchObject({ error: { code, retryable } });
});

test("an end without a reason is a whole sentence", () => {
  expect(refusal(instance, "")).toMatchObject({ error: { message: "Painter refused this." } });
  expect(noImage(instance)).toMatchObject({ error: { message: "Painter sent no image." } });
});

// 25,000,000 ticks at 10,000,000,000 to the dollar make 0.0025. A cost of 0 is a value like any
// other and wins over the ticks, and a total alone isn't enough for an event.
test.each([
  [{ cost_in_usd_ticks: 25_000_000 }, { type: "usage", costUsd: 0.0025 }],
  [
    { cost: 0, cost_in_usd_ticks: 5, input_tokens: 3 },
    { type: "usage", costUsd: 0, input: 3 },
  ],
  [{ total_tokens: 5 }, undefined],
  [null, undefined],
])("the usage in %j", (usage, event) => {
  expect(usageEvent(usage)).toEqual(event);
});

describe("the key is taken", () => {
  const local = { ...instance, baseUrl: "http://10.0.0.5:8000" };
  // Anchored at the end, so a.queue.test matches while a.queue.test.evil.test, which merely
  // contains the name, doesn't.
  const queue = /(?:^|\.)queue\.test$/;

  test.each([
    [instance, "https://api.painter.test:8443/jobs/1"],
    [instance, "https://a.queue.test/jobs/1"],
    [local, "http://10.0.0.5:8000/jobs/1"],
  ])("from %o to %s", (from, url) => {
    expect(assertOwnHost(from, url, queue)).toBe(url);
  });

  // A plain http address fails for an instance reached by https, even on a host that would do
  // otherwise. For the local instance, which uses http itself, the port has to be the same, though
  // 8443 passes above for the https one.
  test.each([
    [instance, "http://api.painter.test/jobs/1"],
    [instance, "https://a.queue.test.evil.test/jobs/1"],
    [instance, "http://a.queue.test/jobs/1"],
    [instance, "/jobs/1"],
    [local, "http://10.0.0.5:9000/jobs/1"],
  ])("never from %o to %s", (from, url) => {
    expect(() => assertOwnHost(from, url, queue)).toThrow(
      "Painter pointed at an address Velmora won't send the key to.",
    );
  });
});

// The first signal fired before the wait, and its reason is a string, so the general text is used.
// The second carries an Error, which comes through as it is. Neither case lasts the 60 seconds.
test("a wait ends when the job is stopped", async () => {
  await expect(waitFor(60_000, AbortSignal.abort("enough"))).rejects.toThrow("Stopped.");
  const stop = new AbortController();
  const waiting = waitFor(60_000, stop.signal);
  stop.abort(new Error("The person left."));
  await expect(waiting).rejects.toThrow("The person left.");
});

test("only data in base64 is read from an address", () => {
  // The line break at the end belongs to the case: the pattern has to reach across lines, and the
  // decoder passes over it.
  expect(Buffer.from(bytesOfDataUrl("data:image/png;base64,aGV5\n") ?? "").toString()).toBe("hey");
  expect(bytesOfDataUrl("data:text/plain,hey")).toBeUndefined();
});
