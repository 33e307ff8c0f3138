import { randomUUID } from "node:crypto";
import type { ImageRequest } from "../media-adapter.ts";
import { editSize } from "../requests/edit-size.ts";
import { FALLBACK_SCHEDULER } from "./invokeai-models.ts";

/** An edit skips so much of the way from noise to picture. */
const EDIT_START = 0.4;
/** The node whose picture is the result. */
export const OUTPUT_NODE = "l2i";
/** The node whose seed tells one picture of a job from another. */
export const NOISE_NODE = "noise";
/** In half of it, some models make black pictures. */
const VAE_PRECISION = { fp32: true };
const NOT_FOR_THE_GALLERY = { is_intermediate: true };

interface GraphJob {
  /** The server's record of the model. */
  readonly model: Readonly<Record<string, unknown>>;
  readonly seed: number;
  /** The name of the picture that is edited. */
  readonly input: string | undefined;
}

export function buildGraph(request: ImageRequest, { model, seed, input }: GraphJob): object {
  const { prompt, negativePrompt = "", tuning } = request;
  const size = editSize(request);
  const isXl = model.base === "sdxl";
  const conditioning = (text: string) =>
    isXl
      ? {
          ...{ type: "sdxl_compel_prompt", prompt: text, style: text },
          ...{ original_width: size.width, original_height: size.height },
          ...{ target_width: size.width, target_height: size.height },
          ...{ crop_top: 0, crop_left: 0 },
        }
      : { type: "compel", prompt: text };
  const { key, hash, name, base, type } = model;
  const nodes = {
    loader: {
      type: isXl ? "sdxl_model_loader" : "main_model_loader",
      model: { key, hash, name, base, type },
    },
    positive: conditioning(prompt),
    negative: conditioning(negativePrompt),
    [NOISE_NODE]: { type: "noise", seed, ...size, use_cpu: true },
    denoise: {
      type: "denoise_latents",
      steps: tuning.steps,
      cfg_scale: tuning.guidance,
      scheduler: tuning.sampler ?? FALLBACK_SCHEDULER,
      denoising_start: input ? EDIT_START : 0,
      denoising_end: 1,
    },
    [OUTPUT_NODE]: { type: "l2i", ...VAE_PRECISION, ...NOT_FOR_THE_GALLERY, use_cache: false },
    ...(input && {
      resize: { type: "img_resize", image: { image_name: input }, ...size, ...NOT_FOR_THE_GALLERY },
      i2l: { type: "i2l", ...VAE_PRECISION },
    }),
  };
  const edges = [
    "loader.unet denoise.unet",
    "loader.clip positive.clip",
    "loader.clip negative.clip",
    ...(isXl ? ["loader.clip2 positive.clip2", "loader.clip2 negative.clip2"] : []),
    "positive.conditioning denoise.positive_conditioning",
    "negative.conditioning denoise.negative_conditioning",
    "noise.noise denoise.noise",
    "denoise.latents l2i.latents",
    "loader.vae l2i.vae",
    ...(input
      ? ["resize.image i2l.image", "loader.vae i2l.vae", "i2l.latents denoise.latents"]
      : []),
  ];
  return {
    id: randomUUID(),
    nodes: Object.fromEntries(Object.entries(nodes).map(([id, node]) => [id, { id, ...node }])),
    edges: edges.map(edge),
  };
}

/** @param text such as "loader.vae l2i.vae" */
function edge(text: string): object {
  const [source, destination] = text.split(" ").map((end) => {
    const [node_id, field] = end.split(".");
    return { node_id, field };
  });
  return { source, destination };
}
