/*
 * Checks the graphs that recipes build, and which models and settings are offered, without a
 * running server. `infoOf` makes the node info a server would give, with some choices replaced or
 * nodes left out. `plan` takes a file through the same detection as a real job and builds its
 * graph, and `classes` and `inputs` make that graph easy to compare. Many expectations name nodes
 * by number, so an added or moved node in a recipe shifts them.
 */
import { ComfyNodes } from "@velmora/testkit/media-server/comfyui-nodes";
import { expect, test } from "vitest";
import { madeInstance, madeRequest } from "../made-media.ts";
import { audioFamily, discoverAudioModels } from "./audio-models.ts";
import { type ComfyPlan, classOf, inputsOf } from "./comfy-graph.ts";
import { DISCOVERY_NODES, discoverModels, sourceOf } from "./discover-models.ts";
import { detectFamily } from "./families.ts";
import { buildGraph } from "./image-graph.ts";
import { stackFor } from "./model-stack.ts";
import type { NodeInfo } from "./node-info.ts";
import type { RecipeInput } from "./recipe-input.ts";
import { EVERYTHING } from "./trial-comfy.ts";

const instance = madeInstance("comfyui", "http://comfy.example");

/**
 * A list given in `choices` replaces the full one instead of adding to it. Nodes named in
 * `missing` are absent, as on a server that lacks them.
 */
function infoOf(choices: Partial<typeof EVERYTHING> = {}, missing: readonly string[] = []) {
  const nodes = new ComfyNodes({ ...EVERYTHING, ...choices }, missing);
  return new Map(
    DISCOVERY_NODES.flatMap((name) => Object.entries(nodes.describe(name))),
  ) as NodeInfo;
}

/**
 * Follows the steps of `recipe` in plan-job.ts, but uploads nothing. `more` is spread last and so
 * overrides any part of the input, the request included.
 */
function plan(file: string, more: Partial<RecipeInput> = {}, info = infoOf()): ComfyPlan {
  const source = sourceOf(file, info);
  const family = source && detectFamily(file, source);
  const stack = family && stackFor(family.id, file, source, info);
  if (!stack) throw new Error(`${file} can't run`);
  const request = madeRequest();
  return buildGraph({
    ...{ file, source, family, stack, request, seed: 1, images: [], info },
    ...more,
  });
}

/**
 * Keys that are whole numbers come in rising order in JavaScript, so this lists the nodes by their
 * numbers.
 */
const classes = ({ graph }: ComfyPlan) =>
  Object.keys(graph)
    .map((id) => classOf(graph, id))
    .join(" ");

const inputs = ({ graph }: ComfyPlan, className: string) =>
  Object.keys(graph)
    .filter((id) => classOf(graph, id) === className)
    .map((id) => inputsOf(graph, id));

/**
 * Shared by the tests about the second pass and the face detailer.
 */
const high = madeRequest({ quality: "high" });

test("recipes run their nodes in order, and name those that sample", () => {
  const xl = plan("photo_xl.safetensors");
  expect(classes(xl)).toBe(
    "CheckpointLoaderSimple CLIPTextEncode CLIPTextEncode EmptyLatentImage KSampler VAEDecode PreviewImage",
  );
  expect(xl).toMatchObject({ output: "7", samplers: ["5"] });

  const detailed = plan("photo_xl.safetensors", { request: high });
  expect(classes(detailed)).toMatch(
    /KSampler LatentUpscaleBy KSampler VAEDecode UltralyticsDetectorProvider FaceDetailer PreviewImage$/,
  );
  // 5 and 7 are the two KSamplers around the upscaling. 10 is the FaceDetailer, which samples too
  // and so has to be named.
  expect(detailed.samplers).toEqual(["5", "7", "10"]);
  expect(inputs(detailed, "KSampler").map(({ steps }) => steps)).toEqual([30, 18]);
  expect(inputs(detailed, "FaceDetailer")).toMatchObject([
    { steps: 20, guide_size: 512, wildcard: "", image: ["8", 0], bbox_detector: ["9", 0] },
  ]);

  // Node 4 encodes the text and node 5 adds the guidance. The sampler takes its positive side from
  // 5, while the zeroed negative branches off at 4, before the guidance.
  const flux = plan("flux1-schnell.sft");
  expect(classes(flux)).toBe(
    "UNETLoader DualCLIPLoader VAELoader CLIPTextEncode FluxGuidance ConditioningZeroOut EmptySD3LatentImage KSampler VAEDecode PreviewImage",
  );
  expect(inputs(flux, "ConditioningZeroOut")).toEqual([{ conditioning: ["4", 0] }]);
  expect(inputs(flux, "KSampler")).toMatchObject([{ cfg: 1, positive: ["5", 0] }]);
});

