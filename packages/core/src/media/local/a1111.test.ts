/*
 * Runs the adapter with real fetch calls against a scripted test server, and checks both the
 * events that come out and the requests that the server logged. The options script the server:
 * lists for what it offers, looks for its progress answers, result for how a job ends. Each
 * painter call makes a fresh server and adapter, so neither the log nor the memory of an unloaded
 * checkpoint carries over from one test to the next.
 */
import { A1111, type A1111Options } from "@velmora/testkit/media-server/a1111";
import { madePng } from "@velmora/testkit/media-server/made-png";
import { expect, test } from "vitest";
import { HOSTED_DEFAULTS, SQUARE } from "../catalog/capability-table.ts";
import { allOf, madeInstance, madeRequest } from "../made-media.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { trialMediaServer } from "../trial-media-server.ts";
import { createA1111 } from "./a1111.ts";

/**
 * The preset picks the flavor under test. Polling every millisecond keeps a job with many looks
 * short.
 */
async function painter(preset: string, options?: A1111Options) {
  const server = await trialMediaServer(new A1111(options));
  const instance = madeInstance("a1111", server.url, { preset });
  const adapter = createA1111(instance, { fetch }, { pollMs: 1 });
  // The request is spread last, so a test can replace the model. The default one matters to the
  // tests that compare it with the model the server says it used.
  const paint = (request: Partial<ImageRequest> = {}) =>
    allOf(adapter.generate(madeRequest({ model: "mymodel.safetensors", ...request })));
  // Only the path is kept, so progress calls with different queries all read as "progress".
  const routes = () => server.log.map(({ url }) => url.pathname.replace("/sdapi/v1/", ""));
  const jobs = () => server.log.filter(({ url }) => /\/(?:txt|img)2img$/.test(url.pathname));
  return { adapter, server, paint, routes, jobs };
}

/**
 * These are real PNG bytes, because the adapter reads an input's size from the image itself.
 */
const picture = (width: number, height: number) => ({
  ...{ bytes: new Uint8Array(madePng(width, height)), mime: "image/png", name: "a.png" },
});
const png = madePng(8, 8).toString("base64");

/**
 * The three checkpoints cover a title with a hash, a bare model_name and an entry with no name at
 * all.
 */
const lists = {
  "sd-models": [
    { title: "sdxl/sd_xl_base_1.0.safetensors [31e35c80fc]" },
    { model_name: "flux-dev" },
    {},
  ],
  samplers: [{ name: "DPM++ 2M SDE" }, { name: "euler" }],
  schedulers: [{ name: "karras", label: "Karras" }],
  loras: [{ name: "detail", path: "loras/detail.safetensors" }],
};

test("checkpoints are models", async () => {
  const { adapter } = await painter("forge", { lists });
  // "forge" has no entry of its own among the flavors and gets the general one. Arrays must match
  // in length here, so two results also prove that the nameless entry was dropped.
  expect(await adapter.listModels()).toMatchObject([
    {
      modelId: "sdxl/sd_xl_base_1.0.safetensors",
      displayName: "sd_xl_base_1.0",
      source: "detected",
      capabilities: {
        ...{ family: "sdxl", maxCount: 4, mask: true, previews: true },
        defaults: { steps: 30, guidance: 6, sampler: "DPM++ 2M SDE", scheduler: "Karras" },
        loras: ["detail"],
      },
    },
    { modelId: "flux-dev", capabilities: { defaults: { sampler: "euler" } } },
  ]);
});

test("servers that copy the API offer what they can", async () => {
  // The routes are read after listModels, so they show just what listing asked for. Whether free
  // exists is checked on the adapter, as flavors that can't unload don't get the method.
  const first = async (preset: string, more = lists) => {
    const { adapter, routes } = await painter(preset, { lists: more });
    const [model] = await adapter.listModels();
    return { ...model?.capabilities, canFree: adapter.free !== undefined, routes: routes() };
  };
  const sdnext = await first("sdnext");
  expect(sdnext).toMatchObject({ canFree: true, maxCount: 4 });
  expect(sdnext.schedulers).toBeUndefined();
  expect(sdnext.routes).not.toContain("schedulers");
  expect(await first("koboldcpp")).toMatchObject({ canFree: false, maxCount: 1 });
  expect(await first("sd-server")).toMatchObject({ loras: ["loras/detail.safetensors"] });
  const options = { model: "flux_dev.ckpt", steps: 12, guidance_scale: 3.5 };
  // The family defaults give way to the app's 12 steps and 3.5, and no list besides the options is
  // asked for.
  expect(await first("drawthings", { ...lists, ...{ options } })).toMatchObject({
    ...{ mask: false, previews: false, defaults: { steps: 12, guidance: 3.5 } },
    sizes: { multiple: 64 },
    routes: ["options"],
  });
  // Without options there is no model to describe, and still no other route is tried.
  expect(await first("drawthings")).toMatchObject({ routes: ["options"] });
});

