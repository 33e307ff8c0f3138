/*
 * Turns an image request into the JSON body of a generation job, in one of two shapes. webuiBody
 * lets the flavor decide which optional fields go in, while drawThingsBody writes a closed set for
 * a server that rejects others. Both edit only the first reference, and without one they send no
 * init_images. Fields that are undefined here vanish once the caller runs the body through
 * JSON.stringify.
 */
import { randomInt } from "node:crypto";
import { toBase64 } from "../../providers/images/data-url.ts";
import { imageSize } from "../../providers/images/image-header.ts";
import type { ImageRequest, LoraChoice } from "../media-adapter.ts";
import { editSize } from "../requests/edit-size.ts";
import type { A1111Flavor } from "./a1111-flavors.ts";
import { DRAW_THINGS_STEP } from "./a1111-models.ts";

/** How far an edit may move from its picture. */
const EDIT_STRENGTH = 0.6;
/** Seeds are whole numbers below this. */
const SEEDS = 2 ** 31;

/**
 * The seed is typed apart from the rest because the caller falls back on it when an answer names
 * no seed. A -1 leaves the choice to the server.
 */
export interface A1111Body {
  readonly seed: number;
  readonly [field: string]: unknown;
}

/** @param key of the job, for servers that ask for one */
export function webuiBody(
  request: ImageRequest,
  flavor: A1111Flavor,
  key: string | undefined,
): A1111Body {
  const { model, negativePrompt = "", count, seed = -1, tuning } = request;
  return {
    ...promptFields(request, flavor),
    negative_prompt: negativePrompt,
    ...editSize(request),
    batch_size: count,
    n_iter: 1,
    seed,
    steps: tuning.steps,
    cfg_scale: tuning.guidance,
    sampler_name: tuning.sampler,
    scheduler: flavor.schedulers ? tuning.scheduler : undefined,
    send_images: true,
    save_images: false,
    ...(flavor.checkpoints && {
      // With the usual 10, models that need 4 or 8 steps would never show a preview.
      override_settings: { sd_model_checkpoint: model, show_progress_every_n_steps: 1 },
    }),
    genkey: key,
    ...inputFields(request),
  };
}

function promptFields({ prompt, loras }: ImageRequest, { loraPaths }: A1111Flavor): object {
  const tag = ({ name, weight }: LoraChoice) => `<lora:${name}:${weight}>`;
  // A LoRA named detail with weight 0.8 turns "A lighthouse" into "A lighthouse
  // <lora:detail:0.8>".
  if (!loraPaths) return { prompt: [prompt, ...loras.map(tag)].join(" ") };
  const lora = loras.map(({ name, weight }) => ({ path: name, multiplier: weight }));
  return { prompt, ...(lora.length > 0 && { lora }) };
}

const FILL_FROM_ORIGINAL = 1;
const WHITE_CHANGES = 0;
const MASK_BLUR = 4;

function inputFields({ references: [input], mask }: ImageRequest): object {
  // A mask without a picture is dropped here too, as it means nothing to a txt2img job.
  if (!input) return {};
  return {
    init_images: [toBase64(input.bytes)],
    denoising_strength: EDIT_STRENGTH,
    resize_mode: 0,
    ...(mask && {
      mask: toBase64(mask.bytes),
      inpainting_fill: FILL_FROM_ORIGINAL,
      inpainting_mask_invert: WHITE_CHANGES,
      mask_blur: MASK_BLUR,
    }),
  };
}

/** The app refuses fields that it doesn't know. */
export function drawThingsBody(request: ImageRequest): A1111Body {
  const { model, prompt, negativePrompt = "", width, height, count, tuning } = request;
  const [input] = request.references;
  // The picture's own size wins over the requested one, and a picture that doesn't fit throws
  // before anything is sent.
  const size = input ? drawThingsSize(input.bytes) : { width, height };
  return {
    prompt,
    negative_prompt: negativePrompt,
    ...size,
    batch_size: count,
    seed: request.seed ?? randomInt(SEEDS),
    model,
    steps: tuning.steps,
    guidance_scale: tuning.guidance,
    sampler: tuning.sampler,
    ...(input && { init_images: [toBase64(input.bytes)], strength: EDIT_STRENGTH }),
  };
}

/** It doesn't fit a picture by itself. */
function drawThingsSize(bytes: Uint8Array) {
  const size = imageSize(bytes);
  // Zero has to be ruled out by itself, since 0 % 64 is 0 as well. 128×64 fits; 100×64 doesn't, as
  // 100 % 64 leaves 36.
  const isFit = (side: number) => side > 0 && side % DRAW_THINGS_STEP === 0;
  if (size && isFit(size.width) && isFit(size.height)) return size;
  const found = size ? `, and this one is ${size.width}×${size.height}` : "";
  throw new Error(
    `Draw Things needs an input image whose sides are multiples of ${DRAW_THINGS_STEP} pixels${found}.`,
  );
}
