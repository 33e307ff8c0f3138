import { ImageCapabilities, type ImageWorkflow } from "@velmora/protocol/images";
import { expect, test } from "vitest";
import { madeRequest } from "../made-media.ts";
import { fitVideo } from "../video/fit-video.ts";
import { applyWorkflow, frameCount, maskChannel } from "./apply-workflow.ts";
import { type ComfyGraph, classOf, inputsOf } from "./comfy-graph.ts";
import { graphOf, textToImage } from "./made-workflows.ts";
import { mapWorkflow } from "./map-workflow.ts";
import { workflowCapabilities } from "./workflow-capabilities.ts";

const workflowOf = (graph: ComfyGraph): ImageWorkflow => ({
  ...{ id: "wf-1", name: "Mine", graph, map: mapWorkflow(graph) },
});

/** As in "prompt=6.text output=9". */
const mapped = (graph: ComfyGraph) =>
  Object.entries(mapWorkflow(graph))
    .map(([name, place]) =>
      typeof place === "object" ? `${name}=${place.node}.${place.input}` : `${name}=${place}`,
    )
    .sort()
    .join(" ");

const MODEL = "1 CheckpointLoaderSimple ckpt_name=a.ckpt";
const TEXT = "2 CLIPTextEncode text=Fog clip=@1.1";
const LATENT = "3 EmptyLatentImage width=768 height=512 batch_size=1";
const SAMPLER = "4 KSampler seed=5 steps=20 cfg=6 model=@1 positive=@2 negative=@2 latent_image=@3";

/**
 * The second sampler starts from the first one's latent. Steps, cfg and seed must come from node
 * 4, where the picture begins, but the output from node 8 and not from the preview between them.
 */
const inTwoPasses = graphOf(
  ...[MODEL, TEXT, LATENT, SAMPLER],
  "5 PreviewImage images=@4",
  "6 LatentUpscale samples=@4",
  "7 KSampler seed=9 steps=8 cfg=2 model=@1 positive=@2 negative=@2 latent_image=@6",
  "8 SaveImage images=@7",
);

/**
 * The texts can be reached only through the ControlNet node, whose outputs 0 and 1 stand for the
 * positive and the negative side. The loader's `text=wrong` is a trap for a search that takes any
 * text on the way. Guidance must come from node 25, not from the sampler's cfg of 1, and of two
 * equal outputs the first counts.
 */
const withControl = graphOf(
  ...[MODEL, LATENT],
  "20 StringNode value=Fog",
  "21 CLIPTextEncode text=@20 clip=@1.1",
  "22 CLIPTextEncode text=blurry clip=@1.1",
  "23 LoadImage image=pose.png",
  "24 ControlNetApply control_net=@30 image=@23 negative=@22 positive=@21",
  "25 FluxGuidance guidance=3.5 conditioning=@24",
  "26 KSampler seed=@27 cfg=1 model=@1 positive=@25 negative=@24.1 latent_image=@3",
  "27 IntNode value=5",
  "28 PreviewImage images=@23",
  "30 ControlNetLoader text=wrong",
  "9 SaveImage images=@26",
  "10 SaveImage images=@26",
);

/**
 * It has no size or batch input, so neither can be mapped. The negative side is the prompt zeroed
 * out: following it to node 2 and calling that a negative text would be wrong.
 */
const fromPicture = graphOf(
  ...[MODEL, TEXT],
  "5 LoadImage image=a.png",
  "6 LoadImageMask image=b.png channel=alpha",
  "7 VAEEncode pixels=@5 vae=@1.2",
  "8 SetLatentNoiseMask samples=@7 mask=@6",
  "9 ConditioningZeroOut conditioning=@2",
  "10 KSampler noise_seed=5 cfg=6 model=@1 positive=@2 negative=@9 latent_image=@8",
  "11 SaveImage images=@10",
);

/**
 * Seed, sampler and steps each sit on a node of their own here. The scheduler's width is a plain
 * number while its height is a link, which a later test uses to tell the two apart.
 */
const custom = graphOf(
  ...[MODEL, TEXT, LATENT],
  "5 RandomNoise noise_seed=5",
  "6 BasicGuider model=@1 conditioning=@2",
  "7 KSamplerSelect sampler_name=euler",
  "8 Flux2Scheduler steps=20 scheduler=simple width=1 height=@3",
  "9 SamplerCustomAdvanced noise=@5 guider=@6 sampler=@7 sigmas=@8 latent_image=@3",
  "11 PreviewImage images=@9",
);

/**
 * The first picture passes through a scaling node, and both pictures feed the same node, so only
 * the input names tell the start from the end.
 */
const clip = graphOf(
  ...[MODEL, TEXT],
  "5 LoadImage image=first.png",
  "6 LoadImage image=last.png",
  "7 ImageScale image=@5",
  "8 WanFirstLastFrameToVideo positive=@2 negative=@2 width=832 height=480 length=81 batch_size=1 end_image=@6 start_image=@7",
  "9 KSampler seed=5 steps=20 cfg=6 model=@1 positive=@8 negative=@8.1 latent_image=@8.2",
  "10 CreateVideo images=@9 fps=16",
  "11 SaveVideo video=@10",
);

