/*
 * Runs the whole ComfyUI adapter against a trial server, from the list of models to the last event
 * of a job. Most tests make an adapter with `trialComfy`, collect every event of `generate` with
 * `allOf`, and then look at what the server received: graphs, stopped jobs and logged requests.
 * The trial server can be told how its jobs behave, such as failing, staying in the queue or
 * refusing sockets. The events must end in a `finish` whose reason tells how the job went.
 */
import { madePng } from "@velmora/testkit/media-server/made-png";
import { expect, test, vi } from "vitest";
import { allOf, madeInstance, madeRequest } from "../made-media.ts";
import { transparentChanges } from "../masks/mask-forms.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { createComfyUi } from "./comfyui.ts";
import { graphOf, textToImage } from "./made-workflows.ts";
import { mapWorkflow } from "./map-workflow.ts";
import { trialComfy } from "./trial-comfy.ts";

/**
 * The size is also the name, so a test can tell from an upload's name which picture was sent.
 */
const picture = (width: number, height: number) => ({
  bytes: new Uint8Array(madePng(width, height)),
  mime: "image/png",
  name: `${width}x${height}.png`,
});
const mask = { ...picture(64, 64), name: "mask.png" };

test("every model that a server can run is listed, and runs in every way that it offers", async () => {
  const { adapter, comfy } = await trialComfy();
  const models = await adapter.listModels();
  expect(models.map(({ displayName, description }) => `${displayName} | ${description}`)).toEqual([
    "Z-Image Turbo | Z-Image: fast and general purpose",
    "FLUX.2 Klein 9B | FLUX.2 Klein: fast",
    "flux1-schnell | FLUX.1",
    "sd3_medium | Stable Diffusion 3",
    "xl_lightning | SDXL, distilled: fast",
    "photo_xl | SDXL",
    "anime_v1-5 | SD 1.5",
    "Stable Audio Open | Music and sound effects, without vocals",
    "ACE-Step 1.0-fp16 | Songs with lyrics, and instrumentals",
  ]);
  for (const { modelId: model, capabilities } of models) {
    const loras = (capabilities.loras ?? []).map((name) => ({ name, weight: 0.8 }));
    // For pictures the ways cover plain generation with every LoRA on offer, a changed reference
    // with a count of two, and several references with a mask. For sound they cover the default
    // length, and a chosen length without vocals.
    const ways: Partial<ImageRequest>[] = capabilities.audio
      ? [{ audio: { kind: "music" } }, { audio: { kind: "music", seconds: 9, instrumental: true } }]
      : [
          { quality: "high", loras },
          { quality: "draft", references: [picture(96, 64)], count: 2 },
          { references: [picture(96, 64), picture(64, 96)], mask, seed: 5 },
        ];
    for (const way of ways) {
      const events = await allOf(adapter.generate(madeRequest({ model, ...way })));
      const type = capabilities.audio ? "audio" : "image";
      // The model is passed as the message, so a failure in the loop names the checkpoint that
      // caused it.
      expect(events, model).toContainEqual(expect.objectContaining({ type }));
      expect(events.at(-1), model).toEqual({ type: "finish", reason: "done" });
    }
  }
  // Seven image models run in three ways and two audio models in two: 7 × 3 + 2 × 2 = 25 graphs. A
  // model or a way that is added changes this number.
  expect(comfy.graphs).toHaveLength(25);
});

test("a job tells what it loads, how far it is and how it looks", async () => {
  const { adapter } = await trialComfy();
  const request = madeRequest({ model: "photo_xl.safetensors", quality: "high", seed: 7 });
  const events = await allOf(adapter.generate(request));
  // Previews are left out here because the list must match in length and order; one of them is
  // checked on its own below.
  expect(events.filter(({ type }) => type !== "preview")).toMatchObject([
    { type: "loading", what: "the model" },
    { type: "loading", what: "the text encoder" },
    { type: "loading", what: "the model" },
    ...[0, 1, 2].flatMap((pass) => [
      { type: "progress", step: 1, steps: 2, fraction: (pass + 0.5) / 3 },
      { type: "progress", step: 2, steps: 2, fraction: (pass + 1) / 3 },
    ]),
    { type: "image", seed: 7 },
    { type: "finish", reason: "done" },
  ]);
  expect(events).toContainEqual({
    type: "preview",
    mime: "image/png",
    data: madePng(2, 2).toString("base64"),
  });
});

