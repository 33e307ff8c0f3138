/*
 * Wraps a scripted adapter in `withImageLimits` and compares the messages that reach it and the
 * events that come back. Stored images live in one map under their hash. `trial` builds a limited
 * adapter with its own overlay and its own memory of refusals, so several calls of `send` on one
 * trial act like later turns of a conversation, while a new trial starts afresh. `told` flattens
 * messages, tool results included, into lists that are easy to compare.
 */
import { createHash, randomBytes } from "node:crypto";
import type { ImagePart, Message, Part } from "@velmora/protocol/messages";
import sharp from "sharp";
import { expect, test } from "vitest";
import { madeMessage } from "../../sessions/made-message.ts";
import type { ChatRequest, ModelAdapter, StreamEvent } from "../model-adapter.ts";
import { BlobOverlay } from "./blob-overlay.ts";
import { MB } from "./fit-image.ts";
import { refusesImage, withImageLimits } from "./image-limits.ts";
import { IMAGE_POLICIES, type ImagePolicy, imagePolicyOf } from "./image-policies.ts";

const blobs = new Map<string, Uint8Array>();

/**
 * The type is only what the part declares; a test may give one that the bytes contradict.
 */
function stored(bytes: Uint8Array, mime = "image/png"): ImagePart {
  const blob = createHash("sha256").update(bytes).digest("hex");
  blobs.set(blob, bytes);
  return { type: "image", mime, blob };
}

/**
 * An unknown name rejects, as reading a file that doesn't exist would.
 */
const readBlob = async (name: string) => blobs.get(name) ?? Promise.reject(new Error("ENOENT"));

/**
 * `file` hangs random bytes behind this pixel, so its images differ in their hash and the refusal
 * of one doesn't touch another.
 */
const dot = await sharp({ create: { width: 1, height: 1, channels: 3, background: "red" } })
  .png()
  .toBuffer();

/** A single pixel, and behind it what makes the file as long. */
const file = (size = 100) => stored(Buffer.concat([dot, randomBytes(size - dot.length)]));

const user = (...parts: Part[]) => madeMessage("user", [...parts]);

const end: StreamEvent = { type: "finish", reason: "end" };
/**
 * The text has to hold the word "image" and a complaint such as "exceeds", or it wouldn't count as
 * a refusal of an image.
 */
const message = "messages.3: image exceeds 5 MB maximum";
const refusal: StreamEvent = {
  type: "finish",
  reason: "error",
  error: { code: "provider_error", message },
};

/** An adapter whose provider refuses as many requests as `refusals` says, and notes them all. */
function trial(policy: ImagePolicy, refusals = 0, before: StreamEvent[] = []) {
  const overlay = new BlobOverlay(readBlob);
  const sent: (readonly Message[])[] = [];
  let left = refusals;
  const adapter: ModelAdapter = {
    type: "anthropic",
    listModels: async () => [],
    health: async () => ({ ok: true, latencyMs: 1, warnings: [] }),
    async *stream(request) {
      // Noted before any event, so refused attempts are in the list too.
      sent.push(request.messages);
      yield* before;
      // With `refusals` at 1 the first request brings `left` to 0 and is refused; the second
      // brings it to -1 and succeeds.
      left -= 1;
      yield left >= 0 ? refusal : end;
    },
  };
  const limited = withImageLimits(adapter, overlay, policy, readBlob);
  return {
    overlay,
    sent,
    async send(messages: readonly Message[]) {
      // A signal that is never aborted, since an aborted one would rule out the retries.
      const { signal } = new AbortController();
      const request: ChatRequest = { model: "m", system: [], messages, maxOutputTokens: 9, signal };
      const events: StreamEvent[] = [];
      for await (const event of limited.stream(request)) events.push(event);
      return events;
    },
  };
}

