/** The kinds of models for which there are recipes, and what a file's name tells of its kind. */
import type { ImageCapabilities, ImageSizes, ImageTuning } from "@velmora/protocol/images";

export type FamilyId = "sd15" | "sdxl" | "sdxl-distilled" | "sd3" | "flux" | "flux2" | "z-image";

/** A server lists a model among its checkpoints, or as a diffusion model without its companions. */
export type ModelSource = "checkpoint" | "unet";

/**
 * A family joins what callers are told of a model with what its recipe requires of the server. The
 * entries are shared objects that others compare by identity, so they mustn't be copied or
 * changed.
 */
export interface ComfyFamily
  extends Pick<ImageCapabilities, "promptStyle" | "negativePrompt" | "maxReferences" | "mask"> {
  readonly id: FamilyId;
  readonly label: string;
  readonly sizes: Extract<ImageSizes, { kind: "free" }>;
  readonly defaults: Required<ImageTuning>;
  /** A draft takes no fewer. */
  readonly minSteps: number;
  /** The node classes without which a server can't run it. */
  readonly needs: readonly string[];
}

/**
 * Mind the order of the bare numbers: base, multiple, min, max. `sizes(1024, 16, 256, 2048)`
 * allows 256 to 2048 in multiples of 16, around a base of 1024.
 */
const sizes = (base: number, multiple: number, min: number, max: number): ComfyFamily["sizes"] => ({
  kind: "free",
  min,
  max,
  multiple,
  base,
});

const XL_SIZES = sizes(1024, 8, 512, 2048);

/**
 * Shared traits that each family spreads first, so its own fields after them win. `as const` keeps
 * "tags" a literal type, which the interface asks for.
 */
const TAGGED = { promptStyle: "tags", negativePrompt: true, maxReferences: 1, mask: true } as const;
/**
 * Takes one reference and a mask from TAGGED. FLUX.2 overrides both, and Stable Diffusion 3 turns
 * the negative prompt on again.
 */
const DESCRIBED = { ...TAGGED, promptStyle: "natural", negativePrompt: false } as const;

/** In the order in which their models are listed. */
export const FAMILIES: readonly ComfyFamily[] = [
  {
    ...DESCRIBED,
    id: "z-image",
    label: "Z-Image: fast and general purpose",
    sizes: sizes(1024, 16, 256, 2048),
    defaults: { steps: 8, guidance: 1, sampler: "res_multistep", scheduler: "simple" },
    minSteps: 6,
    needs: ["EmptySD3LatentImage", "ModelSamplingAuraFlow", "ConditioningZeroOut"],
  },
  {
    ...DESCRIBED,
    id: "flux2",
    label: "FLUX.2 Klein: fast",
    sizes: sizes(1024, 16, 256, 2048),
    defaults: { steps: 4, guidance: 1, sampler: "euler", scheduler: "simple" },
    minSteps: 4,
    maxReferences: 4,
    mask: false,
    needs: [
      "EmptyFlux2LatentImage",
      "Flux2Scheduler",
      "CFGGuider",
      "SamplerCustomAdvanced",
      "RandomNoise",
      "KSamplerSelect",
      "ConditioningZeroOut",
    ],
  },
  {
    ...DESCRIBED,
    id: "flux",
    label: "FLUX.1",
    sizes: sizes(1024, 16, 256, 2048),
    defaults: { steps: 20, guidance: 3.5, sampler: "euler", scheduler: "simple" },
    minSteps: 4,
    needs: ["EmptySD3LatentImage", "FluxGuidance", "ConditioningZeroOut"],
  },
  {
    ...DESCRIBED,
    id: "sd3",
    label: "Stable Diffusion 3",
    negativePrompt: true,
    sizes: sizes(1024, 16, 512, 2048),
    defaults: { steps: 28, guidance: 4.5, sampler: "dpmpp_2m", scheduler: "sgm_uniform" },
    minSteps: 14,
    needs: ["EmptySD3LatentImage", "ModelSamplingSD3"],
  },
  {
    ...TAGGED,
    id: "sdxl-distilled",
    label: "SDXL, distilled: fast",
    negativePrompt: false,
    sizes: XL_SIZES,
    defaults: { steps: 8, guidance: 1, sampler: "dpmpp_sde", scheduler: "karras" },
    minSteps: 4,
    needs: ["ConditioningZeroOut"],
  },
  {
    ...TAGGED,
    id: "sdxl",
    label: "SDXL",
    sizes: XL_SIZES,
    defaults: { steps: 30, guidance: 6, sampler: "dpmpp_2m_sde", scheduler: "karras" },
    minSteps: 15,
    needs: [],
  },
  {
    ...TAGGED,
    id: "sd15",
    label: "SD 1.5",
    sizes: sizes(512, 8, 256, 1024),
    defaults: { steps: 25, guidance: 7, sampler: "dpmpp_2m", scheduler: "karras" },
    minSteps: 12,
    needs: [],
  },
];

/**
 * Sound models can sit among the checkpoints too. Without this test `ace_step_v1_3.5b.safetensors`
 * would fall through to the last line of familyId and be offered as SDXL.
 */
const SOUND_CHECKPOINT = /stable[-_ ]?audio|ace[-_ ]?step|audioldm/i;
const SD3 = /sd[-_. ]?3|stable[-_ ]?diffusion[-_ ]?3/i;
/**
 * After a bare "v" the separator is required: `v1-5-pruned` matches, `v15` doesn't. After "sd" it
 * may be missing, as in `sd15`.
 */
const SD15 = /sd[-_. ]?1[-_.]?5|v1[-_.]5/i;
const DISTILLED = /dmd2|lcm|turbo|lightning|hyper/i;

/** Undefined for files that no recipe fits. */
export function detectFamily(file: string, source: ModelSource): ComfyFamily | undefined {
  // An undefined id equals no entry's id, so `find` then gives undefined as well.
  const id = familyId(file, source);
  return FAMILIES.find((family) => family.id === id);
}

/**
 * The order of the tests decides, from the telling names down to the fallback. `z_image_turbo` has
 * to be caught before "turbo" makes it a distilled SDXL.
 */
function familyId(file: string, source: ModelSource): FamilyId | undefined {
  if (SOUND_CHECKPOINT.test(file)) return undefined;
  if (/z[-_ ]?image/i.test(file)) return "z-image";
  // Goes before the plain "flux" test, which would match these names too. A FLUX.2 file without
  // "klein" is turned away here and doesn't slip into the FLUX.1 recipe.
  if (/flux[-_. ]?2/i.test(file)) return /klein/i.test(file) ? "flux2" : undefined;
  if (/flux/i.test(file)) return "flux";
  if (SD3.test(file)) return "sd3";
  // Any other diffusion model may be of any make.
  if (source === "unet") return undefined;
  if (SD15.test(file)) return "sd15";
  // A checkpoint whose name tells nothing counts as SDXL. SD 1.5 is tested first, so `sd15_lcm`
  // stays SD 1.5 despite the "lcm".
  return DISTILLED.test(file) ? "sdxl-distilled" : "sdxl";
}
