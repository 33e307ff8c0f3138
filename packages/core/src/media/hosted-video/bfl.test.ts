/*
 * Runs the Black Forest Labs adapter against a scripted test server and compares both ends: the
 * JSON body that the server got and the events that the adapter gave. One table covers the request
 * shapes of the model families, another the states that a look at a running job can show. Both go
 * through the same helper, which submits one request and collects its events until the end.
 */
import { BlackForestLabs } from "@velmora/testkit/media-server/black-forest-labs";
import type { JobOptions } from "@velmora/testkit/media-server/job-script";
import { expect, test } from "vitest";
import { BFL_MODELS } from "../catalog/bfl-models.ts";
import { lookUp } from "../catalog/capability-table.ts";
import { allOf, madeRequest } from "../made-media.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { createBfl } from "./bfl.ts";
import { trialJobs } from "./trial-jobs.ts";

async function run(request: Partial<ImageRequest> & { model: string }, options: JobOptions = {}) {
  // Each run gets a fresh server, so logs and scripted looks don't carry over between cases.
  const { adapter, server } = await trialJobs("bfl", createBfl, new BlackForestLabs(options));
  const capabilities = lookUp(BFL_MODELS, request.model);
  const events = await allOf(adapter.generate(madeRequest({ capabilities, ...request })));
  // The first logged request is the one that submits the job, and the looks at its state come
  // after it.
  return { events, sent: server.log[0]?.json };
}

/**
 * A single byte makes each picture recognisable in base64: 1, 2 and 3 become "AQ==", "Ag==" and
 * "Aw==", so a changed order of references would show.
 */
const picture = (byte: number) => ({
  ...{ bytes: new Uint8Array([byte]), mime: "image/png", name: "a.png" },
});
const references = [picture(1), picture(2), picture(3)];
const prompt = "A lighthouse";

test.each<[Partial<ImageRequest> & { model: string }, object]>([
  [
    { model: "flux-3-image", references, aspectRatio: "16:9", sizeClass: "2k" },
    { prompt, aspect_ratio: "16:9", resolution: "2k", images: ["AQ==", "Ag==", "Aw=="] },
  ],
  [
    { model: "flux-2-pro", references, width: 640, height: 480, seed: 3 },
    {
      ...{ prompt, width: 640, height: 480, seed: 3, output_format: "png" },
      ...{ input_image: "AQ==", input_image_2: "Ag==", input_image_3: "Aw==" },
    },
  ],
  [
    { model: "flux-3-video", video: { seconds: 6, audio: false, firstFrame: picture(1) } },
    { mode: "i2v", prompt, duration: 6, generate_audio: false, keyframes: "AQ==" },
  ],
  [
    { model: "flux-3-video", aspectRatio: "1:1", video: { seconds: 6, resolution: "hd" } },
    { mode: "t2v", prompt, duration: 6, aspect_ratio: "1:1", resolution: "hd" },
  ],
])("%j asks for what its model takes", async (request, body) => {
  const { events, sent } = await run(request);
  expect(sent).toEqual(body);
  const url = "https://delivery.bfl.ai/1";
  // The cost of 0.04 is 4 credits at 0.01 dollars. The seed 7 is the one in the server's result:
  // the first case sends no seed and the second sends 3, yet both expect 7.
  expect(events).toEqual([
    { type: "usage", costUsd: 0.04 },
    { type: "loading" },
    request.video ? { type: "video", url } : { type: "image", url, seed: 7 },
    { type: "finish", reason: "done" },
  ]);
});

// The first case answers with status 500 but a readable state, which still counts as progress. In
// the second, 1.5 is no fraction between 0 and 1, so the event comes without one.
test.each<[status: number, json: object, event: object]>([
  [500, { status: "Pending", progress: 0.5 }, { type: "progress", fraction: 0.5 }],
  [200, { status: "Pending", progress: 1.5 }, { type: "progress" }],
  [200, { status: "Content Moderated" }, { error: { message: "Painter refused this." } }],
  [
    200,
    { status: "Request Moderated", details: { "Moderation Reasons": ["Weapons", "Blood"] } },
    { reason: "refused", error: { message: "Painter refused this: Weapons, Blood" } },
  ],
  [
    404,
    { status: "Task not found" },
    { error: { message: "Painter lost the task.", retryable: true } },
  ],
  [
    200,
    { status: "Error", details: { error: "Bad size" } },
    { error: { message: "Painter sent no image: Bad size" } },
  ],
  [200, {}, { error: { message: "Painter sent no image: its answer had no status" } }],
])("a look that shows %i %j", async (status, json, event) => {
  const { events } = await run({ model: "flux-2-pro" }, { looks: [{ status, json }] });
  // Usage and loading come first, so the third event is the first that depends on the look.
  expect(events[2]).toMatchObject(event);
  // A partial match would let a stray fraction through, so events without an error must match in
  // full.
  if (!("error" in event)) expect(events[2]).toEqual(event);
});

// An unknown model such as "flux-9" is listed with the video family too, because the video table
// has one pattern that fits any name.
test("the models are known, and so is whether there is a key", async () => {
  const more = { apiKey: undefined, models: ["flux-3-video", "flux-9"] };
  const { adapter } = await trialJobs("bfl-video", createBfl, new BlackForestLabs(), more);
  const family = "flux3-video";
  expect(await adapter.listModels()).toMatchObject([
    { modelId: "flux-3-video", source: "default", capabilities: { family } },
    { modelId: "flux-9", source: "default", capabilities: { family } },
  ]);
  expect(await adapter.health()).toMatchObject({ ok: false, error: "This needs an API key." });
});
