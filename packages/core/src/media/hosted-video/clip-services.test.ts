/*
 * Tests the two clip services, OpenRouter and xAI, each against its own scripted server. For both
 * they check the listed models, the body of the submitted job and the events up to the finish. The
 * failures of both share one table, since each must end in the same kind of finish event. The
 * sample frame, its data URL and the video job at the top are used throughout, so a change to one
 * of them changes the expected bodies as well.
 */
import type { JobOptions } from "@velmora/testkit/media-server/job-script";
import {
  OpenRouterVideo,
  type OpenRouterVideoOptions,
} from "@velmora/testkit/media-server/openrouter-video";
import { XaiVideo } from "@velmora/testkit/media-server/xai-video";
import { expect, test } from "vitest";
import { allOf, madeRequest } from "../made-media.ts";
import type { VideoJob } from "../media-adapter.ts";
import { createOpenRouterVideo, pollDelay } from "./openrouter-video.ts";
import { trialJobs } from "./trial-jobs.ts";
import { createXaiVideo } from "./xai-video.ts";

const frame = { bytes: new Uint8Array([1, 2]), mime: "image/png", name: "a.png" };
/**
 * The bytes 1 and 2 of the frame in base64. The type and the bytes must agree with the frame
 * above, because the bodies are compared with this text.
 */
const url = "data:image/png;base64,AQI=";
const prompt = "A lighthouse";
const video: VideoJob = { seconds: 4, resolution: "480p", audio: true, firstFrame: frame };

const openRouter = (options: OpenRouterVideoOptions = {}) =>
  trialJobs("openrouter-video", createOpenRouterVideo, new OpenRouterVideo(options));
const xai = (options: JobOptions = {}, models: readonly string[] = []) =>
  trialJobs("xai-video", createXaiVideo, new XaiVideo(options), { models });

test("OpenRouter tells what its models make", async () => {
  const models = [
    { id: "none", supported_durations: [] },
    { id: "zeros", supported_durations: [0] },
    { id: "plain", supported_durations: [5], supported_frame_images: ["last_frame"] },
  ];
  const { adapter } = await openRouter({ models });
  // An array must match in length too, so this also shows that the models with no durations, or
  // only a duration of 0, are left out. The remaining one supports a last frame without a first,
  // and is listed as supporting neither.
  expect(await adapter.listModels()).toMatchObject([
    {
      modelId: "plain",
      capabilities: { video: { firstFrame: false, lastFrame: false, audio: "none" } },
    },
  ]);
  // Without scripted models the server offers its own film model, whose abilities the next test
  // takes from the list.
  const [film] = await (await openRouter()).adapter.listModels();
  expect(film).toMatchObject({
    ...{ displayName: "Film", source: "detected" },
    capabilities: {
      sizes: { classes: ["480p", "720p"] },
      video: { durations: { seconds: [4, 8] }, defaultSeconds: 8, lastFrame: true },
    },
  });
});

test("OpenRouter makes a clip, which is fetched with the key", async () => {
  const { adapter, server } = await openRouter({ looks: [{ json: { status: "pending" } }] });
  const [film] = await adapter.listModels();
  const job = { model: "maker/film", aspectRatio: "9:16", seed: 2 };
  // The abilities come from the listing, as they would for a chosen model, and they decide which
  // fields the job may hold.
  const more = { ...job, capabilities: film?.capabilities, video: { ...video, lastFrame: frame } };
  // The clip arrives as bytes and not as an address, because the adapter has already downloaded
  // it.
  expect(await allOf(adapter.generate(madeRequest(more)))).toEqual([
    { type: "queued", ahead: 0 },
    { type: "usage", costUsd: 0.4 },
    { type: "video", bytes: new Uint8Array(Buffer.from("a clip")) },
    { type: "finish", reason: "done" },
  ]);
  // Listing the models was the first request in the log, so the job is the second.
  expect(server.log[1]?.json).toEqual({
    ...{ model: "maker/film", prompt, duration: 4, resolution: "480p", aspect_ratio: "9:16" },
    ...{ generate_audio: true, seed: 2 },
    frame_images: [
      { type: "image_url", image_url: { url }, frame_type: "first_frame" },
      { type: "image_url", image_url: { url }, frame_type: "last_frame" },
    ],
  });
  // A model without the switch would refuse it.
  await allOf(adapter.generate(madeRequest({ model: "maker/film", video })));
  // Looks and downloads are logged between the two jobs, so only the posts are counted. The second
  // job asks for audio as well, but without the listed abilities the switch is left out.
  const posts = server.log.filter(({ method }) => method === "POST");
  expect(posts[1]?.json).not.toHaveProperty("generate_audio");
});