/**
 * The sampler has no seed, so the one on the text node is used. The length stands in two places,
 * `duration` and `seconds`, which have to agree.
 */
const sound = graphOf(
  MODEL,
  "2 TextEncodeAceStepAudio1.5 tags=pop lyrics=La seed=3 duration=60 clip=@1.1",
  "3 ConditioningZeroOut conditioning=@2",
  "4 EmptyAceStepLatentAudio seconds=60 batch_size=1",
  "5 KSampler steps=50 cfg=5 model=@1 positive=@2 negative=@3 latent_image=@4",
  "6 SaveAudioMP3 audio=@5 quality=V0 filename_prefix=a",
);

test.each<[name: string, graph: ComfyGraph, places: string]>([
  [
    "a plain one",
    textToImage,
    "count=5.batch_size guidance=3.cfg height=5.height negative=7.text output=9 prompt=6.text sampler=3.sampler_name scheduler=3.scheduler seed=3.seed steps=3.steps width=5.width",
  ],
  [
    "two passes: the first one's settings, the last one's result",
    inTwoPasses,
    "count=3.batch_size guidance=4.cfg height=3.height output=8 prompt=2.text seed=4.seed steps=4.steps width=3.width",
  ],
  [
    "texts through other nodes, values from nodes that hold them",
    withControl,
    "count=3.batch_size guidance=25.guidance height=3.height image=23.image negative=22.text output=9 prompt=20.value seed=27.value width=3.width",
  ],
  [
    "from a picture",
    fromPicture,
    "guidance=10.cfg image=5.image mask=6.image output=11 prompt=2.text seed=10.noise_seed",
  ],
  [
    "a custom sampler",
    custom,
    "count=3.batch_size height=3.height output=11 prompt=2.text sampler=7.sampler_name scheduler=8.scheduler seed=5.noise_seed steps=8.steps width=3.width",
  ],
  [
    "a clip",
    clip,
    "endImage=6.image fps=10.fps frames=8.length guidance=9.cfg height=8.height image=5.image output=11 prompt=2.text seed=9.seed steps=9.steps width=8.width",
  ],
  [
    "a song",
    sound,
    "guidance=5.cfg lyrics=2.lyrics output=6 prompt=2.tags seconds=4.seconds seed=2.seed steps=5.steps",
  ],
])("where a workflow takes its values: %s", (_name, graph, places) => {
  expect(mapped(graph)).toBe(places);
});

test("a workflow without a prompt is refused, also when its links go round in circles", () => {
  // Nodes 1 and 2 point at each other, and 3 and 4 do so too, partly to themselves. A search that
  // didn't notice nodes it had already visited would never end.
  const graph = graphOf(
    "1 Combine a=@2",
    "2 Combine a=@1",
    "3 KSampler positive=@1 latent_image=@3 seed=@3 cfg=@4",
    "4 SaveImage images=@3 value=@4",
  );
  expect(() => mapWorkflow(graph)).toThrow("Velmora couldn't find the prompt in this workflow");
});

test("a workflow is described as a model", () => {
  // Parsing also proves that the description fits the protocol's schema.
  const describe = (graph: ComfyGraph, more: Partial<ImageWorkflow> = {}) =>
    ImageCapabilities.parse(workflowCapabilities({ ...workflowOf(graph), ...more }, ["euler"]));
  expect(describe(textToImage)).toMatchObject({
    ...{ family: "workflow", negativePrompt: true, maxCount: 4, edit: false, samplers: ["euler"] },
    sizes: { kind: "free", base: 1216 },
    defaults: { steps: 20, guidance: 6, sampler: "euler", scheduler: "simple" },
  });
  // The mapped image alone would give one reference; the correction to 0 must win. Without size
  // inputs the usual 1024 by 1024 is the only size.
  expect(describe(fromPicture, { capabilities: { maxReferences: 0 } })).toMatchObject({
    ...{ negativePrompt: false, maxCount: 1, edit: true, mask: true, maxReferences: 0 },
    sizes: { kind: "fixed", list: [{ width: 1024, height: 1024 }] },
  });
  expect(describe(sound)).toMatchObject({
    ...{ family: "workflow-audio", promptStyle: "tags", output: "audio" },
    audio: { kinds: ["music"], lyrics: true, vocals: "optional", defaultSeconds: 60 },
  });
  // The saved 60 seconds are more than this kind of model allows, so the default must come down to
  // 47.
  const effects = graphOf(
    "2 CLIPTextEncode text=Rain",
    "3 ConditioningStableAudio positive=@2 seconds_total=60",
    "4 EmptyLatentAudio seconds=60",
    "5 KSampler positive=@3 latent_image=@4",
    "6 PreviewAudio audio=@5",
  );
  expect(describe(effects).audio).toMatchObject({
    ...{ kinds: ["music", "sound"], vocals: "none", defaultSeconds: 47 },
    durations: { kind: "range", min: 1, max: 47, step: 1 },
  });
});