test("a picture comes with what is seen of it on the way", async () => {
  const state = { job_count: 1, sampling_steps: 8 };
  // In turn, these looks give nothing, as the server seems idle even with a picture; "loading"
  // once for two equal looks; step 4 with 2.5 seconds left as 2500 ms; only the preview, since the
  // step is unchanged; and step 8, with 1.2 clamped to 1 and the known preview not repeated.
  const looks = [
    { progress: 0, current_image: png },
    { state: { job_count: 1 } },
    { state: { job_count: 1 } },
    { progress: 0.5, eta_relative: 2.5, state: { ...state, sampling_step: 4 } },
    { progress: 0.5, current_image: png, state: { ...state, sampling_step: 4 } },
    { progress: 1.2, current_image: png, state: { ...state, sampling_step: 8 } },
  ];
  // "folder_mymodel" must pass as the requested model, because it ends in "_mymodel".
  const info = JSON.stringify({ all_seeds: [7, 9], sd_model_name: "folder_mymodel" });
  // Three pictures come back for a count of 2, so the last has to be cut. The first carries a data
  // URL prefix that must go before decoding.
  const json = { images: [`data:image/png;base64,${png}`, png, png], info };
  // The extra empty look in front is used up by the question whether somebody else's job is
  // running, which is asked before ours starts.
  const { paint, jobs } = await painter("a1111", { looks: [{}, ...looks], result: { json } });
  const bytes = new Uint8Array(madePng(8, 8));
  expect(await paint({ count: 2, loras: [{ name: "detail", weight: 0.8 }] })).toEqual([
    { type: "loading" },
    { type: "progress", step: 4, steps: 8, fraction: 0.5, etaMs: 2500 },
    { type: "preview", mime: "image/png", data: png },
    { type: "progress", step: 8, steps: 8, fraction: 1 },
    { type: "image", bytes, seed: 7 },
    { type: "image", bytes, seed: 9 },
    { type: "finish", reason: "done" },
  ]);
  expect(jobs()[0]?.json).toMatchObject({
    ...{ prompt: "A lighthouse <lora:detail:0.8>", seed: -1, batch_size: 2 },
    override_settings: { sd_model_checkpoint: "mymodel.safetensors" },
  });
});

test("an edit keeps its picture's size, and changes what is white", async () => {
  const { paint, jobs } = await painter("a1111");
  const mask = picture(640, 512);
  const capabilities = { ...HOSTED_DEFAULTS, sizes: SQUARE };
  await paint({ references: [picture(640, 512)], mask, capabilities });
  expect(jobs()[0]).toMatchObject({ url: { pathname: "/sdapi/v1/img2img" } });
  // An inpainting_mask_invert of 0 is what makes the white part of the mask the one that changes.
  expect(jobs()[0]?.json).toMatchObject({
    ...{ width: 640, height: 512, denoising_strength: 0.6, inpainting_mask_invert: 0 },
    mask: Buffer.from(mask.bytes).toString("base64"),
  });
});

test("a checkpoint that was unloaded is loaded before the next job", async () => {
  const { adapter, paint, server, routes } = await painter("a1111");
  const made = ["image", "finish"];
  // Two rounds show that the adapter notes each unloading anew, and not just the first.
  for (const _ of ["by us", "by us again"]) {
    await adapter.free?.();
    expect((await paint()).map(({ type }) => type)).toEqual(made);
  }
  await paint();
  // Three jobs ran but only two followed an unloading, so the third must not load again.
  expect(routes().filter((route) => route === "reload-checkpoint")).toHaveLength(2);
  await adapter.free?.();
  // As after a restart of ours, with the server still as it was left.
  const later = createA1111(madeInstance("a1111", server.url, { preset: "a1111" }), { fetch });
  // This adapter never saw the call to free. It loads first all the same, because a flavor with
  // reload starts out assuming that the checkpoint may be gone.
  expect((await allOf(later.generate(madeRequest()))).map(({ type }) => type)).toEqual(made);
});

test("a server that tells no progress still makes pictures", async () => {
  const { paint } = await painter("a1111", { result: { json: { images: [png] } } });
  expect((await paint()).map(({ type }) => type)).toEqual(["image", "finish"]);
});

