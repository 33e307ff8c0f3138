/*
 * Tests the ComfyUI client against a scripted `fetch` that hands out prepared answers in order.
 * They cover what is hard to meet with a real server: a socket that opens too late, a job that
 * starts while it is being removed, a login page instead of JSON, and a queue with odd entries.
 */
import { expect, test, vi } from "vitest";
import { madeInstance } from "../made-media.ts";
import type { OpenSocket } from "../requests/media-socket.ts";
import { ComfyClient } from "./comfy-client.ts";

/** A client whose server gives these answers, one after another. */
function clientOf(answers: readonly Response[], socket?: OpenSocket) {
  const left = [...answers];
  // Once the answers run out, an empty response with status 200 is given, which is enough for
  // commands whose body isn't read.
  const fetch = vi.fn(async (_url: unknown, _init?: RequestInit) => left.shift() ?? new Response());
  const deps = { fetch, ...(socket && { socket }) };
  const client = new ComfyClient(madeInstance("comfyui", "https://comfy.example"), deps);
  const asked = () => fetch.mock.calls.map(([url, init]) => [url, init?.body]);
  return { client, asked };
}

test("a socket that can't be had in time is done without, and closed when it opens later", async () => {
  const { signal } = new AbortController();
  const close = vi.fn();
  const opening = Promise.withResolvers<Awaited<ReturnType<OpenSocket>>>();
  const open = vi.fn(() => opening.promise);
  // The opening is still pending after 5 ms, so the client gives up. Resolving it afterwards must
  // close the socket, or it would stay open with no owner.
  expect(await clientOf([], open).client.openSocket("me", signal, 5)).toBeUndefined();
  expect(open).toHaveBeenCalledWith("wss://comfy.example/ws?clientId=me", expect.anything());
  opening.resolve({ send: vi.fn(), close, async *[Symbol.asyncIterator]() {} });
  await vi.waitFor(() => expect(close).toHaveBeenCalledOnce());

  const refused = clientOf([], () => Promise.reject(new Error("refused")));
  expect(await refused.client.openSocket("me", signal, 5)).toBeUndefined();
  // An abort by the caller is thrown on, unlike a refusal or a timeout, which only mean going on
  // without a socket.
  const stopped = AbortSignal.abort(new Error("stopped"));
  await expect(refused.client.openSocket("me", stopped, 5)).rejects.toThrow("stopped");
});

// The first look finds the job pending and deletes it, the second finds it running and interrupts
// it. The other job, running at first, must not be interrupted.
test("a job that starts while it's taken off the queue is interrupted", async () => {
  const { client, asked } = clientOf([
    Response.json({ queue_running: [[1, "another"]], queue_pending: [[2, "job"]] }),
    new Response(),
    Response.json({ queue_running: [[2, "job"]] }),
  ]);
  await client.stop("job");
  expect(asked()).toEqual([
    ["https://comfy.example/queue", undefined],
    ["https://comfy.example/queue", '{"delete":["job"]}'],
    ["https://comfy.example/queue", undefined],
    ["https://comfy.example/interrupt", '{"prompt_id":"job"}'],
  ]);
});

// The status is 200, but the text isn't JSON, so the client treats it as a 502, which can be tried
// again.
test("a page in the place of an answer means that the server is away", async () => {
  const { client } = clientOf([new Response("<html>Log in</html>")]);
  await expect(client.submit({}, "me", "job")).rejects.toMatchObject({
    error: { code: "provider_busy", retryable: true },
  });
});

// The numbers 5 and 2 decide the order. "odd" is no list and 4 is no string, so both are dropped.
test("jobs are in the order of their numbers", async () => {
  const queue_pending = [[5, "later"], [2, "next"], "odd", [3, 4]];
  const { client } = clientOf([Response.json({ queue_pending })]);
  expect((await client.queue()).pending).toEqual(["next", "later"]);
});
