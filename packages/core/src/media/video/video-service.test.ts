/*
 * Runs the video service against a scripted adapter in a trial studio, and looks at the sentences
 * that come back. The tests follow the limit on clips in a turn, the way from an image id to the
 * frames in a request, and the list of models. Each test gives the studio a job that yields the
 * adapter's events, so it decides what every call returns.
 */
import { type ImageCapabilities, imageId, type VideoCapabilities } from "@velmora/protocol/images";
import { mp4File } from "@velmora/testkit/media-files";
import { madePng } from "@velmora/testkit/media-server/made-png";
import { expect, test } from "vitest";
import { videoDependencies } from "../../backend/areas/media-dependencies.ts";
import { newMessage } from "../../sessions/new-message.ts";
import type { GenerateVideoInput } from "../../tools/generate-media/generate-video-tool.ts";
import { textOf, trialStudio } from "../making/trial-studio.ts";
import type { ImageEvent, ImageRequest } from "../media-adapter.ts";
import type { ScriptedJob } from "../scripted-dialect.ts";
import { VideoService } from "./video-service.ts";

const able = (video: Partial<VideoCapabilities> = {}): Partial<ImageCapabilities> => ({
  output: "video",
  video: {
    durations: { kind: "range", min: 2, max: 10 },
    defaultSeconds: 5,
    firstFrame: true,
    lastFrame: true,
    audio: "none",
    ...video,
  },
});
/**
 * One of the two can't work without a picture. Its capital letter also lets the tests ask for
 * "morph" and find it in any case.
 */
const models = { film: able(), Morph: able({ firstFrameRequired: true }) };
const clip = (file = mp4File({})): ImageEvent => ({ type: "video", bytes: new Uint8Array(file) });

/**
 * Builds the service on the trial's own registry and clock. The helper fills in a prompt, so a
 * test names only the input that it is about.
 */
async function studio(job: ScriptedJob, settings = {}) {
  const trial = await trialStudio({ models, job, settings });
  const { services, registry, clock, context } = trial;
  const videos = new VideoService({ ...videoDependencies(services), registry, clock });
  const generate = async (input: Partial<GenerateVideoInput> = {}, within = context) =>
    textOf(await videos.generate({ prompt: "?!", ...input }, within));
  return { ...trial, videos, generate };
}

test("a clip that fails leaves room for another, one that can't be kept doesn't", async () => {
  // Each call takes the next list from the front: a refusal, no events at all, a file that isn't a
  // video, and a good clip.
  const jobs: ImageEvent[][] = [
    [{ type: "finish", reason: "refused", error: { code: "provider_refused", message: "" } }],
    [],
    [clip(Buffer.from("<html>"))],
    [clip()],
  ];
  const { generate, services } = await studio(async function* () {
    yield* jobs.shift() ?? [];
  });
  expect(await generate()).toBe(
    "Studio refused this. That is final: tell the person, and don't reword the prompt to get past it.",
  );
  expect(await generate()).toBe("Studio made no video.");
  await expect(generate()).rejects.toThrow("What came back isn't an MP4 or WebM video.");
  // It is paid for all the same.
  const used = services.database.all("SELECT videos, video_seconds FROM usage_events");
  // One row after three calls: the refused and the empty one cost nothing. The 5 seconds are the
  // model's default length, as no length was asked for.
  expect(used).toEqual([{ videos: 1, video_seconds: 5 }]);
  expect(await generate()).toMatch(/^Generated a video with film \(5 s, 1024×1024, silent, made/);
  // The unusable file and the good clip fill both places, while the two calls that made nothing
  // gave theirs back.
  expect(await generate()).toMatch(/^That's the limit of 2 videos in one turn\./);
});

test("a clip begins and ends on pictures of the conversation", async () => {
  const requests: ImageRequest[] = [];
  const { generate, services, context } = await studio(async function* (request) {
    requests.push(request);
    yield clip();
  });
  // The picture must be stored and also appear in a message of the session, because ids are looked
  // up in the conversation's history.
  const { sha256: blob } = await services.blobs.put(madePng(3000, 1500), "image/png");
  const parts = [{ type: "image", mime: "image/png", blob } as const];
  await services.sessions.appendMessage(newMessage(context.sessionId, { role: "user", parts }));
  const id = imageId(blob);
  // Fails while the wish is being fitted, before a request is made.
  expect(await generate({ model: "morph" })).toBe(
    "Morph makes video only from a picture. Pass the id of one in first_frame, or choose another model.",
  );
  expect(await generate({ first_frame: "photo.png" })).toMatch(
    /^"photo.png" isn't an image id\. To start from an image file, open it with Read first/,
  );
  expect(await generate({ model: "morph", first_frame: id, last_frame: id })).toMatch(/^Generated/);
  const frame = { name: `frame-${id}.png` };
  // The first request belongs to the third call, as the two before it failed without reaching the
  // job. Both frames carry the same name because they come from one picture.
  expect(requests[0]?.video).toMatchObject({ firstFrame: frame, lastFrame: frame, seconds: 5 });
});

// The job yields nothing, since listing models makes no clip.
test("models are told of those that make clips, the person's choice first", async () => {
  const { videos, services, userId } = await studio(async function* () {});
  // Without this choice, film would be the usual model, as the first test shows.
  services.prefs.set(userId, ["models"], { video: "p/Morph" });
  const facts = { userId, mode: "chat", temporary: false } as const;
  expect(await videos.modelList(facts)).toBe(
    [
      "- p/Morph (Morph): 2 to 10 seconds, usually 5; silent; needs a picture to start from, in first_frame; prompt in plain sentences",
      "- p/film (film): 2 to 10 seconds, usually 5; silent; can start from and end on an image; prompt in plain sentences",
    ].join("\n"),
  );
  // Switching video off empties the list and makes the tool unavailable at once, on the same
  // service object.
  await services.settings.set("global", ["imageGeneration", "videoEnabled"], false);
  expect([await videos.available(facts), await videos.modelList(facts)]).toEqual([false, ""]);
});
