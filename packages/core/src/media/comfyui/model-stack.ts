/*
 * Chooses the text encoder and VAE that go with a model file from what the server's loader nodes
 * offer. The family decides which loader is used, and file names are matched by pattern. An empty
 * stack means that nothing has to be added, while undefined means that a needed part wasn't found.
 */
import type { ComfyNode } from "./comfy-graph.ts";
import type { FamilyId, ModelSource } from "./families.ts";
import { choices, type NodeInfo } from "./node-info.ts";

/** What a model file needs besides itself. What is absent, its checkpoint brings along. */
export interface ModelStack {
  /** The node that loads the text encoder. */
  readonly clip?: ComfyNode;
  readonly vae?: string;
}

/**
 * Matches "ae.safetensors" and "flux/ae.safetensors" but not "vae.safetensors", since "ae" must
 * begin the name or follow a separator.
 */
const FLUX_VAE = /(?:^|[/\\_-])ae\./i;
const FLUX2_VAE = /flux[-_.]?2/i;
const CLIP_L = /clip[-_]?l/i;
const CLIP_G = /clip[-_]?g/i;
const T5 = /t5/i;

/** Undefined when the server lacks what the model needs. */
export function stackFor(
  family: FamilyId,
  file: string,
  source: ModelSource,
  info: NodeInfo,
): ModelStack | undefined {
  switch (family) {
    case "z-image":
      return both(qwenLoader(file, "lumina2", info), vaeFile(FLUX_VAE, info));
    case "flux2":
      return both(qwenLoader(file, "flux2", info), vaeFile(FLUX2_VAE, info));
    case "flux":
      return source === "checkpoint" ? {} : both(fluxLoader(info), vaeFile(FLUX_VAE, info));
    case "sd3": {
      // Separate encoders are preferred even for a checkpoint, which falls back on its own when
      // one of the three is absent.
      const clip = sd3Loader(info);
      if (clip) return { clip };
      return source === "checkpoint" ? {} : undefined;
    }
    default:
      return {};
  }
}

/**
 * One half is of no use without the other, so a single missing part makes the whole stack
 * undefined.
 */
const both = (clip: ComfyNode | undefined, vae: string | undefined): ModelStack | undefined =>
  clip && vae ? { clip, vae } : undefined;

const vaeFile = (name: RegExp, info: NodeInfo) =>
  choices(info.get("VAELoader"), "vae_name").find((file) => name.test(file));

function qwenLoader(file: string, type: string, info: NodeInfo): ComfyNode | undefined {
  const entry = info.get("CLIPLoader");
  const clip_name = qwenEncoder(file, choices(entry, "clip_name"));
  // The encoder file alone isn't enough: the server's CLIPLoader must also offer the type for this
  // family.
  if (!clip_name || !choices(entry, "type").includes(type)) return undefined;
  return { class_type: "CLIPLoader", inputs: { clip_name, type, device: "default" } };
}

/** The encoder has to be as large as the model wants it. */
function qwenEncoder(file: string, encoders: readonly string[]): string | undefined {
  // A name with "klein-9b" asks for an 8b encoder, and other names ask for a 4b one. If none of
  // that size is listed, the first Qwen encoder is taken.
  const fitting = /klein[-_ ]?9b/i.test(file) ? /qwen.*8b/is : /qwen.*4b/is;
  return (
    encoders.find((encoder) => fitting.test(encoder)) ??
    encoders.find((encoder) => /qwen/i.test(encoder))
  );
}

function fluxLoader(info: NodeInfo): ComfyNode | undefined {
  const encoders = choices(info.get("DualCLIPLoader"), "clip_name1");
  const clip_name1 = encoders.find((file) => CLIP_L.test(file));
  // The order counts: CLIP-L goes into the first input and T5 into the second.
  const clip_name2 = encoders.find((file) => T5.test(file));
  if (!clip_name1 || !clip_name2) return undefined;
  const inputs = { clip_name1, clip_name2, type: "flux", device: "default" };
  return { class_type: "DualCLIPLoader", inputs };
}

function sd3Loader(info: NodeInfo): ComfyNode | undefined {
  const encoders = choices(info.get("TripleCLIPLoader"), "clip_name1");
  // All three names are looked up in the first input's list and stay in the order CLIP-L, CLIP-G,
  // T5.
  const [clip_name1, clip_name2, clip_name3] = [CLIP_L, CLIP_G, T5].map((name) =>
    encoders.find((file) => name.test(file)),
  );
  if (!clip_name1 || !clip_name2 || !clip_name3) return undefined;
  return { class_type: "TripleCLIPLoader", inputs: { clip_name1, clip_name2, clip_name3 } };
}