// The area asked for is 512 by 512 and the picture is 768 by 512, so both sides shrink by the root
// of 2/3, about 0.816. That gives 627 by 418, rounded to 624 by 416, which are multiples of 8 and
// keep the shape of 3 to 2.
test("pictures keep their shape in the area that was asked for", () => {
  const edited = plan("anime_v1-5.ckpt", {
    ...{ images: ["a"], mask: "m", inputSize: { width: 768, height: 512 } },
    request: madeRequest({ count: 2, quality: "high" }),
  });
  // Although the quality is high, decoding follows the first KSampler directly: an edit gets no
  // upscaling and no second pass. The batch is repeated because two pictures were asked for.
  expect(classes(edited)).toContain(
    "LoadImage ImageScale VAEEncode RepeatLatentBatch LoadImageMask SetLatentNoiseMask KSampler VAEDecode PreviewImage",
  );
  expect(inputs(edited, "ImageScale")).toMatchObject([{ width: 624, height: 416 }]);
  expect(inputs(edited, "KSampler")).toMatchObject([{ denoise: 0.9 }]);
  // Without a measured input the size asked for stands. Without a mask the denoise is lower too,
  // 0.6 instead of 0.9.
  const unmeasured = plan("anime_v1-5.ckpt", { images: ["a"] });
  expect(inputs(unmeasured, "ImageScale")).toMatchObject([{ width: 512, height: 512 }]);
  expect(inputs(unmeasured, "KSampler")).toMatchObject([{ denoise: 0.6 }]);
});

test("each reference and each LoRA builds on the one before", () => {
  const loras = [
    { name: "ink.safetensors", weight: 1 },
    { name: "fog.safetensors", weight: 0.5 },
  ];
  const request = madeRequest({ loras });
  const klein = plan("flux2-klein-9b.safetensors", { images: ["a", "b"], request });
  // The first LoRA takes the model from node 1 and the encoder from node 2. The second takes both
  // from node 4, which is the first LoRA; from the loaders it would undo that one's effect.
  expect(inputs(klein, "LoraLoader")).toMatchObject([
    { model: ["1", 0], clip: ["2", 0] },
    { model: ["4", 0], clip: ["4", 1], strength_clip: 0.5 },
  ]);
  // The first reference builds on the text in node 6 and the second on node 10, the first
  // reference. The zeroed negative starts from the bare text again.
  expect(inputs(klein, "ReferenceLatent")).toMatchObject([
    { conditioning: ["6", 0] },
    { conditioning: ["10", 0] },
  ]);
  expect(inputs(klein, "ConditioningZeroOut")).toEqual([{ conditioning: ["6", 0] }]);
  expect(inputs(klein, "CLIPLoader")).toMatchObject([{ clip_name: "qwen_3_8b.safetensors" }]);
});

// For photo_xl the usual 30 steps times 0.6 make 18. `stepsOf` never goes below the family's
// minimum.
test.each([
  ["photo_xl.safetensors", 18],
  ["flux2-klein-9b.safetensors", 4],
  ["z_image_turbo.safetensors", 6],
])("a draft of %s takes %d steps", (file, steps) => {
  const { graph } = plan(file, { request: madeRequest({ quality: "draft" }) });
  // The whole list must equal one number, so this also shows that a draft samples only once.
  expect(Object.keys(graph).flatMap((id) => inputsOf(graph, id).steps ?? [])).toEqual([steps]);
});

test("faces stay as they are where the server's node wants what nobody knows", () => {
  // The copy can be changed without touching what `infoOf` returned.
  const info = new Map(infoOf());
  // The recipe has nothing to give for an input of type SAM_MODEL, so the detailer has to be left
  // out rather than sent incomplete.
  info.set("FaceDetailer", { input: { required: { image: ["IMAGE"], sam: ["SAM_MODEL"] } } });
  const { samplers, graph } = plan("photo_xl.safetensors", { request: high }, info);
  expect(samplers).toEqual(["5", "7"]);
  // The full graph has 11 nodes. Its detector goes along with the detailer, since nothing else
  // would use it.
  expect(Object.keys(graph)).toHaveLength(9);
});

