import { expect, test } from "vitest";
import { ProviderHttpError } from "../../providers/provider-errors.ts";
import { createImageAdapter, responseLimit } from "../dialects.ts";
import { allOf, madeInstance } from "../made-media.ts";
import type { ImageEvent } from "../media-adapter.ts";
import { guardImages } from "./guard-images.ts";
import { refusedError } from "./refused-error.ts";

const instance = madeInstance("openai-images", "http://paint:81", { apiKey: "sk-secret-1" });
const image: ImageEvent = { type: "image", url: "http://paint/a.png" };
const done: ImageEvent = { type: "finish", reason: "done" };
const busy = { code: "provider_busy", message: "Busy", retryable: true };

const stopped = () => AbortSignal.abort();
const timedOut = () => AbortSignal.abort(new DOMException("Too long.", "TimeoutError"));
const running = () => new AbortController().signal;

test.each<[string, AbortSignal, (ImageEvent | Error)[], end: object]>([
  ["nothing after its end", running(), [done, { ...done, reason: "aborted" }], done],
  ["just stops", running(), [], done],
  ["just stops as it was told", stopped(), [], { reason: "aborted" }],
  ["fails after it was stopped", stopped(), [new Error("Odd")], { reason: "aborted" }],
  [
    "fails with the key in its message",
    running(),
    [new Error("Bad key sk-secret-1")],
    { reason: "error", error: { code: "provider_error", message: "Bad key ***" } },
  ],
  ["fails with a status", running(), [new ProviderHttpError(busy)], { error: busy }],
  [
    "takes too long",
    timedOut(),
    [new Error("Odd")],
    {
      error: {
        code: "provider_timeout",
        message: "Painter at paint:81 took too long to respond",
        retryable: true,
      },
    },
  ],
])("a job ends once: %s", async (_, signal, steps, end) => {
  let closed = 0;
  const run = async function* () {
    try {
      yield image;
      for (const step of steps) {
        if (step instanceof Error) throw step;
        yield step;
      }
    } finally {
      closed += 1;
    }
  };
  const events = await allOf(guardImages({ signal }, instance, run));
  expect(events).toMatchObject([image, { type: "finish", ...end }]);
  expect(closed).toBe(1);
});

test("a refusal tells the service's reason without what we put before it", () => {
  const message = (detail?: string) => refusedError("Painter", detail).message;
  expect(message("Painter request failed (400): No people.")).toBe(
    "Painter refused this: No people.",
  );
  expect(message("Painter request failed: ")).toBe("Painter refused this.");
  expect(message()).toBe("Painter refused this.");
});

test("answers may be larger where clips come, and a kind that nobody speaks is told", async () => {
  expect([responseLimit("comfyui"), responseLimit("openai-images")]).toEqual([
    751_619_277, 268_435_456,
  ]);
  const unknown = { ...instance, type: "telepathy" as "fal" };
  await expect(createImageAdapter(unknown, { fetch })).rejects.toThrow(
    "Painter: this kind of image provider isn't available yet.",
  );
});