test("OpenRouter is asked more and more rarely, also by a job's id alone", async () => {
  // The pause starts at 2 seconds and grows by 1.5 with each look. The sixth is 9.5 seconds, and
  // the seventh would be 11 but stops at 10.
  const waits = [0, 1, 2, 3, 4, 5, 6, 7].map(pollDelay);
  expect(waits).toEqual([2000, 3500, 5000, 6500, 8000, 9500, 10_000, 10_000]);
  // This answer holds an id and no address to look at, and the job must still reach its end.
  const { adapter } = await openRouter({ answers: [{ json: { id: "job-1" } }] });
  const events = await allOf(adapter.generate(madeRequest({ video })));
  expect(events.at(-1)).toEqual({ type: "finish", reason: "done" });
});

test("xAI makes a clip", async () => {
  // The service counts progress in percent, so 40 becomes 0.4. Three looks at the running job give
  // just two progress events.
  const running = [{ json: { status: "pending", progress: 40 } }, { status: 202 }];
  const { adapter, server } = await xai({ looks: [...running, { status: 202, json: {} }] });
  const request = madeRequest({ model: "grok-imagine-video", aspectRatio: "9:16", video });
  expect(await allOf(adapter.generate(request))).toEqual([
    { type: "progress", fraction: 0.4 },
    { type: "progress" },
    { type: "usage", costUsd: 0.4 },
    { type: "video", url: "https://vidgen.x.ai/1.mp4" },
    { type: "finish", reason: "done" },
  ]);
  const body = { model: "grok-imagine-video", prompt, duration: 4, resolution: "480p" };
  // The match is exact, so it also shows that the ratio of 9:16 isn't sent along with this first
  // frame.
  expect(server.log[0]?.json).toEqual({ ...body, generate_audio: true, image: { url } });
  // A model that the user adds comes after the three built-in ones. The unknown "grok-9" gets
  // three resolutions, like the 1.5 models, and not two like the oldest name in the list.
  const listed = await (await xai({}, ["grok-9"])).adapter.listModels();
  expect(
    listed.map(({ modelId, capabilities }) => [modelId, capabilities.video?.resolutions?.length]),
  ).toEqual([
    ["grok-imagine-video-1.5", 3],
    ["grok-imagine-video-1.5-lite", 3],
    ["grok-imagine-video", 2],
    ["grok-9", 3],
  ]);
});

const refused = { reason: "refused" };
/**
 * A failure isn't retryable unless the case says so, as it does for xAI's internal error.
 */
const failed = (message: string, retryable = false) => ({
  reason: "error",
  error: { message, retryable },
});

// Some failures count as refusals: a message that speaks of unsafe content, xAI's code for denied
// permission, and a finished clip that didn't respect moderation, even though it has an address.
test.each<[typeof openRouter | typeof xai, object, object]>([
  [openRouter, { status: "failed" }, failed("Painter: the job failed")],
  [openRouter, { status: "expired", error: { message: "Too old" } }, failed("Painter: Too old")],
  [openRouter, { status: "failed", error: "Flagged as unsafe" }, refused],
  [
    openRouter,
    { status: "completed" },
    failed("Painter sent no image: the finished job had no video"),
  ],
  [openRouter, { status: "odd" }, failed("Painter sent no image: its status made no sense")],
  [xai, { status: "expired" }, failed("Painter: the job expired")],
  [
    xai,
    { status: "failed", error: { code: "internal_error", message: "Oops" } },
    failed("Painter: Oops", true),
  ],
  [xai, { status: "failed", error: { code: "permission_denied", message: "No" } }, refused],
  [
    xai,
    { status: "done", video: { url: "https://vidgen.x.ai/1.mp4", respect_moderation: false } },
    { error: { message: "Painter refused this: the clip was held back by moderation" } },
  ],
])("a clip that fails: %j", async (trial, json, finish) => {
  const { adapter } = await trial({ looks: [{ json }] });
  const events = await allOf(adapter.generate(madeRequest({ video })));
  // The array has one entry, so the finish must be the only event: no usage and no clip may come
  // before it.
  expect(events).toMatchObject([finish]);
});