test("clips keep the frame rate and about the number of pixels of their workflow", () => {
  const capabilities = ImageCapabilities.parse(workflowCapabilities(workflowOf(clip)));
  // 81 frames at 16 per second round to 5 seconds. There is no sound, since nothing is linked to
  // an `audio` input of the video nodes.
  expect(capabilities.video).toMatchObject({
    ...{ defaultSeconds: 5, defaultFps: 16, audio: "none" },
    ...{ firstFrame: true, firstFrameRequired: true, lastFrame: true },
  });
  // 30 seconds are cut to the limit of 10. The workflow's 832 by 480 has 399,360 pixels and the
  // size here 414,720: close, with both sides multiples of 32.
  expect(fitVideo(capabilities, { seconds: 30 })).toMatchObject({
    ...{ seconds: 10, fps: 16, width: 864, height: 480 },
  });
});

test("a job's values take their places in a copy of the workflow", () => {
  const workflow = workflowOf(textToImage);
  // A deep copy, because a changed input inside a node would go unnoticed in a shallow one.
  const before = structuredClone(workflow);
  // Only some values are asked for: the height, cfg and scheduler expected below are those saved
  // in the workflow.
  const request = madeRequest({ tuning: { steps: 9 }, width: 640, count: 2 });
  const { graph, output, samplers } = applyWorkflow(workflow, { request, seed: 77, images: [] });
  expect(workflow).toEqual(before);
  expect({ output, samplers }).toEqual({ output: "9", samplers: [] });
  expect(inputsOf(graph, "6").text).toBe("A lighthouse");
  // The saved negative text must not linger when the request brings none.
  expect(inputsOf(graph, "7").text).toBe("");
  expect(inputsOf(graph, "5")).toEqual({ width: 640, height: 1216, batch_size: 2 });
  expect(inputsOf(graph, "3")).toMatchObject({ seed: 77, steps: 9, cfg: 6, scheduler: "simple" });
  // The result goes to a preview node, which ComfyUI keeps among its temporary files.
  expect(graph["9"]).toEqual({ class_type: "PreviewImage", inputs: { images: ["8", 0] } });
});

test("pictures, clips and sounds take their places too", () => {
  // A mask and an end picture are passed to all of these graphs, also to those with no place for
  // them.
  const apply = (graph: ComfyGraph, more: Parameters<typeof madeRequest>[0], images = ["a"]) =>
    applyWorkflow(workflowOf(graph), {
      ...{ request: madeRequest(more), seed: 1, images, mask: "m", endImage: "z" },
    }).graph;
  const edited = apply(fromPicture, {});
  expect([inputsOf(edited, "5").image, inputsOf(edited, "6").image]).toEqual(["a", "m"]);
  // Without a picture in the request, the saved one stays.
  expect(inputsOf(apply(fromPicture, {}, []), "5").image).toBe("a.png");
  expect(maskChannel(workflowOf(fromPicture))).toBe("alpha");
  expect(maskChannel(workflowOf(textToImage))).toBe("red");

  // The number is replaced, but the link stays: node 3, at its other end, gets the height.
  const sized = inputsOf(apply(custom, { width: 640, height: 480 }), "8");
  expect(sized).toMatchObject({ width: 640, height: ["3", 0] });

  const film = apply(clip, { video: { seconds: 3 } });
  // 3 seconds at 16 frames are 48, and this model wants one more than a multiple of 4, so 49.
  expect(inputsOf(film, "8").length).toBe(49);
  expect(inputsOf(film, "10").fps).toBe(16);
  expect(inputsOf(film, "6").image).toBe("z");
  expect(classOf(film, "11")).toBe("SaveVideo");

  const song = { kind: "music", seconds: 20, lyrics: "La la", instrumental: true } as const;
  const sung = apply(sound, { audio: song });
  // The length reaches the text node too, and `instrumental` wins over the lyrics that were sent
  // along.
  expect(inputsOf(sung, "2")).toMatchObject({ duration: 20, lyrics: "[instrumental]" });
  expect(inputsOf(sung, "4").seconds).toBe(20);
  // The quality and file name settings go with the old class, as the preview node gets only the
  // sound.
  expect(sung["6"]).toEqual({ class_type: "PreviewAudio", inputs: { audio: ["5", 0] } });
});

// 5 seconds at 16 frames are 80, which an unknown node gets as they are and Wan gets as 81. At 24
// frames the 120 become 121. The last row is the lower edge: a single frame becomes 5.
test.each([
  ["WanImageToVideo", 5, 16, 81],
  ["SomeLatent", 5, 16, 80],
  ["EmptyLTXVLatentVideo", 5, 24, 121],
  ["EmptyMochiLatentVideo", 5, 24, 121],
  ["WanImageToVideo", 1, 1, 5],
])(
  "%s makes clips of %d s at %d frames per second with %d frames",
  (name, seconds, fps, frames) => {
    expect(frameCount(name, seconds, fps)).toBe(frames);
  },
);