test("what a job can't do is told in words for people", async () => {
  const outOfMemory = { exception_message: "CUDA error: out of memory", node_type: "KSampler" };
  const warnings = { 9: { class_type: "Upscale", errors: [{ message: "Too large" }] } };
  // The scripted jobs are used up in order by the first four cases, so the order of both lists
  // must stay in step.
  const { adapter, comfy } = await trialComfy({
    jobs: [
      { fails: outOfMemory },
      { files: [] },
      { files: [], warnings },
      { files: ["cover.png"] },
    ],
  });
  const model = "photo_xl.safetensors";
  const music = { model: "stable_audio_open.safetensors", audio: { kind: "music" } } as const;
  // After the four jobs that run come two that the server refuses for a value it doesn't list, and
  // then three whose model is gone, unknown or unable to make sound.
  const cases: [Partial<ImageRequest>, string][] = [
    [{ model }, "The GPU on Painter ran out of memory."],
    [{ model }, "Painter finished without an image."],
    [{ model }, "Upscale: Too large"],
    [music, "Painter finished, but its workflow wrote no sound."],
    [{ model, loras: [{ name: "gone", weight: 1 }] }, "Missing model gone"],
    [{ model, tuning: { sampler: "x" } }, 'KSampler: "x" isn\'t a valid sampler_name'],
    [{ model: "gone.ckpt" }, "Painter can't run gone.ckpt any more. Refresh it in Settings."],
    [{ model: "workflow:wf-1" }, 'Painter has no workflow "wf-1" any more.'],
    [{ ...music, model }, `Painter can't make sound with ${model}.`],
  ];
  for (const [request, message] of cases) {
    const events = await allOf(adapter.generate(madeRequest(request)));
    expect(events.at(-1)).toMatchObject({
      reason: "error",
      error: { code: "provider_error", message: expect.stringContaining(message) },
    });
  }
  // Jobs that failed or ended by themselves need no stopping, so nothing may have been sent to
  // stop them.
  expect(comfy.stopped).toEqual([]);
});

test("a job that is stopped or never begun is taken off the server", async () => {
  // The first job keeps running until it is stopped, and the second never leaves the queue.
  const jobs = [{ stays: "running" }, { stays: "pending" }] as const;
  const { adapter, comfy } = await trialComfy({ jobs });
  const stop = new AbortController();
  const request = madeRequest({ model: "photo_xl.safetensors", signal: stop.signal });
  const running = allOf(adapter.generate(request));
  // Aborting before the graph has arrived would leave no job on the server to stop, and the count
  // below would stay at zero.
  await vi.waitFor(() => expect(comfy.graphs).toHaveLength(1));
  stop.abort();
  // A stop by the caller is no error, so the only event is a `finish` with its own reason.
  expect(await running).toEqual([{ type: "finish", reason: "aborted" }]);
  expect(comfy.stopped).toHaveLength(1);

  const stalled = await allOf(adapter.generate(madeRequest({ model: "photo_xl.safetensors" })));
  // Nothing is ahead of the job, and still it doesn't start, which is how a stalled server is
  // recognised.
  expect(stalled[0]).toEqual({ type: "queued", ahead: 0 });
  const message = expect.stringContaining("Painter isn't starting jobs");
  expect(stalled.at(-1)).toMatchObject({ reason: "error", error: { message } });
  // The count includes the job stopped above, so 2 means that the stalled job was taken off as
  // well.
  expect(comfy.stopped).toHaveLength(2);
});

test("a server without sockets gives results too", async () => {
  const { adapter } = await trialComfy({ refusesSockets: true });
  const events = await allOf(adapter.generate(madeRequest({ model: "photo_xl.safetensors" })));
  // The match also fixes the number of events: without a socket there is no progress and no
  // preview, but the result still arrives.
  expect(events).toMatchObject([{ type: "image" }, { type: "finish", reason: "done" }]);
});

test("a stopped job doesn't end another one that waits for the same list of nodes", async () => {
  const { adapter, server } = await trialComfy();
  const stop = new AbortController();
  const model = "photo_xl.safetensors";
  const first = allOf(adapter.generate(madeRequest({ model, signal: stop.signal })));
  // Both jobs begin before the server's list of nodes is there, so they wait for the same request.
  // If the first job's signal ended that request, the second would fail with it.
  const second = allOf(adapter.generate(madeRequest({ model })));
  // The whole job takes less than the usual 50 ms between two looks.
  await vi.waitFor(() => expect(server.log.length).toBeGreaterThan(0), { interval: 1 });
  // The stop has to fall while the first job is still at work, which is why the wait above ends
  // with the first logged request.
  stop.abort();
  expect((await first).at(-1)).toMatchObject({ reason: "aborted" });
  expect((await second).at(-1)).toMatchObject({ reason: "done" });
});

