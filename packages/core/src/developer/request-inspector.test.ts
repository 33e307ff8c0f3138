import type { InspectedRequest } from "@velmora/protocol/usage";
import { beforeEach, expect, test } from "vitest";
import { RequestInspector } from "./request-inspector.ts";

let on: boolean;
let now: number;
let inspector: RequestInspector;
// The inspector gets functions, not values, so a test can change `on` and `now` after it is built.
beforeEach(() => {
  on = true;
  now = 1_000;
  inspector = new RequestInspector(
    () => on,
    () => now,
  );
});

const answering = (body: string | ReadableStream, status = 200) =>
  inspector.wrap(async () => {
    // Time passes only here, which is why a recorded request took exactly 20 ms.
    now += 20;
    return new Response(body, { status });
  });

test("records a request without its credentials", async () => {
  const told: InspectedRequest[] = [];
  inspector.onRequest((request) => told.push(request));
  // The second `api_key` vanishes because setting a parameter replaces all of that exact name,
  // while `API_KEY` is a name of its own. The body has five letters but seven bytes, as "ü" and
  // "ß" take two each in UTF-8.
  await answering("fine")("https://me:pw@host.test/v1?api_key=1&q=a&API_KEY=2&api_key=3", {
    method: "post",
    headers: { Authorization: "Bearer 1", "X-Api-Key": "1", "Content-Type": "text/plain" },
    body: "grüße",
  });
  expect(inspector.list()).toEqual([
    {
      id: expect.any(String),
      at: 1_000,
      method: "POST",
      url: "https://host.test/v1?api_key=redacted&q=a&API_KEY=redacted",
      requestHeaders: { authorization: "••••", "x-api-key": "••••", "content-type": "text/plain" },
      requestBytes: 7,
      status: 200,
      ms: 20,
      error: null,
      errorBody: null,
    },
  ]);
  expect(told).toEqual(inspector.list());
  // An address that can't be parsed is recorded as it is, and only the size of a text body is
  // counted, so a buffer gives null.
  await answering("")("no address", { body: Buffer.from("bytes") });
  expect(inspector.list()[0]).toMatchObject({
    url: "no address",
    method: "GET",
    requestBytes: null,
  });
});

test("the switch counts from the next request on, and the newest 100 are kept", async () => {
  // Wrapped once, before the switch changes: it has to be read at each request, not when wrapping.
  const send = answering("");
  on = false;
  await send("https://host.test/off");
  on = true;
  // This sends 101 requests, 0 to 100, so number 0 drops out and number 1 is the last of the list.
  for (let index = 0; index <= 100; index++) await send(`https://host.test/${index}`);
  const urls = inspector.list().map(({ url }) => url);
  expect([urls.length, urls[0], urls[99]]).toEqual([
    100,
    "https://host.test/100",
    "https://host.test/1",
  ]);
  inspector.clear();
  expect(inspector.list()).toEqual([]);
});

test("keeps the start of an error's text and leaves the caller all of it", async () => {
  const response = await answering("x".repeat(10_000), 500)("https://host.test");
  expect(inspector.list()[0]).toMatchObject({ status: 500, errorBody: "x".repeat(4_096) });
  expect(await response.text()).toHaveLength(10_000);
});

test("masks a key that an error quotes", async () => {
  // The content type is sent along too, but its name marks no credential, so the same words stay
  // readable in the error.
  const headers = { authorization: "Bearer sk-secret-1", "content-type": "application/json" };
  const text = "No access with sk-secret-1 or other-key-2 for application/json";
  await answering(text, 401)("https://host.test?key=other-key-2", { headers });
  expect(inspector.list()[0]?.errorBody).toBe("No access with *** or *** for application/json");
});

test("an error whose text never ends doesn't hold the answer back", async () => {
  // The stream's `start` runs while the stream is constructed, so `later` has its real function
  // before the test calls it.
  let later = (_text: string) => {};
  const stalled = new ReadableStream({
    start(controller) {
      controller.enqueue(Buffer.from("so far"));
      later = (text) => {
        controller.enqueue(Buffer.from(text));
        controller.close();
      };
    },
  });
  // This resolves although the stream is still open, because the inspector stops reading after a
  // short real time.
  const response = await answering(stalled, 429)("https://host.test");
  expect(inspector.list()[0]?.errorBody).toBe("so far");
  // Giving up the inspector's copy must not cancel the source: the caller's copy still receives
  // the rest.
  later(", and the rest");
  expect(await response.text()).toBe("so far, and the rest");
});

test("a failure reaches the caller as it is", async () => {
  const failure = new TypeError("fetch failed");
  const send = inspector.wrap(async () => {
    now += 5;
    throw failure;
  });
  // `toBe` asks for the very same error object, not one that wraps it.
  await expect(send("https://host.test")).rejects.toBe(failure);
  expect(inspector.list()[0]).toMatchObject({ status: null, ms: 5, error: "fetch failed" });
});
