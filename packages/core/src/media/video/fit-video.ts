/*
 * Turns a loose wish for a clip into values that one model takes. The main function first has the
 * frame's shape fitted as for pictures, then goes through length, resolution, frame rate, sound
 * and the pictures at either end. The helpers share one array of notes and push onto it, so their
 * order of evaluation is the order of the sentences. A value that was asked for goes before an
 * admin's default, which goes before the model's own, and only a change to what was asked for is
 * told.
 */
import type {
  ImageCapabilities,
  ImageModelOverride,
  ImageSizes,
  VideoCapabilities,
} from "@velmora/protocol/images";
import { clamp, describeDurations, fitSeconds, nearestOf, roundToMultiple } from "../durations.ts";
import { parseRatio } from "../image-sizes.ts";
import { fitParams } from "../making/fit-params.ts";
import type { ImageRequest, VideoJob } from "../media-adapter.ts";

/** What somebody wants of a clip, in loose terms. */
export interface VideoAsk {
  readonly seconds?: number;
  readonly aspectRatio?: string;
  readonly resolution?: string;
  readonly audio?: boolean;
  readonly fps?: number;
  readonly seed?: number;
  readonly negativePrompt?: string;
  /** There is a picture to start from. */
  readonly firstFrame?: boolean;
  readonly lastFrame?: boolean;
}

/** What a model is sent for it. */
export interface VideoFit
  extends Pick<VideoJob, "seconds" | "resolution" | "fps" | "audio">,
    Pick<
      ImageRequest,
      "width" | "height" | "aspectRatio" | "sizeClass" | "negativePrompt" | "seed"
    > {
  /** Which of the pictures may go. */
  readonly firstFrame: boolean;
  readonly lastFrame: boolean;
  /** What had to change, in whole sentences. */
  readonly notes: readonly string[];
}

type Defaults = NonNullable<ImageModelOverride["video"]>;

/** The model makes something else. */
class NotAVideoModel extends Error {
  override readonly name = "NotAVideoModel";
}

export const USUAL_RATIO = "16:9";

/** What is asked becomes what the model takes: nothing is refused, and each change gets a note. */
export function fitVideo(
  capabilities: ImageCapabilities,
  ask: VideoAsk,
  defaults: Defaults = {},
): VideoFit {
  const { output, video, sizes } = capabilities;
  // Both are tested, since a model may claim video output without describing what its clips can
  // be, and every step below needs that description.
  if (output !== "video" || !video) {
    throw new NotAVideoModel("That model makes images, not video.");
  }
  const { negativePrompt, seed } = ask;
  // An empty string counts as no ratio here, which `??` would let through.
  const aspectRatio = ask.aspectRatio || USUAL_RATIO;
  const frame = fitParams(capabilities, { aspectRatio, negativePrompt, seed });
  // A copy, because the helpers below add to it and the result of the picture fitting should stay
  // as it was.
  const notes = [...frame.notes];
  return {
    width: frame.width,
    height: frame.height,
    aspectRatio: frame.aspectRatio,
    sizeClass: frame.sizeClass,
    negativePrompt: frame.negativePrompt,
    seed: frame.seed,
    // The notes come in this order.
    seconds: fitLength(video, ask.seconds, defaults.seconds, notes),
    ...fitResolution(video, sizes, { ...ask, aspectRatio }, defaults.resolution, notes),
    fps: fitFrameRate(video, ask.fps, defaults.fps, notes),
    audio: fitSound(video, ask.audio, notes),
    ...fitFrames(video, ask, notes),
    notes,
  };
}

function fitLength(
  { durations, defaultSeconds, fixedLength }: VideoCapabilities,
  asked: number | undefined,
  usual: number | undefined,
  notes: string[],
): number {
  // Such a model gets its default length whatever was asked, and an admin's default isn't looked
  // at either.
  if (fixedLength) {
    if (asked !== undefined) {
      notes.push("This model chooses how long the clip is, so the length asked for was left out.");
    }
    return defaultSeconds;
  }
  // Compared with the fitted value below, so even a small rounding is told: 3.1444 becomes 3.14
  // and gets a note.
  const seconds = fitSeconds(durations, asked ?? usual ?? defaultSeconds);
  if (asked !== undefined && asked !== seconds) {
    notes.push(
      `This model makes ${describeDurations(durations)}, so the clip is ${seconds} seconds.`,
    );
  }
  return seconds;
}

