/*
 * Runs the fal adapter against a fake fal server, for clips, sounds and pictures. The tests check
 * both sides: the models and events the adapter gives, and the requests the server has logged.
 * Between them they cover how schemas describe models and shape jobs, how seldom those schemas are
 * fetched, and which event comes of each state of a job.
 */
import { Fal, type FalModel, type FalOptions } from "@velmora/testkit/media-server/fal";
import { expect, test } from "vitest";
import { allOf, madeRequest } from "../made-media.ts";
import { createFal } from "./fal.ts";
import { trialJobs } from "./trial-jobs.ts";

/**
 * These two bytes are `AQI=` in base64, which is how they turn up in the data URLs below.
 */
const frame = { bytes: new Uint8Array([1, 2]), mime: "image/png", name: "a.png" };

const prompt = { type: "string" };
const films: readonly FalModel[] = [
  { id: "a/text", category: "text-to-video", name: "A", input: { prompt } },
  { id: "b/text", category: "text-to-video", name: "B", input: { prompt } },
  {
    id: "a/image",
    category: "image-to-video",
    input: { prompt, image_url: {}, duration: { enum: ["5", "10"] } },
    required: ["prompt", "image_url"],
  },
];

test("models for clips are described by their schemas, which also shape their jobs", async () => {
  // `own/film` is unknown to the server and `b/text` is known, so the two take different ways into
  // the list.
  const models = ["own/film", "b/text"];
  const { adapter, server } = await trialJobs("fal-video", createFal, new Fal({ models: films }), {
    models,
  });
  const listed = await adapter.listModels();
  // The typed model that was found comes before the one that wasn't, whatever order they were
  // typed in. `b/text` is also found by its category, yet is listed once. A model without a
  // display name shows its id.
  expect(listed.map((model) => [model.modelId, model.displayName, model.source])).toEqual([
    ["b/text", "B", "default"],
    ["own/film", "own/film", "default"],
    ["a/text", "A", "detected"],
    ["a/image", "a/image", "detected"],
  ]);
  // `a/image` is last. Its schema requires `image_url`, hence the required first frame, and its
  // durations are strings there but numbers here.
  expect(listed.at(-1)?.capabilities).toMatchObject({
    family: "fal-video",
    video: { firstFrameRequired: true, durations: { seconds: [5, 10] } },
  });
  const video = { seconds: 10, firstFrame: frame };
  const events = await allOf(adapter.generate(madeRequest({ model: "a/image", video })));
  expect(events).toEqual([
    { type: "video", url: "https://v3.fal.media/1.mp4", seed: 7 },
    { type: "finish", reason: "done" },
  ]);
  // Two for the categories and one for the typed ids: nothing was read again for the job.
  expect(server.log.filter(({ url }) => url.pathname === "/v1/models")).toHaveLength(3);
  // The lookups are no POSTs, so the first POST in the log is the job.
  const job = server.log.find(({ method }) => method === "POST");
  const image_url = "data:image/png;base64,AQI=";
  // The 10 seconds go back to the string `"10"` that the schema's enum asks for.
  expect(job?.json).toEqual({ prompt: "A lighthouse", duration: "10", image_url });
});

test("models for sounds are described by their schemas too", async () => {
  // This model has `text` where the others have `prompt`.
  const input = { text: {}, voice: { enum: ["Aria", "Bill"] } };
  const sounds: readonly FalModel[] = [
    { id: "a/speech", category: "text-to-speech", input },
    { id: "a/music", category: "text-to-audio", input: { prompt, lyrics: {} } },
  ];
  // A sound within the answer itself, so the event below carries bytes and no address.
  const result = { audio: { url: "data:audio/mpeg;base64,AQI=" } };
  const service = new Fal({ models: sounds, result });
  const { adapter, server } = await trialJobs("fal-audio", createFal, service, {
    models: ["own/foley"],
  });
  const listed = await adapter.listModels();
  // `own/foley` has no schema to tell its kind, and falls back to plain sounds.
  expect(listed.map(({ modelId, capabilities }) => [modelId, capabilities.audio?.kinds])).toEqual([
    ["own/foley", ["sound"]],
    ["a/speech", ["speech"]],
    ["a/music", ["music"]],
  ]);
  const audio = { kind: "speech", voice: "Bill" } as const;
  expect(await allOf(adapter.generate(madeRequest({ model: "a/speech", audio })))).toEqual([
    { type: "audio", bytes: new Uint8Array([1, 2]) },
    { type: "finish", reason: "done" },
  ]);
  const job = server.log.find(({ method }) => method === "POST");
  // The prompt has moved to `text`, the name in this model's schema.
  expect(job?.json).toEqual({ text: "A lighthouse", voice: "Bill" });
});

test("a provider that nobody asked for its models reads a model's schema for its first job", async () => {
  const service = new Fal({ models: films });
  const { adapter, server } = await trialJobs("fal-video", createFal, service);
  const video = { seconds: 5 };
  // Two jobs one after the other: the first fetches the schema, the second finds it stored.
  for (const _ of [1, 2]) await allOf(adapter.generate(madeRequest({ model: "a/image", video })));
  expect(server.log.filter(({ url }) => url.pathname === "/v1/models")).toHaveLength(1);
  // A job makes three requests here: the POST, one look and the fetching of its result. The third
  // from the end is thus the second job's POST.
  expect(server.log.at(-3)?.json).toEqual({ prompt: "A lighthouse", duration: "5" });
});

