import type { ImageSize, ImageTuning } from "@velmora/protocol/images";
import type { ImageRequest } from "../media-adapter.ts";
import type { ComfyFamily, ModelSource } from "./families.ts";
import type { ModelStack } from "./model-stack.ts";
import type { NodeInfo } from "./node-info.ts";

/** Everything from which a recipe makes the graph of a picture. */
export interface RecipeInput {
  readonly file: string;
  readonly source: ModelSource;
  readonly family: ComfyFamily;
  readonly stack: ModelStack;
  readonly request: ImageRequest;
  readonly seed: number;
  /** What the server calls the uploaded pictures. */
  readonly images: readonly string[];
  readonly info: NodeInfo;
  /** What the server calls the mask, on which white marks what changes. */
  readonly mask?: string | undefined;
  /** Of the first picture; undefined where it can't be read. */
  readonly inputSize?: ImageSize | undefined;
}

export function askedSize({ request, family }: RecipeInput): ImageSize {
  const { base } = family.sizes;
  return { width: request.width ?? base, height: request.height ?? base };
}

/** The shape of the input picture, in the area that was asked for. */
export function editSize(asked: ImageSize, input: ImageSize | undefined, multiple: number) {
  if (!input?.width || !input.height) return asked;
  const scale = Math.sqrt((asked.width * asked.height) / (input.width * input.height));
  const fitted = (side: number) => Math.max(1, Math.round((side * scale) / multiple)) * multiple;
  return { width: fitted(input.width), height: fitted(input.height) };
}

const DRAFT_STEP_SHARE = 0.6;

export function stepsOf({ request, family }: RecipeInput): number {
  const steps = request.tuning.steps ?? family.defaults.steps;
  if (request.quality !== "draft") return steps;
  return Math.max(family.minSteps, Math.round(steps * DRAFT_STEP_SHARE));
}

/** What was asked for, and the usual settings for the rest. */
export function tuned(
  { steps, guidance, sampler, scheduler }: ImageTuning,
  usual: Required<ImageTuning>,
): Required<ImageTuning> {
  return {
    steps: steps ?? usual.steps,
    guidance: guidance ?? usual.guidance,
    sampler: sampler ?? usual.sampler,
    scheduler: scheduler ?? usual.scheduler,
  };
}
