/*
 * Fills a saved ComfyUI workflow with the values of one job. applyWorkflow copies the graph and
 * writes each value to the place that the workflow's map names; fitNode then goes over the nodes,
 * turns savers into previews and brings dependent inputs into line with the request. frameCount
 * finds a clip length that the model can make. maskChannel reads the same map to tell how a mask
 * has to be drawn.
 */
import type { ImageWorkflow, ImageWorkflowInput } from "@velmora/protocol/images";
import { isRecord, num } from "../../loose-values.ts";
import type { ImageRequest } from "../media-adapter.ts";
import {
  type ComfyGraph,
  type ComfyPlan,
  classOf,
  inputsOf,
  isLink,
  valueAt,
} from "./comfy-graph.ts";

/**
 * The pictures must be on the server before this is built, as only their names are written into
 * the graph.
 */
export interface WorkflowJob {
  readonly request: ImageRequest;
  readonly seed: number;
  /** What the server calls the uploaded pictures. */
  readonly images: readonly string[];
  readonly mask?: string | undefined;
  readonly endImage?: string | undefined;
}

const USUAL_FPS = 24;

/** The workflow with the values of one job. What the job doesn't say stays as it was saved. */
export function applyWorkflow({ graph: saved, map }: ImageWorkflow, job: WorkflowJob): ComfyPlan {
  const { request, seed, images, mask, endImage } = job;
  const { tuning, video, audio } = request;
  // The writes change inputs in place, so without a deep copy one job's values would stay in the
  // saved workflow.
  const graph = structuredClone(saved);
  const write = (place: ImageWorkflowInput | undefined, value: unknown) => {
    if (place) writeInput(graph, place.node, place.input, value);
  };
  write(map.prompt, request.prompt);
  // A missing negative prompt is written too, since undefined would leave the saved one in force.
  write(map.negative, request.negativePrompt ?? "");
  write(map.seed, seed);
  write(map.steps, tuning.steps);
  write(map.guidance, tuning.guidance);
  write(map.sampler, tuning.sampler);
  write(map.scheduler, tuning.scheduler);
  write(map.width, request.width);
  write(map.height, request.height);
  write(map.count, request.count);
  write(map.image, images[0]);
  write(map.mask, mask);
  write(map.endImage, endImage);
  if (video) {
    // The job's own rate comes first, then the one saved in the workflow, then 24. It is written
    // back so that the frames below are counted at the rate the graph uses.
    const fps = video.fps ?? num(valueAt(saved, map.fps)) ?? USUAL_FPS;
    write(map.fps, fps);
    write(map.frames, frameCount(classOf(saved, map.frames?.node ?? ""), video.seconds, fps));
  }
  if (audio) {
    write(map.seconds, audio.seconds);
    // The marker takes the place of lyrics even where the job has some.
    write(map.lyrics, audio.instrumental ? "[instrumental]" : audio.lyrics);
  }
  for (const id of Object.keys(graph)) fitNode(graph, id, request);
  return { graph, output: map.output ?? "", samplers: [] };
}

function writeInput(graph: ComfyGraph, node: string, input: string, value: unknown): void {
  const inputs: Record<string, unknown> = inputsOf(graph, node);
  if (value !== undefined) inputs[input] = value;
}

/** Inputs that hold a sound's length beside the one that decides it. */
const AUDIO_SECONDS: ReadonlyMap<string, string> = new Map([
  ["ConditioningStableAudio", "seconds_total"],
  ["TextEncodeAceStepAudio1.5", "duration"],
]);

/** Results aren't kept on the server, and what must agree with the request does. */
function fitNode(graph: Record<string, unknown>, id: string, request: ImageRequest): void {
  const className = classOf(graph, id);
  const node = graph[id];
  const inputs = inputsOf(graph, id);
  const fit = (input: string, value: number | undefined) => {
    // An input fed by another node is left alone, as a number would cut the link.
    if (value && !isLink(inputs[input])) writeInput(graph, id, input, value);
  };
  const replace = (class_type: string, kept: Readonly<Record<string, unknown>>) => {
    // The node keeps its id and its other fields, so links to it still hold.
    graph[id] = { ...(isRecord(node) && node), class_type, inputs: kept };
  };
  if (className === "Flux2Scheduler") {
    fit("width", request.width);
    fit("height", request.height);
  } else if (className === "SaveImage") {
    const { filename_prefix: _, ...kept } = inputs;
    replace("PreviewImage", kept);
  } else if (className.startsWith("SaveAudio")) {
    // Only the sound itself is carried over; the other inputs of the saving node are dropped.
    replace("PreviewAudio", { audio: inputs.audio });
  }
  const lengthInput = AUDIO_SECONDS.get(className);
  if (lengthInput) fit(lengthInput, request.audio?.seconds);
}

/** Models for clips make so many frames at a time, after the first one. */
const FRAME_STEPS: readonly (readonly [className: RegExp, step: number])[] = [
  [/Wan|Hunyuan/, 4],
  [/LTXV/, 8],
  [/Mochi/, 6],
];

/**
 * Counts are a multiple of the step plus one. For a Wan node, 5 seconds at 16 frames want 80; 79 /
 * 4 rounds to 20, which gives 81. The shortest clip is one step plus one, so 5 frames there, while
 * a class without a step gets the wanted number, at least 1.
 */
export function frameCount(className: string, seconds: number, fps: number): number {
  const wanted = Math.max(1, Math.round(seconds * fps));
  const step = FRAME_STEPS.find(([name]) => name.test(className))?.[1];
  return step ? step * Math.max(1, Math.round((wanted - 1) / step)) + 1 : wanted;
}

/** How the workflow reads its mask: what changes is transparent, or white. */
export const maskChannel = ({ graph, map }: ImageWorkflow): "alpha" | "red" =>
  map.mask && valueAt(graph, { node: map.mask.node, input: "channel" }) === "alpha"
    ? "alpha"
    : "red";
