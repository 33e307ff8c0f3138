/*
 * Runs the Hugging Face adapter against a scripted server and checks what it sends and which
 * events come back. The helper `run` makes one generation for `maker/x` with a given provider
 * mapping and hands back the events, the request log and the request that followed the mapping
 * lookup. Two tables feed it: one of mappings that lead to a picture, with the path and body
 * expected for each, and one of failures with their exact messages. The last two tests cover
 * waiting in a queue and the merged model list.
 */
import { HuggingFace, type HuggingFaceOptions } from "@velmora/testkit/media-server/hugging-face";
import { expect, test } from "vitest";
import { trialJobs } from "../hosted-video/trial-jobs.ts";
import { allOf, madeRequest } from "../made-media.ts";
import { createHuggingFace } from "./huggingface.ts";

const live = { status: "live", providerId: "painter" };

/**
 * The suffix is glued to the model name, so ":together" pins a provider, while "y" asks for
 * `maker/xy`, which has no mapping on the server.
 */
async function run(mapping: object, suffix = "", more: HuggingFaceOptions = {}) {
  const service = new HuggingFace({ mappings: { "maker/x": mapping }, ...more });
  const { adapter, server } = await trialJobs("huggingface", createHuggingFace, service);
  const tuning = { steps: 9, guidance: 4 };
  const request = madeRequest({ model: `maker/x${suffix}`, width: 64, height: 32, tuning });
  const events = await allOf(adapter.generate(request));
  // The first request in the log looks up the mapping and the second goes to the provider, so
  // `sent` is undefined when no provider was asked.
  return { events, log: server.log, sent: server.log[1] };
}

const prompt = "A lighthouse";
const settings = { width: 64, height: 32, num_inference_steps: 9, guidance_scale: 4 };
const image_size = { width: 64, height: 32 };
/**
 * Here the step count is called `steps`, and the guidance of 4 must not turn up: `toEqual` would
 * fail on an extra field.
 */
const images = { prompt, width: 64, height: 32, steps: 9 };

// In the first row both providers are live and `hf-inference` wins although the mapping names it
// second, since the adapter's own table sets the order. In the second a pinned provider is asked
// even while "staging", and as it has no `providerId` the body carries `maker/x` itself. The two
// replicate rows differ in the ":v1" alone, which moves from the id into the body as `version`.
test.each<[mapping: object, suffix: string, path: string, body: object]>([
  [
    { "fal-ai": live, "hf-inference": live },
    "",
    "/hf-inference/models/painter",
    { inputs: prompt, parameters: settings },
  ],
  [
    { together: { status: "staging" } },
    ":together",
    "/together/v1/images/generations",
    { ...images, model: "maker/x", response_format: "base64" },
  ],
  [
    { nscale: live },
    "",
    "/nscale/v1/images/generations",
    { ...images, model: "painter", response_format: "b64_json" },
  ],
  [
    { replicate: { status: "live", providerId: "a/b:v1" } },
    "",
    "/replicate/v1/predictions",
    { version: "v1", input: { prompt, ...settings } },
  ],
  [
    { replicate: { status: "live", providerId: "a/b" } },
    "",
    "/replicate/v1/models/a/b/predictions",
    { input: { prompt, ...settings } },
  ],
  [{ "fal-ai": live }, "", "/fal-ai/painter", { prompt, ...settings, image_size }],
])("with %j, maker/x%s is asked for at %s", async (mapping, suffix, path, body) => {
  const { events, log, sent } = await run(mapping, suffix);
  expect(events).toEqual([
    expect.objectContaining({ type: "image" }),
    { type: "finish", reason: "done" },
  ]);
  expect(sent?.url.pathname).toBe(path);
  expect(sent?.json).toEqual(body);
  // The lookup goes to the public hub, so the key must not travel with it.
  expect(log[0]?.headers.has("authorization")).toBe(false);
});

const answered = (json: object) => ({ answers: [{ json }] });

// The first four rows fail before any provider is asked, the others on what the provider answers.
// In the third, `together` has a route but isn't live, so the message names a and b alone.
test.each<[mapping: object, suffix: string, options: HuggingFaceOptions, message: string]>([
  [{}, ":wavespeed", {}, `Velmora can't speak to the provider "wavespeed" yet.`],
  [{}, "", {}, "No provider is serving maker/x right now."],
  [
    { a: live, b: live, together: { status: "error" } },
    "",
    {},
    "maker/x is only served by a, b, which Velmora can't speak to through Hugging Face yet.",
  ],
  [{}, "y", {}, `Hugging Face doesn't know the model "maker/xy".`],
  [{ "hf-inference": live }, "", answered({ data: [{}] }), "Painter sent no image."],
  [
    { replicate: { status: "live" } },
    "",
    answered({ error: "Out of memory" }),
    "Painter sent no image: Out of memory",
  ],
  [
    { replicate: { status: "live" } },
    "",
    answered({ status: "processing" }),
    "Painter is taking too long on Replicate. Try again, or add Replicate as its own provider.",
  ],
  [
    { "fal-ai": live },
    "",
    answered({ response_url: "here" }),
    "Painter sent no image: its answer had no queue address",
  ],
])("%j%s with %j: %s", async (mapping, suffix, options, message) => {
  const { events } = await run(mapping, suffix, options);
  // An array of one must match in length too, so the failure is the only event.
  expect(events).toMatchObject([{ reason: "error", error: { message, retryable: false } }]);
});

test("a job in fal's queue is waited for, also while its service is busy", async () => {
  // Three looks give a single "progress": a 503 neither ends the wait nor shows up as an event.
  const looks = [{ status: 503 }, { json: { status: "IN_PROGRESS" } }, { status: 503 }];
  const { events } = await run({ "fal-ai": live }, "", { looks });
  expect(events.map(({ type }) => type)).toEqual(["progress", "image", "finish"]);
});

test("models are those typed in and those of the public list", async () => {
  const models = ["own/painter"];
  const more = { models };
  const { adapter } = await trialJobs("huggingface", createHuggingFace, new HuggingFace(), more);
  const listed = await adapter.listModels();
  expect(listed.map(({ modelId, source }) => `${modelId} ${source}`)).toEqual([
    "own/painter default",
    "maker/painter detected",
  ]);
  expect(await adapter.health()).toMatchObject({ ok: true });
});