test("workflows are sent the pictures that they take, as they take them", async () => {
  // The shared lines leave out node 5, which the sampler takes its latent from. Each workflow adds
  // its own, and so decides whether the latent is masked or repeated into frames.
  const workflow = (id: string, ...lines: string[]) => {
    const graph = graphOf(
      "1 CheckpointLoaderSimple ckpt_name=photo_xl.safetensors",
      "2 CLIPTextEncode text=Fog clip=@1.1",
      "3 LoadImage image=mine.png",
      "4 VAEEncode pixels=@3 vae=@1.2",
      "6 KSampler seed=1 steps=9 cfg=1 sampler_name=euler scheduler=simple denoise=1 model=@1 positive=@2 negative=@2 latent_image=@5",
      "7 VAEDecode samples=@6 vae=@1.2",
      ...lines,
    );
    return { id, name: id, graph, map: mapWorkflow(graph) };
  };
  // The first workflow reads its mask from the alpha channel, and the second turns nine frames
  // into a video.
  const workflows = [
    workflow(
      "wf-paint",
      "5 SetLatentNoiseMask samples=@4 mask=@8",
      "8 LoadImageMask image=mask.png channel=alpha",
      "9 SaveImage filename_prefix=a images=@7",
    ),
    workflow(
      "wf-clip",
      "5 RepeatLatentBatch samples=@4 amount=9",
      "8 CreateVideo images=@7 fps=16",
      "9 SaveVideo filename_prefix=a video=@8",
    ),
  ];
  const { adapter, server } = await trialComfy({}, { workflows });
  // Requests without a form, or with a form that holds no file, are skipped, so the index counts
  // uploads only. It is a function because the log grows with each job.
  const uploaded = () =>
    server.log.flatMap(({ form }) => {
      const file = form?.get("image");
      return file instanceof File ? file : [];
    });
  const references = [picture(64, 64)];

  const painted = madeRequest({ model: "workflow:wf-paint", references, mask });
  expect((await allOf(adapter.generate(painted))).at(-1)).toMatchObject({ reason: "done" });
  // This workflow's mask node reads transparency, so the mask must arrive converted and not as it
  // was given. It is the second upload, after the reference.
  const { bytes } = await transparentChanges(mask);
  // With no second upload the comparison is made with an empty array, and fails plainly.
  expect(new Uint8Array((await uploaded()[1]?.arrayBuffer()) ?? [])).toEqual(bytes);

  const video = { seconds: 2, firstFrame: picture(8, 8), lastFrame: picture(9, 9) };
  // The request carries a reference as well as frames, but for the video only the frames are
  // uploaded.
  const filmed = madeRequest({ model: "workflow:wf-clip", references, video });
  expect(await allOf(adapter.generate(filmed))).toContainEqual(
    expect.objectContaining({ type: "video" }),
  );
  // The list covers both jobs: two pictures for the painting, then the first and last frame.
  // "64x64.png" appears once, since the video job doesn't send the reference.
  const names = ["64x64.png", "mask.png", "8x8.png", "9x9.png"];
  // What is in it begins the name, so that jobs which run at once keep theirs apart.
  expect(uploaded().map(({ name }) => name.replace(/^[0-9a-f]{16}-/, ""))).toEqual(names);
});

test("the health check tells ComfyUI from other servers", async () => {
  const { adapter, server } = await trialComfy();
  expect(await adapter.health()).toMatchObject({ ok: true });
  // With this base URL the health check asks for a path below `/object_info`. The server answers
  // there, but not as a ComfyUI health page would, so being reachable isn't enough.
  const other = createComfyUi(madeInstance("comfyui", `${server.url}/object_info`), { fetch });
  expect(await other.health()).toMatchObject({
    ok: false,
    error: `${server.url}/object_info answers, but it isn't ComfyUI.`,
  });
});

test("the models are let go, and saved workflows are read from the server", async () => {
  const text = JSON.stringify(textToImage);
  const { adapter, comfy, server } = await trialComfy({ workflows: { "my/art.json": text } });
  await adapter.free?.();
  // The job that frees the models has just two nodes, one that makes a tiny picture and one that
  // previews it.
  expect(Object.keys(comfy.graphs[0] ?? {})).toHaveLength(2);
  expect(await adapter.savedWorkflows?.()).toEqual([
    { path: "my/art.json", size: 10, modified: 1 },
  ]);
  // The name given to the workflow isn't that of its file, "art.json".
  expect(await adapter.parseWorkflow?.({ saved: "my/art.json" })).toMatchObject({
    name: "photo_xl workflow",
  });
  // The slashes are encoded, so that the server gets the folder and the file as a single part of
  // the path.
  expect(server.log.at(-1)?.url.pathname).toBe("/userdata/workflows%2Fmy%2Fart.json");
});
