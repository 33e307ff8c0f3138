/*
 * Tests the adapter against a server from the testkit, from listing models to cancelling a job.
 * `painter` starts a server and an adapter for one test, `paint` collects the events of a request,
 * and the server's log shows what was sent. The `looks` option scripts what the server answers
 * when it is asked about a queue item, one entry for each time.
 */
import { InvokeAi, type InvokeAiOptions } from "@velmora/testkit/media-server/invokeai";
import { madePng } from "@velmora/testkit/media-server/made-png";
import { expect, test } from "vitest";
import { HOSTED_DEFAULTS, SQUARE } from "../catalog/capability-table.ts";
import { allOf, madeInstance, madeRequest } from "../made-media.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { trialMediaServer } from "../trial-media-server.ts";
import { createInvokeAi } from "./invokeai.ts";

async function painter(options?: InvokeAiOptions) {
  const server = await trialMediaServer(new InvokeAi(options));
  // The default would wait half a second between looks.
  const adapter = createInvokeAi(madeInstance("invokeai", server.url), { fetch }, { pollMs: 1 });
  const paint = (request: Partial<ImageRequest> = {}) =>
    allOf(adapter.generate(madeRequest({ model: "m", width: 512, height: 512, ...request })));
  // Finds the first logged request that has a batch in its body, which is the one that queued the
  // job.
  const queued = () => server.log.find(({ json }) => json?.batch)?.json?.batch;
  return { adapter, server, paint, queued };
}

// Of six models three remain: "d" has an unknown base, "e" wants a mask and the last has no key.
// "b" shows that a name can't outdo its base, and "c" that a model's own steps and guidance win
// over its family's.
test("models are those that the graph is made for", async () => {
  const { adapter } = await painter({
    models: [
      { key: "a", base: "sdxl", name: "juggernaut", description: "Photos" },
      { key: "b", base: "sd-1", name: "Dream XL", default_settings: { scheduler: "dpmpp_3m_k" } },
      { key: "c", base: "sd-1", name: "lcm dream", default_settings: { steps: 5, cfg_scale: 1 } },
      { key: "d", base: "flux" },
      { key: "e", base: "sdxl", variant: "inpaint" },
      { base: "sdxl" },
    ],
  });
  const models = await adapter.listModels();
  expect(
    models.map(({ modelId, capabilities: { family, defaults } }) => ({
      ...{ modelId, family, ...defaults },
    })),
  ).toEqual([
    { modelId: "a", family: "sdxl", steps: 30, guidance: 6, sampler: "dpmpp_2m_sde_k" },
    { modelId: "b", family: "sd15", steps: 25, guidance: 7, sampler: "dpmpp_3m_k" },
    { modelId: "c", family: "sd15-distilled", steps: 5, guidance: 1, sampler: "euler_a" },
  ]);
  expect(models[0]).toMatchObject({ displayName: "juggernaut", description: "Photos" });
});

test("each picture of a job has its own seed", async () => {
  // "pending" makes no event, and "in_progress" on the first of three pictures makes the fraction
  // 0 / 3. After these looks the items are completed.
  const looks = [{ status: "pending" }, { status: "in_progress" }];
  const { paint, queued } = await painter({ looks });
  const bytes = new Uint8Array(madePng(8, 8));
  expect(await paint({ count: 3, seed: 100 })).toEqual([
    { type: "progress", fraction: 0 },
    { type: "image", bytes, seed: 100 },
    { type: "image", bytes, seed: 101 },
    { type: "image", bytes, seed: 102 },
    { type: "finish", reason: "done" },
  ]);
  expect(queued()).toMatchObject({
    data: [[{ node_path: "noise", field_name: "seed", items: [100, 101, 102] }]],
    graph: { nodes: { loader: { id: "loader", type: "main_model_loader" }, denoise: {} } },
  });
});

test("an edit of an SDXL model begins with its picture", async () => {
  const { paint, queued } = await painter({ models: [{ key: "m", base: "sdxl", hash: "h" }] });
  const bytes = new Uint8Array(madePng(640, 512));
  const references = [{ bytes, mime: "image/png", name: "a.png" }];
  const capabilities = { ...HOSTED_DEFAULTS, sizes: SQUARE };
  await paint({ references, capabilities, negativePrompt: "fog", tuning: { sampler: "ddim" } });
  // The request asks for 512 by 512, but noise and resize have to take the size of the picture
  // that is edited.
  const size = { width: 640, height: 512 };
  expect(queued()).toMatchObject({
    graph: {
      nodes: {
        loader: { type: "sdxl_model_loader", model: { key: "m", hash: "h", base: "sdxl" } },
        negative: { type: "sdxl_compel_prompt", style: "fog", original_width: 640, crop_top: 0 },
        noise: size,
        denoise: { denoising_start: 0.4, scheduler: "ddim" },
        resize: { image: { image_name: "input.png" }, ...size },
        i2l: { fp32: true },
      },
      edges: expect.arrayContaining([
        {
          source: { node_id: "i2l", field: "latents" },
          destination: { node_id: "denoise", field: "latents" },
        },
        {
          source: { node_id: "loader", field: "clip2" },
          destination: { node_id: "positive", field: "clip2" },
        },
      ]),
    },
  });
});

// A single look with "No such item" is enough to end the job, as a 404 isn't tried again. A null
// look is answered with a 502, which is: 20 failures are forgiven and the 21st is told.
test.each<readonly [InvokeAiOptions["looks"], string]>([
  [[{ status: "canceled" }], "The job was cancelled in Painter."],
  [
    [{ status: "failed", error_type: "OutOfMemoryError", error_message: "CUDA" }],
    "Painter request failed: OutOfMemoryError: CUDA",
  ],
  [[{ status: "completed", session: {} }], "Painter finished without an image."],
  [
    [{ detail: "No such item" }],
    "Painter endpoint not found (404) — check the base URL: No such item",
  ],
  [Array(21).fill(null), "Painter is busy or unavailable (502): Bad Gateway"],
])("a job that ends with %j", async (looks, message) => {
  const { paint } = await painter({ looks });
  expect(await paint()).toMatchObject([{ reason: "error", error: { message } }]);
});

test("a server may be away for some looks", async () => {
  // One failure fewer than in the last case above, so the next look still finds the picture.
  const { paint } = await painter({ looks: Array(20).fill(null) });
  expect((await paint()).map(({ type }) => type)).toEqual(["image", "finish"]);
});

test("what is left of a job is cancelled with it", async () => {
  // Enough looks to keep the first item running until the abort.
  const running = Array(10_000).fill({ status: "in_progress" });
  const { paint, server } = await painter({ looks: [{ status: "pending" }, ...running] });
  const stop = new AbortController();
  const events = paint({ count: 2, signal: stop.signal });
  // With more than four requests logged, the model was read and the batch queued, so the abort
  // falls into the polling and there is something to cancel.
  await expect.poll(() => server.log.length).toBeGreaterThan(4);
  stop.abort();
  expect((await events).at(-1)).toEqual({ type: "finish", reason: "aborted" });
  // "/cancel" has seven characters, so the eighth from the end is the item's number, as long as
  // that has one digit.
  const cancelled = () =>
    server.log.filter(({ method }) => method === "PUT").map(({ url }) => url.pathname.at(-8));
  // The second item was never looked at but is still open, so it has to be cancelled too.
  await expect.poll(cancelled).toEqual(["1", "2"]);
});