function fitResolution(
  { resolutions = [] }: VideoCapabilities,
  sizes: ImageSizes,
  { resolution: asked, aspectRatio }: VideoAsk,
  usual: string | undefined,
  notes: string[],
): Pick<VideoFit, "resolution" | "width" | "height" | "sizeClass"> {
  if (resolutions.length > 0) {
    // An unknown name falls through to the default: "8k" on a model with 480p and 720p gives 720p.
    // An admin's default that the model doesn't have goes the same way, without a note.
    const resolution = named(resolutions, asked ?? usual) ?? defaultResolution(resolutions);
    if (asked && !named(resolutions, asked)) {
      notes.push(`This model has ${resolutions.join(", ")}, so the clip is ${resolution}.`);
    }
    // Models sized by aspect ratio get the resolution as their size class too. Spread later in the
    // result, it replaces the class that the picture fitting chose.
    return { resolution, ...(sizes.kind === "aspect" && { sizeClass: resolution }) };
  }
  // An empty result leaves the width and height from the picture fitting in place. An admin's
  // default isn't used from here on, as the model has no named resolutions.
  if (!asked) return {};
  if (sizes.kind === "free") return frameSize(sizes, shortSide(asked), parseRatio(aspectRatio));
  notes.push("This model makes one frame size, so the resolution was left out.");
  return {};
}

/**
 * Gives back the model's own spelling, so "720P " is sent as "720p". An undefined wish matches
 * nothing.
 */
function named(resolutions: readonly string[], wanted: string | undefined): string | undefined {
  const name = wanted?.trim().toLowerCase();
  return resolutions.find((resolution) => resolution.toLowerCase() === name);
}

const defaultResolution = (resolutions: readonly string[]) =>
  named(resolutions, "720p") ?? resolutions[0];

/** In pixels, from a name such as "1080p" or "4k". */
export function shortSide(name: string): number | undefined {
  // A "k" counts as 1024 pixels, so "4k" is 4096 and "720 p" is 720. A name that doesn't match
  // gives an empty array, which leaves the unit undefined.
  const [, digits, unit] = /^(\d+)\s*([pk])$/i.exec(name.trim()) ?? [];
  return unit ? Number(digits) * (unit.toLowerCase() === "k" ? 1024 : 1) : undefined;
}

/** Nothing when the name of the resolution tells no size. */
function frameSize(
  { min, max, multiple }: Extract<ImageSizes, { kind: "free" }>,
  side: number | undefined,
  ratio = 1,
): Pick<VideoFit, "width" | "height"> {
  if (!side) return {};
  // The limits come after the rounding, so they have the last word. A long side that is cut
  // doesn't shorten the other: "4k" at 16:9 with a maximum of 1920 ends as 1920 by 1920.
  const fitted = (length: number) => clamp(roundToMultiple(length, multiple), min, max);
  // The side asked for is the shorter one. For 720 at 16:9 the width is 720 × 16/9 = 1280 and the
  // height 720; at 9:16 the width stays 720 and the height is 720 ÷ 9/16 = 1280.
  return { width: fitted(side * Math.max(ratio, 1)), height: fitted(side / Math.min(ratio, 1)) };
}

function fitFrameRate(
  { fps: rates = [], defaultFps }: VideoCapabilities,
  asked: number | undefined,
  usual: number | undefined,
  notes: string[],
): number | undefined {
  // An empty list is treated as a missing one: the model then has no choice of rates.
  const [first] = rates;
  if (first !== undefined) {
    const fps = nearestOf(rates, asked ?? usual ?? defaultFps ?? first);
    if (asked !== undefined && asked !== fps) {
      notes.push(`This model makes ${rates.join(", ")} frames per second, so it's ${fps}.`);
    }
    return fps;
  }
  // Without a wish the model's known rate is still passed on; with one, the rate is left undefined
  // and a note says so.
  if (asked === undefined) return defaultFps;
  notes.push("This model's frame rate is fixed, so the one asked for was left out.");
  return undefined;
}

function fitSound(
  { audio }: VideoCapabilities,
  asked: boolean | undefined,
  notes: string[],
): boolean | undefined {
  // Only a model with a choice gets a value, and silence is the default. For the others the field
  // stays undefined, as there is nothing to switch.
  if (audio === "optional") return asked ?? false;
  if (audio === "none" && asked === true) notes.push("This model makes silent video.");
  if (audio === "always" && asked === false) notes.push("This model's sound can't be turned off.");
  return undefined;
}

function fitFrames(
  can: VideoCapabilities,
  ask: VideoAsk,
  notes: string[],
): Pick<VideoFit, "firstFrame" | "lastFrame"> {
  // Tested against true because the wish may be undefined, while the result must be a boolean.
  const firstFrame = ask.firstFrame === true && can.firstFrame;
  if (ask.firstFrame && !firstFrame) {
    notes.push("This model can't start from an image, so the first frame was left out.");
  }
  if (!ask.lastFrame) return { firstFrame, lastFrame: false };
  if (!can.lastFrame) {
    notes.push("This model can't end on an image, so the last frame was left out.");
  } else if (!firstFrame) {
    notes.push("A last frame needs a first frame, so it was left out.");
  }
  // A last frame goes only together with a first one, also when the first was asked for but the
  // model couldn't take it.
  return { firstFrame, lastFrame: can.lastFrame && firstFrame };
}
