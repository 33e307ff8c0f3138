/** What models are told about clips that were made, and about those who make them. */
import type {
  GeneratedImageMeta,
  ImageModelInfo,
  VideoCapabilities,
} from "@velmora/protocol/images";
import type { ToolOutput } from "../../tools/agent-tool.ts";
import { describeDurations } from "../durations.ts";
import { factList, lengthText, madeOutput, modelLine } from "../making/media-texts.ts";

/**
 * The keys are the values that a model's `audio` capability can take; `traitsOf` looks the phrase
 * up by them.
 */
const SOUND = { none: "silent", always: "with sound", optional: "sound optional" } as const;

/** A line for each model. */
export const videoModelList = (models: readonly ImageModelInfo[]): string =>
  models.map((model) => modelLine(model, traitsOf(model))).join("\n");

/**
 * Gives the traits in a fixed order for `modelLine`. One that doesn't apply stays in the list as
 * an empty string, and a model without video has no traits at all.
 */
function traitsOf({ capabilities }: ImageModelInfo): string[] {
  const { video, sizes, promptStyle, negativePrompt } = capabilities;
  if (!video) return [];
  const { durations, defaultSeconds, fixedLength, resolutions = [] } = video;
  return [
    fixedLength
      ? "the model chooses the length"
      : `${describeDurations(durations)}, usually ${defaultSeconds}`,
    resolutions.join("/"),
    sizes.kind === "aspect" ? sizes.ratios.join(" or ") : "",
    SOUND[video.audio],
    framesOf(video),
    promptStyle === "tags" ? "prompt in comma-separated tags" : "prompt in plain sentences",
    negativePrompt ? "takes a negative prompt" : "",
  ];
}

/**
 * The order of the checks matters: a required picture outranks what is merely possible, and an end
 * frame is mentioned only for a model that also takes a first one.
 */
function framesOf({ firstFrame, lastFrame, firstFrameRequired }: VideoCapabilities): string {
  if (firstFrameRequired) return "needs a picture to start from, in first_frame";
  if (!firstFrame) return "";
  return lastFrame ? "can start from and end on an image" : "can start from an image";
}

/**
 * Tells the model what it can't find out by itself, as it never sees the clip.
 */
export function videoOutput(
  video: GeneratedImageMeta,
  notes: readonly string[],
  tookMs: number,
): ToolOutput {
  const { id, modelName, width, height, seconds, fps, audio } = video;
  // A width of 0 and a missing frame rate mean that the clip's data didn't tell, so these facts
  // become empty strings instead of “0×0” or “undefined fps”.
  const facts = [
    lengthText(seconds),
    width > 0 ? `${width}×${height}` : "",
    fps === undefined ? "" : `${fps} fps`,
    audio ? "with sound" : "silent",
  ];
  return madeOutput(
    video,
    `Generated a video with ${modelName} (${factList(video, facts, tookMs)}): ${id}. It's on screen for the person: don't repeat it, link to it or describe it unless asked. You can't watch it.`,
    notes,
  );
}