test("models for pictures are those typed in and those found", async () => {
  const models = ["fal-ai/flux-2-pro"];
  const { adapter } = await trialJobs("fal", createFal, new Fal(), { models });
  expect(await adapter.listModels()).toMatchObject([
    { modelId: "fal-ai/flux-2-pro", source: "default" },
    {
      modelId: "fal-ai/flux/schnell",
      source: "detected",
      displayName: "FLUX.1 [schnell]",
      capabilities: { maxCount: 4 },
    },
  ]);
  expect(await adapter.health()).toMatchObject({ ok: true });
});

test("a model for pictures takes sizes in its own way, and may send one alone", async () => {
  // An optional choice, as a schema with `anyOf` states it: one of the values, or null.
  const values = (...all: string[]) => ({ anyOf: [{ enum: all }, { type: "null" }] });
  const banana: FalModel = {
    id: "fal-ai/nano-banana-pro",
    category: "text-to-image",
    input: {
      ...{ prompt, num_images: { maximum: 4 }, output_format: values("png", "jpeg") },
      ...{ aspect_ratio: values("auto", "16:9", "1:1"), resolution: values("1K", "2K", "4K") },
    },
  };
  // A lone `image` in place of the `images` list, which `falResults` takes as a list of one.
  const result = { image: { url: "https://v3.fal.media/1.png" } };
  const { adapter, server } = await trialJobs(
    "fal",
    createFal,
    new Fal({ models: [banana], result }),
  );
  const request = { model: banana.id, aspectRatio: "16:9", sizeClass: "2K" };
  expect(await allOf(adapter.generate(madeRequest(request)))).toEqual([
    { type: "image", url: "https://v3.fal.media/1.png" },
    { type: "finish", reason: "done" },
  ]);
  // As fitted while the model's schema couldn't be read.
  await allOf(adapter.generate(madeRequest({ model: banana.id, width: 1344, height: 768 })));
  const format = { prompt: "A lighthouse", output_format: "png" };
  // Requests without a body drop out, which leaves the two jobs. The second gave 1344 by 768, a
  // ratio of 1.75, and 16:9 is the nearest the model offers. It named no size class, so no
  // `resolution` is sent.
  expect(server.log.flatMap(({ json }) => json ?? [])).toEqual([
    { ...format, aspect_ratio: "16:9", resolution: "2K" },
    { ...format, aspect_ratio: "16:9" },
  ]);
  // `auto` is no ratio and isn't listed as one, and `4K` isn't among the classes either.
  expect((await adapter.listModels())[0]?.capabilities).toMatchObject({
    sizes: { kind: "aspect", ratios: ["16:9", "1:1"], classes: ["1K", "2K"] },
    maxCount: 4,
    seed: false,
  });
});

/**
 * The server's answer to a look at the job, in place of its usual one.
 */
const look = (json: object): FalOptions => ({ looks: [{ json }] });
const failed = (error: string, error_type: string) =>
  look({ status: "COMPLETED", error, error_type });

// Each row holds what the server does and a part of the first event that must come of it. The two
// `IN_QUEUE` rows differ because a position of 0 is still a position, while a missing one tells
// nothing about the queue. Of the failures, `runner_disconnected` may be tried again and
// `bad_request` may not.
test.each<[FalOptions, object]>([
  [look({ status: "IN_QUEUE" }), { type: "loading" }],
  [look({ status: "IN_QUEUE", queue_position: 0 }), { type: "queued", ahead: 0 }],
  [
    look({ status: "LOST" }),
    { error: { message: "Painter sent no image: its status made no sense" } },
  ],
  [
    failed("No runner left", "runner_disconnected"),
    { error: { message: "Painter: No runner left", retryable: true } },
  ],
  [failed("Bad seed", "bad_request"), { error: { retryable: false } }],
  [failed("Against the rules", "content_policy_violation"), { reason: "refused" }],
  [
    { result: { images: [{ url: "https://v3.fal.media/1.png" }], has_nsfw_concepts: [true] } },
    { reason: "refused", error: { message: "Painter refused this." } },
  ],
  [{ result: {} }, { reason: "error", error: { message: "Painter sent no image." } }],
  [
    { result: { images: [{ url: "data:image/png;base64,AQI=" }], prompt: "A tall lighthouse" } },
    { type: "image", bytes: new Uint8Array([1, 2]), revisedPrompt: "A tall lighthouse" },
  ],
])("what a job says: %j", async (options, first) => {
  const { adapter } = await trialJobs("fal", createFal, new Fal(options));
  // Only the first event counts here, since a picture is followed by its finish.
  const [event] = await allOf(adapter.generate(madeRequest({ model: "fal-ai/flux/schnell" })));
  expect(event).toMatchObject(first);
});
