/** The nodes by which recipes load what they work with. */
import type { ImageSize } from "@velmora/protocol/images";
import type { ComfyLink } from "./comfy-graph.ts";
import type { GraphBuilder } from "./graph-builder.ts";
import type { RecipeInput } from "./recipe-input.ts";

export interface LoadedModels {
  readonly model: ComfyLink;
  readonly clip: ComfyLink;
  readonly vae: ComfyLink;
}

/** The model with its companions and the LoRAs that were asked for. */
export function loadModels(builder: GraphBuilder, input: RecipeInput): LoadedModels {
  const { file, stack, request } = input;
  const loaded = loadFile(builder, input);
  let { model } = loaded;
  // A separate encoder or VAE from the stack goes before the one inside the checkpoint.
  let clip = stack.clip ? builder.link(stack.clip.class_type, stack.clip.inputs) : loaded.clip;
  const vae = stack.vae ? builder.link("VAELoader", { vae_name: stack.vae }) : loaded.vae;
  // A file loaded by UNETLoader brings only the model, so both companions must then come from the
  // stack.
  if (!clip || !vae) {
    throw new Error(
      `${file} needs a text encoder and a VAE, and this server has none to go with it.`,
    );
  }
  // Each LoRA takes the model and encoder that the one before it gives out, so they form a chain
  // in the order of the request. With two, the sampler's model link points at the second. The VAE
  // isn't touched.
  for (const { name, weight } of request.loras) {
    const strength = { strength_model: weight, strength_clip: weight };
    const lora = builder.add("LoraLoader", { model, clip, lora_name: name, ...strength });
    model = [lora, 0];
    clip = [lora, 1];
  }
  return { model, clip, vae };
}

function loadFile(
  builder: GraphBuilder,
  { file, source }: RecipeInput,
): Pick<LoadedModels, "model"> & Partial<LoadedModels> {
  if (source === "unet") {
    return { model: builder.link("UNETLoader", { unet_name: file, weight_dtype: "default" }) };
  }
  const checkpoint = builder.add("CheckpointLoaderSimple", { ckpt_name: file });
  // The checkpoint loader's outputs stand in a fixed order: model, text encoder, VAE.
  return { model: [checkpoint, 0], clip: [checkpoint, 1], vae: [checkpoint, 2] };
}

/**
 * Without cropping, the picture is stretched to the asked width and height when its proportions
 * differ.
 */
const RESAMPLE = { upscale_method: "lanczos", crop: "disabled" };

/** An uploaded picture, scaled. */
export function loadImage(
  builder: GraphBuilder,
  name: string,
  { width, height }: ImageSize,
): ComfyLink {
  const image = builder.link("LoadImage", { image: name });
  return builder.link("ImageScale", { image, width, height, ...RESAMPLE });
}
