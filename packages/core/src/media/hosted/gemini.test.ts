/*
 * Runs the Gemini adapter against a scripted server, for pictures by the Gemini API and Vertex AI
 * and for clips. The tests compare the events that come out with the requests the server logged.
 * They cover which models are listed, what is sent, how an answer without a result is worded, and
 * how long a file is waited for.
 */
import { Gemini, type GeminiOptions } from "@velmora/testkit/media-server/gemini";
import { expect, test } from "vitest";
import { allOf, madeInstance, madeRequest } from "../made-media.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { trialMediaServer } from "../trial-media-server.ts";
import { createGemini } from "./gemini.ts";
import { trialHosted } from "./trial-hosted.ts";

const picture = { bytes: new Uint8Array([1, 2]), mime: "image/png", name: "a.png" };
/**
 * The picture above as it travels: the bytes 1 and 2 are "AQI=" in base64.
 */
const inline = { mime_type: "image/png", data: "AQI=" };

test("models are those that make pictures by this route", async () => {
  const supportedGenerationMethods = ["generateContent"];
  const model = (name: string, more = {}) => ({ name, supportedGenerationMethods, ...more });
  // Each entry meets one rule. The first is also set on the instance, and "gemini-x" passes by its
  // display name alone. "gemini-3-pro" has no picture word, the next two are excluded by id, and
  // "veo-image" lacks the generateContent method.
  const first = [
    model("models/gemini-3-pro-image", { displayName: "Nano Banana Pro" }),
    model("models/gemini-x", { displayName: "X Image", description: "Draws." }),
    model("models/gemini-3-pro"),
    model("models/imagen-4"),
    model("models/image-embedding"),
    model("models/veo-image", { supportedGenerationMethods: ["predict"] }),
  ];
  // Six pages with the first one, but reading stops after five, so "image-6" is missing from the
  // expected list.
  const others = [2, 3, 4, 5, 6].map((page) => [model(`models/image-${page}`)]);
  const service = new Gemini({ pages: [first, ...others] });
  const { adapter } = await trialHosted("gemini", service, { models: ["gemini-3-pro-image"] });
  const listed = await adapter.listModels();
  expect(listed.map(({ modelId, source }) => `${modelId} ${source}`)).toEqual([
    "gemini-3-pro-image default",
    "gemini-x detected",
    ...[2, 3, 4, 5].map((page) => `image-${page} detected`),
  ]);
  expect(listed[1]).toMatchObject({ displayName: "X Image", description: "Draws." });
});

test("Vertex AI is asked for pictures alone", async () => {
  const models = ["gemini-2.5-flash-image"];
  const { adapter, server } = await trialHosted("vertex", new Gemini(), { models });
  expect(await adapter.health()).toMatchObject({ ok: true, latencyMs: null });
  expect(await adapter.listModels()).toMatchObject([{ modelId: models[0], source: "default" }]);
  // Neither the health check nor the listing made a request, which also makes the picture request
  // below the first in the log.
  expect(server.log).toEqual([]);
  const request = { model: "gemini-2.5-flash-image", references: [picture], sizeClass: "1K" };
  expect(await allOf(adapter.generate(madeRequest(request)))).toMatchObject([
    { type: "image" },
    { reason: "done" },
  ]);
  expect(server.log[0]?.url.pathname).toBe(
    "/v1/publishers/google/models/gemini-2.5-flash-image:generateContent",
  );
  // No aspect ratio was asked for, so imageConfig holds the size alone.
  expect(server.log[0]?.json).toEqual({
    contents: [{ parts: [{ text: "A lighthouse" }, { inline_data: inline }] }],
    generationConfig: { responseModalities: ["IMAGE"], imageConfig: { imageSize: "1K" } },
  });
});

test("the Gemini API makes pictures in the version that knows them", async () => {
  const { adapter } = await trialHosted("gemini", new Gemini());
  const events = await allOf(adapter.generate(madeRequest({ model: "gemini-3-pro-image" })));
  expect(events).toMatchObject([{ type: "image" }, { reason: "done" }]);
});

const finished = (finishReason: string) => ({ candidates: [{ finishReason }] });