/** Each image as "image", each text as itself. */
const told = (messages: readonly Message[] | undefined) =>
  messages?.flatMap(({ parts }) =>
    parts
      .flatMap((part) => (part.type === "tool_result" ? part.content : [part]))
      .map((part) => (part.type === "text" ? part.text : part.type)),
  );

test("a request without anything to change passes through as it is", async () => {
  const { send, sent } = trial(IMAGE_POLICIES.anthropic);
  const messages = [user({ type: "text", text: "Hello" }, file())];
  expect(await send(messages)).toEqual([end]);
  // The identity counts here, not just equal content: the list must not be rebuilt when nothing
  // changes.
  expect(sent[0]).toBe(messages);
});

test("a large image is sent as a reduced copy that the adapter can read, also from a tool", async () => {
  // 135,000 bytes of noise stay well below 1 MB, so only the side of 300 is over its limit.
  const data = randomBytes(300 * 150 * 3);
  const png = await sharp(data, { raw: { width: 300, height: 150, channels: 3 } })
    .png()
    .toBuffer();
  // Declared as JPEG although the bytes are PNG; the copy must carry the type that it really has.
  const content = [stored(png, "image/jpeg")];
  const { send, sent, overlay } = trial({ maxSide: 100, maxBytes: MB });
  await send([user({ type: "tool_result", callId: "c", content })]);
  expect(told(sent[0])).toEqual([
    "image",
    "[This image was reduced to 100×50 pixels to fit what the provider takes]",
  ]);
  const [part] = sent[0]?.[0]?.parts ?? [];
  const image = part?.type === "tool_result" ? part.content[0] : undefined;
  expect(image).toMatchObject({ mime: "image/png", blob: expect.stringMatching(/^[\da-f]{64}$/) });
  // The copy was never stored, so only the overlay can answer for its name.
  const copy = await overlay.read(image?.type === "image" ? image.blob : "");
  expect(copy.length).toBeLessThan(png.length);
});

test("servers on people's own computers get PNG for WebP, whatever its size", async () => {
  // 40×30 pixels are within every limit, so nothing but `withoutWebp` can cause a conversion.
  const webp = stored(await sharp(dot).resize(40, 30).webp().toBuffer(), "image/webp");
  const mimes = async (type: "llamacpp" | "openai-compatible", baseUrl: string) => {
    const { send, sent } = trial(imagePolicyOf({ type, baseUrl }));
    await send([user(webp)]);
    // Parts that aren't images stay in the list, so the expectations below also show that a
    // conversion at full size adds no note.
    return sent[0]?.[0]?.parts.map((part) => (part.type === "image" ? part.mime : part));
  };
  expect(await mimes("llamacpp", "https://gpu.example.org")).toEqual(["image/png"]);
  expect(await mimes("openai-compatible", "http://127.0.0.1:1234")).toEqual(["image/png"]);
  // A server elsewhere on the same protocol keeps its WebP.
  expect(await mimes("openai-compatible", "https://openrouter.ai")).toEqual(["image/webp"]);
});

test("too many, too heavy, broken and missing images become notes", async () => {
  // This policy allows 8 images, so the first two of ten give way.
  const counted = trial(IMAGE_POLICIES.mistral);
  await counted.send([user(...Array.from({ length: 10 }, () => file()))]);
  const surplus = "[An earlier image is left out: a request can hold at most 8 images]";
  expect(told(counted.sent[0])).toEqual([surplus, surplus, ...new Array(8).fill("image")]);

  const weighed = trial(IMAGE_POLICIES.anthropic);
  // Each file is below the 5 MB for one image, but eight make 32 MB. The newest six come to
  // exactly 24 MB, which is still allowed.
  await weighed.send([user(...Array.from({ length: 8 }, () => file(4 * MB)))]);
  const total =
    "[An earlier image is left out to keep the request within the provider's size limit]";
  expect(told(weighed.sent[0])).toEqual([total, total, ...new Array(6).fill("image")]);

  const odd = trial(IMAGE_POLICIES.anthropic);
  const missing: ImagePart = { type: "image", mime: "image/png", blob: "gone" };
  // Random bytes without a signature, a PNG cut off after 60 bytes, and a name that isn't stored.
  // The first two are small enough to pass the limits, so it is the check for readability that
  // stops them. The request itself must still succeed.
  expect(
    await odd.send([user(stored(randomBytes(100)), stored(dot.subarray(0, 60)), missing)]),
  ).toEqual([end]);
  expect(told(odd.sent[0])).toEqual([
    UNREADABLE,
    UNREADABLE,
    "[An image is left out: its file is missing]",
  ]);
});

