/*
 * Describes a saved ComfyUI workflow in the same terms as a built-in model, so that callers learn
 * which settings it takes and within what limits. The workflow's map says which node inputs can be
 * set; the graph supplies the values they were saved with, which become defaults. A common
 * description for pictures is made first, and the class of the output node decides whether it is
 * reshaped for clips or sounds. What the map lacks is reported as unsupported or fixed.
 */
import {
  type ImageCapabilities,
  type ImageSizes,
  ImageTuning,
  type ImageWorkflow,
} from "@velmora/protocol/images";
import { num } from "../../loose-values.ts";
import { clamp, roundToMultiple } from "../durations.ts";
import { soundModel } from "../sound/sound-model.ts";
import { ancestors, type ComfyGraph, classOf, isLink, valueAt } from "./comfy-graph.ts";
import { savedBy } from "./node-classes.ts";

/** What a workflow offers as a model. Corrections of an admin come last. */
export function workflowCapabilities(
  workflow: ImageWorkflow,
  samplers: readonly string[] = [],
): ImageCapabilities {
  const { graph, map, capabilities } = workflow;
  // Needed before the description: a saved guidance of 1 or less switches the negative prompt off,
  // as it has no effect there. An unknown guidance counts as infinite, so a mapped negative text
  // stays on offer.
  const found = foundValues(workflow);
  const common: ImageCapabilities = {
    family: "workflow",
    promptStyle: "natural",
    negativePrompt: map.negative !== undefined && (found.guidance ?? Number.POSITIVE_INFINITY) > 1,
    sizes: sizesOf(workflow),
    maxCount: map.count ? 4 : 1,
    edit: map.image !== undefined,
    mask: map.mask !== undefined,
    maxReferences: map.image ? 1 : 0,
    transparent: false,
    seed: map.seed !== undefined,
    previews: true,
    tunable: [map.steps, map.guidance, map.sampler, map.scheduler].some(Boolean),
    defaults: found,
    ...(samplers.length > 0 && map.sampler && { samplers: [...samplers] }),
  };
  // Corrections replace whole top-level fields: one that holds `video` must bring all of its
  // parts, not just the changed one.
  switch (savedBy(classOf(graph, map.output ?? ""))) {
    case "video":
      return { ...videoWorkflowCapabilities(workflow, common), ...capabilities };
    case "audio":
      return { ...audioWorkflowCapabilities(workflow, common), ...capabilities };
    default:
      return { ...common, ...capabilities };
  }
}

/** The settings that the workflow was saved with, as far as they are ones that a call could choose. */
function foundValues({ graph, map }: ImageWorkflow): ImageTuning {
  // Checked one by one, so that a single value outside the protocol's limits is dropped without
  // losing the others.
  const found = (["steps", "guidance", "sampler", "scheduler"] as const).flatMap((name) => {
    const value = valueAt(graph, map[name]);
    const isUsable =
      value !== undefined && value !== "" && ImageTuning.shape[name].safeParse(value).success;
    return isUsable ? [[name, value]] : [];
  });
  return Object.fromEntries(found);
}

const MIN_SIDE = 256;
const MAX_SIDE = 2048;
const USUAL_SIDE = 1024;

function savedSize({ graph, map }: ImageWorkflow) {
  // Zero, negative and unreadable sides all become undefined, so callers need only one check for a
  // missing size.
  const side = (value: unknown) => Math.max(0, Math.round(num(value) ?? 0)) || undefined;
  return { width: side(valueAt(graph, map.width)), height: side(valueAt(graph, map.height)) };
}

function sizesOf(workflow: ImageWorkflow): ImageSizes {
  const { width, height } = savedSize(workflow);
  // Both sides must be settable. With only one of them, a request for another shape could not be
  // met, so the saved size is the only choice.
  if (!workflow.map.width || !workflow.map.height) {
    const size = { width: width ?? USUAL_SIDE, height: height ?? USUAL_SIDE };
    return { kind: "fixed", list: [size] };
  }
  // The longer side counts: 768 by 512 gives a base of 768. If either side is unknown, the usual
  // one stands in.
  const base = width && height ? Math.max(width, height) : USUAL_SIDE;
  return { kind: "free", min: MIN_SIDE, max: MAX_SIDE, multiple: 16, base };
}

const WORKFLOW_MAX_SECONDS = 10;
const USUAL_SECONDS = 5;
const USUAL_FPS = 24;
/** Some models for clips refuse any other size. */
const VIDEO_MULTIPLE = 32;

