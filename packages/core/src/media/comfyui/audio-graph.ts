/*
 * Turns a request for music or sound into the node graph of one job. The request's tuning is
 * combined with the family's defaults, a loader for the checkpoint is added, and a function for
 * the family adds its conditioning and an empty latent to the same builder. What that function
 * returns is spread into the sampler's inputs, and from there both families share decoding and
 * output.
 */
import type { ImageRequest } from "../media-adapter.ts";
import { type AudioFamily, audioDefaults, t5Base } from "./audio-models.ts";
import type { ComfyLink, ComfyNode, ComfyPlan } from "./comfy-graph.ts";
import { GraphBuilder } from "./graph-builder.ts";
import type { NodeInfo } from "./node-info.ts";
import { tuned } from "./recipe-input.ts";

/** The graph by which a checkpoint makes music or another sound. */
export function audioGraph(
  file: string,
  family: AudioFamily,
  request: ImageRequest,
  seed: number,
  info: NodeInfo,
): ComfyPlan {
  const { steps, guidance, sampler, scheduler } = tuned(
    request.tuning,
    audioDefaults(family, info),
  );
  const builder = new GraphBuilder();
  const checkpoint = builder.add("CheckpointLoaderSimple", { ckpt_name: file });
  const start =
    family === "stable-audio"
      ? stableAudio(builder, checkpoint, request, t5Base(info))
      : aceStep(builder, checkpoint, request);
  const sampled = builder.add("KSampler", {
    ...start,
    seed,
    steps,
    cfg: guidance,
    sampler_name: sampler,
    scheduler,
    denoise: 1,
  });
  // A checkpoint loader gives the model at slot 0, the text encoder at slot 1 and the VAE at slot
  // 2.
  const vae: ComfyLink = [checkpoint, 2];
  const audio = builder.link("VAEDecodeAudio", { samples: [sampled, 0], vae });
  const output = builder.add("PreviewAudio", { audio });
  return { graph: builder.graph, output, samplers: [sampled] };
}

function stableAudio(
  builder: GraphBuilder,
  checkpoint: string,
  { prompt, negativePrompt, audio }: ImageRequest,
  clip_name: string | undefined,
): ComfyNode["inputs"] {
  // This fallback and the one in `aceStep` repeat `defaultSeconds` in `FAMILIES`, so they have to
  // change together.
  const seconds = audio?.seconds ?? 30;
  const clip = builder.link("CLIPLoader", { clip_name, type: "stable_audio", device: "default" });
  // The length goes into the conditioning as well as the latent, so both must use the same
  // `seconds`.
  const conditioning = builder.add("ConditioningStableAudio", {
    positive: builder.link("CLIPTextEncode", { text: prompt, clip }),
    negative: builder.link("CLIPTextEncode", { text: negativePrompt ?? "", clip }),
    seconds_start: 0,
    seconds_total: seconds,
  });
  return {
    model: [checkpoint, 0],
    positive: [conditioning, 0],
    negative: [conditioning, 1],
    latent_image: builder.link("EmptyLatentAudio", { seconds, batch_size: 1 }),
  };
}

function aceStep(
  builder: GraphBuilder,
  checkpoint: string,
  { prompt, audio }: ImageRequest,
): ComfyNode["inputs"] {
  const model = builder.link("ModelSamplingSD3", { model: [checkpoint, 0], shift: 5 });
  // `instrumental` wins over any lyrics that come with it.
  const positive = builder.link("TextEncodeAceStepAudio", {
    clip: [checkpoint, 1],
    tags: prompt,
    lyrics: audio?.instrumental ? "[instrumental]" : (audio?.lyrics ?? ""),
    lyrics_strength: 0.99,
  });
  // The negative is the positive zeroed out, so a negative prompt has no effect here.
  const negative = builder.link("ConditioningZeroOut", { conditioning: positive });
  const seconds = audio?.seconds ?? 60;
  const latent_image = builder.link("EmptyAceStepLatentAudio", { seconds, batch_size: 1 });
  return { model, positive, negative, latent_image };
}