/**
 * The test above may use this constant because its body runs only after the whole module has
 * loaded.
 */
const UNREADABLE = "[An image is left out: it can't be read]";
const LEFT_OUT = "[An image is left out: the provider could not take it]";

test("a refused request goes again without its earlier images, then without any", async () => {
  const messages = [user(file()), user(file())];
  // One refusal costs only the images before the last message; the newest one goes again.
  const once = trial(IMAGE_POLICIES.anthropic, 1);
  expect(await once.send(messages)).toEqual([end]);
  expect(once.sent.map(told)).toEqual([
    ["image", "image"],
    [LEFT_OUT, "image"],
  ]);
  // The same trial remembers the first image, so it is left out from the start and no further
  // retry is needed.
  await once.send([...messages, user(file())]);
  expect(told(once.sent[2])).toEqual([LEFT_OUT, "image", "image"]);

  // More refusals than retries: the request goes whole, then with the last message's image, then
  // with none. After these three the refusal itself is passed on.
  const always = trial(IMAGE_POLICIES.anthropic, 9);
  expect(await always.send(messages)).toEqual([refusal]);
  expect(told(always.sent[2])).toEqual([LEFT_OUT, LEFT_OUT]);
  expect(always.sent).toHaveLength(3);

  // With no image before the last message there is nothing to strip in the first step, so the last
  // one goes at once instead of the same request being repeated.
  const onlyLast = trial(IMAGE_POLICIES.anthropic, 1);
  await onlyLast.send([user({ type: "text", text: "Hello" }), user(file())]);
  expect(onlyLast.sent.map(told)).toEqual([
    ["Hello", "image"],
    ["Hello", LEFT_OUT],
  ]);
});

test("a reduced copy that was refused isn't sent again", async () => {
  const png = await sharp({ create: { width: 300, height: 9, channels: 3, background: "red" } })
    .png()
    .toBuffer();
  // The first `send` takes two requests, one with the copy and one with the note. The second
  // reduces the image to the same copy, finds its hash among the rejected and needs only one,
  // which makes three.
  const { send, sent } = trial({ maxSide: 100, maxBytes: MB }, 1);
  await send([user(stored(png))]);
  await send([user(stored(png))]);
  expect(sent).toHaveLength(3);
  expect(told(sent[2])).toEqual([LEFT_OUT]);
});

test("a refusal after the reply began is the reply's end", async () => {
  const text: StreamEvent = { type: "text", delta: "Hello" };
  // The text is the first event, so the reply is already being passed on when the refusal comes. A
  // retry would then repeat what was already given out.
  const { send, sent } = trial(IMAGE_POLICIES.anthropic, 1, [text]);
  expect(await send([user(file())])).toEqual([text, refusal]);
  expect(sent).toHaveLength(1);
});

// A refusal needs both the whole word "image" or "images" and a complaint: "imagery" fails the
// first, "busy" the second. Neither capitals nor the underscore in "MEDIA_TYPE" stand in the way.
test.each([
  ["Could not process image", true],
  ["Unsupported MEDIA_TYPE for images", true],
  ["imagery is too large", false],
  ["The image model is busy", false],
])("%j refuses an image: %s", (text, refuses) => {
  expect(refusesImage({ code: "provider_error", message: text })).toBe(refuses);
});