/**
 * Clips get the frame rate of the workflow: its model draws movement for that one, and would only
 * play faster or slower with another.
 */
function videoWorkflowCapabilities(
  workflow: ImageWorkflow,
  common: ImageCapabilities,
): ImageCapabilities {
  const { graph, map } = workflow;
  // `||` rather than `??`, so that a saved rate of 0 also falls back and the division below stays
  // finite.
  const fps = num(valueAt(graph, map.fps)) || USUAL_FPS;
  const frames = num(valueAt(graph, map.frames));
  // 81 frames at 16 per second are 5.06 seconds, so 5. A very short clip still counts as 1 second
  // and a long one as 10.
  const saved = frames ? Math.round(frames / fps) : USUAL_SECONDS;
  const defaultSeconds = clamp(saved, 1, WORKFLOW_MAX_SECONDS);
  // The picture of a clip is its first frame, which is why editing and references are switched off
  // below even when an image input is mapped.
  const begins = map.image !== undefined;
  return {
    ...common,
    output: "video",
    sizes: frameSizes(workflow, common.sizes),
    maxCount: 1,
    edit: false,
    mask: false,
    maxReferences: 0,
    tunable: false,
    video: {
      durations: map.frames
        ? { kind: "range", min: 1, max: WORKFLOW_MAX_SECONDS, step: 1 }
        : { kind: "list", seconds: [defaultSeconds] },
      defaultSeconds,
      ...(!map.frames && { fixedLength: true }),
      ...(map.fps && Number.isInteger(fps) && fps > 0 && { defaultFps: fps }),
      firstFrame: begins,
      lastFrame: begins && map.endImage !== undefined,
      // Else the clip would begin with whatever picture the workflow was saved with.
      ...(begins && { firstFrameRequired: true }),
      audio: hasSound(graph, map.output ?? "") ? "always" : "none",
    },
  };
}

/** Frames of any shape, with about as many pixels as the workflow's own: more may not fit the GPU. */
function frameSizes(workflow: ImageWorkflow, sizes: ImageSizes): ImageSizes {
  const { width, height } = savedSize(workflow);
  if (sizes.kind !== "free" || !width || !height) return sizes;
  // The side of a square with the same area: 832 by 480 has a root of about 632, which becomes
  // 640. The longer side would allow far more pixels in a square clip than the workflow had.
  const side = roundToMultiple(Math.sqrt(width * height), VIDEO_MULTIPLE);
  return { ...sizes, multiple: VIDEO_MULTIPLE, base: clamp(side, MIN_SIDE, MAX_SIDE) };
}

/**
 * Only a link counts as sound, on the output node or on a video node that leads to it. Video nodes
 * elsewhere in the graph don't matter.
 */
const hasSound = (graph: ComfyGraph, output: string): boolean =>
  [output, ...ancestors(graph, output)].some(
    (node) =>
      /Video/.test(classOf(graph, node)) && isLink(valueAt(graph, { node, input: "audio" })),
  );

const STABLE_AUDIO_SECONDS = 47;
const MUSIC_SECONDS = 600;
const TAGGED_MUSIC = /^TextEncodeAceStepAudio(?:1\.5)?$/;

function audioWorkflowCapabilities(
  { graph, map }: ImageWorkflow,
  common: ImageCapabilities,
): ImageCapabilities {
  // Looks at the whole graph, not just at what leads to the output.
  const classes = Object.keys(graph).map((id) => classOf(graph, id));
  const isStableAudio = classes.includes("ConditioningStableAudio");
  // The longest length also caps the default: a Stable Audio workflow saved with 60 seconds starts
  // at 47.
  const max = isStableAudio ? STABLE_AUDIO_SECONDS : MUSIC_SECONDS;
  const saved = num(valueAt(graph, map.seconds));
  // Only these carry over, because sizes, counts and editing mean nothing for a sound.
  const { negativePrompt, seed, tunable, defaults, samplers } = common;
  return soundModel(
    {
      kinds: isStableAudio ? ["music", "sound"] : ["music"],
      ...(map.seconds && { durations: { kind: "range", min: 1, max, step: 1 } }),
      ...(saved && saved > 0 && { defaultSeconds: Math.min(saved, max) }),
      lyrics: map.lyrics !== undefined,
      vocals: map.lyrics ? "optional" : "none",
    },
    {
      family: "workflow-audio",
      promptStyle: classes.some((name) => TAGGED_MUSIC.test(name)) ? "tags" : "natural",
      negativePrompt,
      seed,
      tunable,
      defaults,
      ...(samplers && { samplers }),
    },
  );
}