test("a model is listed only where the server has all that it needs", () => {
  const listed = (choices: Partial<typeof EVERYTHING>, missing: readonly string[] = []) => {
    const info = infoOf(choices, missing);
    const models = [...discoverModels(instance, info), ...discoverAudioModels(instance, info)];
    return models.map(({ modelId }) => modelId.replace(/\..*/, "")).join(" ");
  };
  // The order matters, because the lists are compared as one string. Names are cut at their first
  // dot.
  const all =
    "z_image_turbo flux2-klein-9b flux1-schnell sd3_medium xl_lightning photo_xl anime_v1-5 stable_audio_open ACE-Step-v1-3";
  const without = (...files: string[]) =>
    all
      .split(" ")
      .filter((file) => !files.includes(file))
      .join(" ");
  expect(listed({})).toBe(all);
  // Each case takes away one thing, and only the models that depend on it may vanish.
  expect(listed({ vaes: ["ae.sft"] })).toBe(without("flux2-klein-9b"));
  expect(listed({ kinds: ["flux2", "stable_audio"] })).toBe(without("z_image_turbo"));
  expect(listed({ encoders: ["qwen.sft"] })).toBe(without("flux1-schnell", "stable_audio_open"));
  // Without this node five of the nine go, the sound model ACE-Step among them.
  expect(listed({}, ["ConditioningZeroOut"])).toBe(
    "sd3_medium photo_xl anime_v1-5 stable_audio_open",
  );
});

test("what a model offers depends on its file and its server", () => {
  const checkpoints = ["photo_xl.ckpt", "sd3.ckpt"];
  const unets = ["flux-schnell.sft", "flux2_klein_base.sft"];
  const capabilities = (info: NodeInfo) =>
    new Map(discoverModels(instance, info).map((model) => [model.modelId, model.capabilities]));
  // This server has one sampler and one scheduler and can't take references. The usual sampler of
  // photo_xl, dpmpp_2m_sde, isn't there, so the default falls back to euler.
  const poor = capabilities(
    infoOf({ checkpoints, unets, samplers: ["euler"], schedulers: ["karras"] }, [
      "ReferenceLatent",
    ]),
  );
  expect(poor.get("photo_xl.ckpt")?.defaults).toMatchObject({
    sampler: "euler",
    scheduler: "karras",
  });
  expect(poor.get("sd3.ckpt")?.defaults?.scheduler).toBe("simple");
  expect(poor.get("flux-schnell.sft")?.defaults?.steps).toBe(4);
  // Without ReferenceLatent the model can still make pictures, but it offers no editing.
  expect(poor.get("flux2_klein_base.sft")).toMatchObject({
    ...{ edit: false, maxReferences: 0, defaults: { steps: 20, guidance: 5 } },
  });
  // Without KSampler nothing tells which samplers exist. The usual defaults then stand unchecked,
  // and no list is offered.
  const silent = capabilities(infoOf({ checkpoints }, ["KSampler"])).get("photo_xl.ckpt");
  expect(silent).toMatchObject({ defaults: { sampler: "dpmpp_2m_sde", scheduler: "karras" } });
  expect(silent?.samplers).toBeUndefined();
});

// A family is found from the whole path and the source together. The folder alone makes
// "FLUX/dev.sft" a flux model, and "v1-5" weighs more than "turbo". The same "dream_turbo.ckpt"
// has a family as a checkpoint but none as a unet.
test.each([
  ["flux2-dev.sft", "unet", undefined],
  ["FLUX/dev.sft", "unet", "flux"],
  ["stable-audio-xl.ckpt", "checkpoint", undefined],
  ["dream_v1-5_turbo.ckpt", "checkpoint", "sd15"],
  ["dream_turbo.ckpt", "checkpoint", "sdxl-distilled"],
  ["dream_turbo.ckpt", "unet", undefined],
] as const)("%s as a %s belongs to %s", (file, source, family) => {
  expect(detectFamily(file, source)?.id).toBe(family);
});

test("later versions of ACE-Step need another recipe", () => {
  // A name without a version is taken for the first one, which the recipe can run.
  expect(audioFamily("ace_step.ckpt")).toBe("ace-step");
  expect(audioFamily("ace_step_1.5_turbo.safetensors")).toBeUndefined();
});