test("each server gets the fields that it knows", async () => {
  // For this flavor a LoRA's name is its path, just as listModels offers it.
  const lora = { loras: [{ name: "loras/detail.safetensors", weight: 0.8 }] };
  const server = await painter("sd-server");
  await server.paint(lora);
  // The job is the first request in the log: this flavor neither reloads a checkpoint nor asks
  // about running jobs beforehand.
  expect(server.server.log[0]?.json).toMatchObject({
    prompt: "A lighthouse",
    lora: [{ path: "loras/detail.safetensors", multiplier: 0.8 }],
  });

  const kobold = await painter("koboldcpp", { looks: [{}] });
  await kobold.paint();
  // With no interrupt and no reload, the job comes first and its progress request second.
  const [job, look] = kobold.server.log;
  expect(job?.json?.genkey).toMatch(/^velmora-/);
  // Both must carry the same key, or the server couldn't tell whose progress is wanted.
  expect(look?.url.searchParams.get("genkey")).toBe(job?.json?.genkey);

  // These are exactly the names that drawThingsBody can write, the last two only for an edit. A
  // new field there has to be added here.
  const fields =
    "prompt negative_prompt width height batch_size seed model steps guidance_scale sampler init_images strength";
  const app = await painter("drawthings", { fields });
  // This flavor has no progress to poll, so a single bare event announces the job. The seed is a
  // number although the request names none, since the body draws one itself.
  expect(await app.paint({ references: [picture(128, 64)], tuning: { steps: 4 } })).toMatchObject([
    { type: "progress" },
    { type: "image", seed: expect.any(Number) },
    { type: "finish", reason: "done" },
  ]);
  // 100 isn't a multiple of 64. The error is the only event, because the body is built before the
  // first progress event goes out.
  expect(await app.paint({ references: [picture(100, 64)] })).toMatchObject([
    {
      error: {
        message:
          "Draw Things needs an input image whose sides are multiples of 64 pixels, and this one is 100×64.",
      },
    },
  ]);
  // Only the first edit reached the server; the refused one ended before any request.
  expect(app.server.log).toHaveLength(1);
});

// Each row pairs the server's answer with the message shown for it. A 404 that just says "Not
// Found" means the API is off, while one with a reason of its own is an ordinary error. The last
// row gives info as an object instead of JSON text, and its picture must not be shown.
test.each([
  [{ status: 404, json: { detail: "Not Found" } }, "Painter's API isn't on. Start it with --api."],
  [
    { status: 404, json: { detail: "No such sampler" } },
    "Painter endpoint not found (404) — check the base URL: No such sampler",
  ],
  [
    { status: 500, json: { errors: "CUDA out of memory", detail: "" } },
    "Painter is busy or unavailable (500): CUDA out of memory",
  ],
  [{ json: { images: [] } }, "Painter made no image."],
  [
    { json: { images: [png], info: { sd_model_name: "other" } } },
    "Painter doesn't have mymodel any more, and used other instead. Refresh it in Settings.",
  ],
])("a job that ends with %j", async (result, message) => {
  const { paint } = await painter("a1111", { result });
  expect(await paint()).toMatchObject([{ reason: "error", error: { message } }]);
});

test("a job is stopped at the server, and nobody else's", async () => {
  const stopped = async (preset: string, before: object = {}) => {
    const state = { job_count: 1, sampling_steps: 9, job_timestamp: "20260102120000" };
    // The first look tells what ran before our job, and the others show a job under one fixed
    // timestamp.
    const looks = [before, ...Array(10_000).fill({ progress: 0.1, state })];
    const { paint, routes } = await painter(preset, { looks });
    const stop = new AbortController();
    const events = paint({ signal: stop.signal });
    // For a1111 the first three requests are the look beforehand, the reload and the job, so a
    // fourth means that polling has begun.
    await expect.poll(() => routes().length).toBeGreaterThan(3);
    stop.abort();
    expect((await events).at(-1)).toEqual({ type: "finish", reason: "aborted" });
    return routes;
  };
  const webui = await stopped("a1111");
  await expect.poll(webui).toContain("interrupt");
  // The job seen on abort has the timestamp that was already there before ours began, so it counts
  // as somebody else's and is left alone.
  const busy = { state: { job_count: 1, job_timestamp: "20260102120000" } };
  expect((await stopped("a1111", busy))()).not.toContain("interrupt");
  // It stops by itself.
  expect((await stopped("koboldcpp"))()).not.toContain("interrupt");
});

test("a server tells what it lacks", async () => {
  const health = async (preset: string, options?: A1111Options) =>
    (await painter(preset, options)).adapter.health();
  expect(await health("a1111")).toMatchObject({
    ok: false,
    error: "Painter's API isn't on. Start it with --api.",
  });
  expect(await health("a1111", { lists })).toMatchObject({ ok: true, warnings: [] });
  // An empty list is healthy but worth a warning here, as this flavor can't be told which
  // checkpoint to load.
  expect(await health("koboldcpp", { lists: { "sd-models": [] } })).toMatchObject({
    ok: true,
    warnings: ["Painter has no image model loaded."],
  });
});
