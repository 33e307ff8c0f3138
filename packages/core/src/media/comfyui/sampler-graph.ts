/*
 * Turns an image request into a ComfyUI graph and names the nodes whose output and progress
 * matter. Model, text and starting latent are built first, because the sampler takes links to
 * them; its latent is then decoded and handed to a preview node. High quality pictures made from
 * text alone on the XL families also get a second, larger sampling pass and, where possible, a
 * repair of faces. The passes share one set of sampling inputs, so they agree on seed, prompts and
 * guidance. The one builder passed through the helpers collects the nodes.
 */
import type { ComfyLink, ComfyNode, ComfyPlan } from "./comfy-graph.ts";
import { detailFaces } from "./detail-faces.ts";
import type { ComfyFamily } from "./families.ts";
import { GraphBuilder } from "./graph-builder.ts";
import { loadImage, loadModels } from "./load-nodes.ts";
import { askedSize, editSize, type RecipeInput, stepsOf, tuned } from "./recipe-input.ts";

/**
 * The share of the picture that is made anew: without a mask less changes, so that the original
 * still shows through. With one, the area outside it is kept anyway, so the marked part may change
 * almost wholly.
 */
const EDIT_DENOISE = 0.6;
const MASK_DENOISE = 0.9;

const HIRES_SCALE = 1.5;
const HIRES_DENOISE = 0.45;
const HIRES_STEP_SHARE = 0.6;
const HIRES_MIN_STEPS = 6;

/** The recipe of every family that samples with one `KSampler`. */
export function samplerGraph(input: RecipeInput): ComfyPlan {
  const { request, seed, images, family, info } = input;
  const { guidance, sampler, scheduler } = tuned(request.tuning, family.defaults);
  const builder = new GraphBuilder();
  const loaded = loadModels(builder, input);
  const { clip, vae } = loaded;
  const model = shapeModel(builder, family, loaded.model);

  const text = builder.link("CLIPTextEncode", { clip, text: request.prompt });
  // Flux takes its guidance as part of the conditioning, so the sampler's own cfg must stay at 1
  // below; otherwise guidance would be applied twice.
  const isFlux = family.id === "flux";
  const positive = isFlux ? builder.link("FluxGuidance", { conditioning: text, guidance }) : text;
  const negative = family.negativePrompt
    ? builder.link("CLIPTextEncode", { clip, text: request.negativePrompt ?? "" })
    : builder.link("ConditioningZeroOut", { conditioning: text });

  const { latent, denoise } = startLatent(builder, input, vae);
  const cfg = isFlux ? 1 : guidance;
  const sampling = { model, positive, negative, seed, cfg, sampler_name: sampler, scheduler };
  const steps = stepsOf(input);
  const first = builder.add("KSampler", { ...sampling, latent_image: latent, steps, denoise });

  // Edits are left out: the larger pass would redraw a picture that should stay close to its
  // source.
  const isDetailed = request.quality === "high" && isXl(family) && images.length === 0;
  const last = isDetailed ? largerPass(builder, [first, 0], sampling, steps) : first;
  const decoded = builder.link("VAEDecode", { samples: [last, 0], vae });
  const detailer = isDetailed
    ? detailFaces(builder, info, { ...sampling, clip, vae, image: decoded }, steps)
    : undefined;
  // Without a detailer node the decoded picture itself is the result.
  const output = builder.add("PreviewImage", { images: detailer ? [detailer, 0] : decoded });
  // In the order in which they run, with the optional passes left out.
  const samplers = [first, ...(isDetailed ? [last] : []), ...(detailer ? [detailer] : [])];
  return { graph: builder.graph, output, samplers };
}

const isXl = ({ id }: ComfyFamily) => id === "sdxl" || id === "sdxl-distilled";

/** Samples once more in a larger size, which adds detail. */
function largerPass(
  builder: GraphBuilder,
  samples: ComfyLink,
  sampling: ComfyNode["inputs"],
  firstSteps: number,
): string {
  const larger = { samples, upscale_method: "bislerp", scale_by: HIRES_SCALE };
  // A first pass of 20 steps gives 12 here; one of 8 would give 5, so the minimum of 6 holds.
  // These inputs must follow the spread one, which carries no latent, steps or denoise of its own.
  return builder.add("KSampler", {
    ...sampling,
    latent_image: builder.link("LatentUpscaleBy", larger),
    steps: Math.max(HIRES_MIN_STEPS, Math.round(firstSteps * HIRES_STEP_SHARE)),
    denoise: HIRES_DENOISE,
  });
}

/** Some families want their noise spread differently over the steps. */
function shapeModel(builder: GraphBuilder, { id }: ComfyFamily, model: ComfyLink): ComfyLink {
  if (id === "z-image") return builder.link("ModelSamplingAuraFlow", { model, shift: 3 });
  if (id === "sd3") return builder.link("ModelSamplingSD3", { model, shift: 3 });
  return model;
}

/** Sampling starts from noise alone, or from a picture of which so much is made anew. */
function startLatent(
  builder: GraphBuilder,
  input: RecipeInput,
  vae: ComfyLink,
): { readonly latent: ComfyLink; readonly denoise: number } {
  const { request, images, mask, inputSize, family } = input;
  const { count } = request;
  const asked = askedSize(input);
  const [first] = images;
  if (first === undefined) {
    // The older families work on latents with 4 channels, the others here on 16, so the wrong node
    // would not fit the model.
    const isEarly = family.id === "sd15" || isXl(family);
    const latentClass = isEarly ? "EmptyLatentImage" : "EmptySD3LatentImage";
    return { latent: builder.link(latentClass, { ...asked, batch_size: count }), denoise: 1 };
  }
  const size = editSize(asked, inputSize, family.sizes.multiple);
  const pixels = loadImage(builder, first, size);
  let latent = builder.link("VAEEncode", { pixels, vae });
  // An encoded picture is a batch of one, unlike the empty latent, whose node takes the count
  // directly.
  if (count > 1) latent = builder.link("RepeatLatentBatch", { samples: latent, amount: count });
  if (mask === undefined) return { latent, denoise: EDIT_DENOISE };
  const marked = builder.link("LoadImageMask", { image: mask, channel: "red" });
  return {
    latent: builder.link("SetLatentNoiseMask", { samples: latent, mask: marked }),
    denoise: MASK_DENOISE,
  };
}