// The finish reason decides both the wording and whether a retry is offered: IMAGE_OTHER may pass,
// STOP may not. OTHER as a block reason is a refusal, though as a finish reason it would be
// retryable.
test.each([
  [finished("SPII"), "Painter refused this: it may hold personal information", false],
  [finished("SAFETY"), "Painter refused this.", false],
  [finished("IMAGE_OTHER"), "Painter sent no image: IMAGE_OTHER", true],
  [finished("STOP"), "Painter sent no image: STOP", false],
  [{ promptFeedback: { blockReason: "OTHER" } }, "Painter refused this.", false],
])("an answer without a picture: %j", async (json, message, retryable) => {
  const { adapter } = await trialHosted("gemini", new Gemini({ answers: [{ json }] }));
  expect(await allOf(adapter.generate(madeRequest()))).toMatchObject([
    { error: { message, retryable } },
  ]);
});

/**
 * The base URL ends in a version, which the adapter has to strip before adding its own. A pause of
 * 0 lets the polling tests run without waiting.
 */
async function trialVideo(options: GeminiOptions) {
  const server = await trialMediaServer(new Gemini(options));
  const settings = { preset: "gemini-video", apiKey: "right-key" };
  const instance = madeInstance("gemini", `${server.url}/v1beta`, settings);
  const adapter = createGemini(instance, { fetch }, { filePollMs: 0 });
  const make = (video: ImageRequest["video"] = { seconds: 8 }) =>
    allOf(adapter.generate(madeRequest({ model: "gemini-omni-1.1-flash", video })));
  return { adapter, server, make };
}

test("a clip is fetched once its file is ready, from the service's own address", async () => {
  // Two unready states make two progress events before the clip.
  const { adapter, server, make } = await trialVideo({ fileStates: ["PROCESSING", "PROCESSING"] });
  expect(await adapter.listModels()).toMatchObject([
    { modelId: "gemini-omni-1.1-flash", capabilities: { output: "video" }, source: "catalog" },
  ]);
  expect(await make({ seconds: 8, resolution: "720p", firstFrame: picture })).toEqual([
    { type: "progress" },
    { type: "progress" },
    { type: "video", bytes: new Uint8Array(Buffer.from("a clip")) },
    { type: "finish", reason: "done" },
  ]);
  // The aspect ratio is absent here because the request had none. The picture comes before the
  // text.
  expect(server.log[0]?.json).toEqual({
    model: "gemini-omni-1.1-flash",
    input: [
      { type: "image", ...inline },
      { type: "text", text: "A lighthouse" },
    ],
    store: false,
    response_format: { type: "video", resolution: "720p", delivery: "uri" },
    generation_config: { video_config: { task: "image_to_video" } },
  });
});

test("a file that never gets ready is given up", async () => {
  // The first 100 looks each give a progress event and the 101st gives the error, which makes 101
  // events.
  const { make } = await trialVideo({ fileStates: Array(101).fill("PROCESSING") });
  const events = await make();
  expect(events).toHaveLength(101);
  expect(events.at(-1)).toMatchObject({
    error: { message: "Painter could not prepare the video file.", retryable: false },
  });
});

const withClip = (video: object) => [
  { type: "model_output", content: [{ type: "video", ...video }] },
];

// An error text can turn a failed job into a refusal, as "Flagged." does, while the bare status
// stays an error. In the last row the address has no file id, so the job ends without asking that
// host for anything.
test.each([
  [{ status: "failed" }, "error", "Painter: the job ended as failed"],
  [
    { status: "failed", errors: [{ message: "Flagged." }] },
    "refused",
    "Painter refused this: Flagged.",
  ],
  [{ status: "incomplete" }, "refused", "Painter refused this."],
  [{ status: "completed" }, "error", "Painter sent no image: its answer had no video"],
  [
    { status: "completed", steps: withClip({ uri: "https://elsewhere.test/clip" }) },
    "error",
    "Painter sent no image: the video had no file",
  ],
])("a job without a clip: %j", async (json, reason, message) => {
  const { make } = await trialVideo({ answers: [{ json }] });
  // The match is on the whole list, so the finish has to be the sole event.
  expect(await make()).toMatchObject([{ reason, error: { message } }]);
});
