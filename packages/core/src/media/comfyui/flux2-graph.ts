/*
 * Builds the node graph of a FLUX.2 job from a recipe input. The prompt is encoded once, the
 * pictures are hung onto it as references, and sampling starts from an empty latent. The plan
 * names the preview node and the one sampler, by which the job is followed later.
 */
import type { ComfyPlan } from "./comfy-graph.ts";
import { GraphBuilder } from "./graph-builder.ts";
import { loadImage, loadModels } from "./load-nodes.ts";
import { askedSize, editSize, type RecipeInput, stepsOf, tuned } from "./recipe-input.ts";

/** FLUX.2 reads its pictures as references beside the prompt, and starts from nothing each time. */
export function flux2Graph(input: RecipeInput): ComfyPlan {
  const { request, seed, images, inputSize, family } = input;
  const { guidance, sampler } = tuned(request.tuning, family.defaults);
  const builder = new GraphBuilder();
  const { model, clip, vae } = loadModels(builder, input);
  const text = builder.link("CLIPTextEncode", { clip, text: request.prompt });

  const asked = askedSize(input);
  const size = images.length > 0 ? editSize(asked, inputSize, family.sizes.multiple) : asked;
  let positive = text;
  // Each round wraps the conditioning of the round before, so the references chain up in the order
  // of the pictures. Without pictures the plain prompt stays.
  for (const name of images) {
    const pixels = loadImage(builder, name, size);
    const latent = builder.link("VAEEncode", { pixels, vae });
    positive = builder.link("ReferenceLatent", { conditioning: positive, latent });
  }

  const noise = builder.link("RandomNoise", { noise_seed: seed });
  // Made from the bare prompt, so the references only act on the positive side.
  const negative = builder.link("ConditioningZeroOut", { conditioning: text });
  const sampled = builder.add("SamplerCustomAdvanced", {
    noise,
    guider: builder.link("CFGGuider", { model, positive, negative, cfg: guidance }),
    sampler: builder.link("KSamplerSelect", { sampler_name: sampler }),
    sigmas: builder.link("Flux2Scheduler", { steps: stepsOf(input), ...size }),
    latent_image: builder.link("EmptyFlux2LatentImage", { ...size, batch_size: request.count }),
  });
  const decoded = builder.link("VAEDecode", { samples: [sampled, 0], vae });
  const output = builder.add("PreviewImage", { images: decoded });
  return { graph: builder.graph, output, samplers: [sampled] };
}
