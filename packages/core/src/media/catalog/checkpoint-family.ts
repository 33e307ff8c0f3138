/** What the name of a model file tells about it: local servers say no more. */
import type { ImageCapabilities, ImageSizes, ImageTuning } from "@velmora/protocol/images";

export interface CheckpointTraits
  extends Pick<ImageCapabilities, "family" | "promptStyle" | "negativePrompt"> {
  readonly sizes: Extract<ImageSizes, { kind: "free" }>;
  readonly defaults: ImageTuning;
}

export function checkpointFamily(name: string): CheckpointTraits {
  return FAMILIES.find(([pattern]) => pattern.test(name))?.[1] ?? SD15;
}

/** "models/sdxl/juggernaut_v9.safetensors [a1b2c3d4e5]" is shown as "juggernaut_v9". */
export function checkpointLabel(name: string): string {
  return name
    .replace(/\s*\[[0-9a-f]{6,}\]\s*$/i, "")
    .replace(/^.*[/\\]/s, "")
    .replace(/\.(?:safetensors|ckpt|gguf|pt|pth|sft|bin)$/i, "");
}

const sizes = (base: number, multiple: number): CheckpointTraits["sizes"] => ({
  kind: "free",
  min: 256,
  max: 2048,
  multiple,
  base,
});

/** Models that read sentences, and have no use for a negative prompt. */
const flux = (family: string, steps: number): CheckpointTraits => ({
  family,
  promptStyle: "natural",
  negativePrompt: false,
  sizes: sizes(1024, 16),
  defaults: { steps, guidance: 1, sampler: "Euler", scheduler: "Simple" },
});

/** Models that need few steps, and ignore a negative prompt at such a low guidance. */
const distilled = (family: string, base: number, defaults: ImageTuning): CheckpointTraits => ({
  family,
  promptStyle: "tags",
  negativePrompt: false,
  sizes: sizes(base, 8),
  defaults,
});

const tagged = (family: string, base: number, defaults: ImageTuning): CheckpointTraits => ({
  ...distilled(family, base, defaults),
  negativePrompt: true,
});

const SD_SAMPLING = { steps: 25, guidance: 7, sampler: "DPM++ 2M", scheduler: "Karras" };
const SD15 = tagged("sd15", 512, SD_SAMPLING);

const DISTILLED = "(?:dmd|lightning|hyper[-_ ]?sd|turbo|lcm|tcd)";

/** The first fitting row holds: a more particular name stands before a general one. */
const FAMILIES: readonly (readonly [name: RegExp, traits: CheckpointTraits])[] = [
  [/klein/i, flux("flux2", 4)],
  [/flux[-_. ]?2/i, flux("flux2", 28)],
  [/schnell/i, flux("flux", 4)],
  [/flux/i, flux("flux", 20)],
  [/z[-_. ]?image/i, flux("z-image", 8)],
  [
    /sd[-_. ]?3|stable[-_ ]?diffusion[-_ ]?v?3/i,
    {
      ...flux("sd3", 28),
      negativePrompt: true,
      defaults: { steps: 28, guidance: 4.5, sampler: "Euler" },
    },
  ],
  [
    /xl[-_ ]?turbo/i,
    distilled("sdxl-distilled", 512, { steps: 4, guidance: 1, sampler: "Euler a" }),
  ],
  [/sd[-_. ]?turbo/i, distilled("sd-turbo", 512, { steps: 4, guidance: 1, sampler: "Euler a" })],
  [
    new RegExp(`xl.*${DISTILLED}|${DISTILLED}.*xl`, "is"),
    distilled("sdxl-distilled", 1024, { steps: 8, guidance: 1, sampler: "DPM++ SDE" }),
  ],
  [
    new RegExp(DISTILLED, "i"),
    distilled("sd15-distilled", 512, { steps: 6, guidance: 1.5, sampler: "Euler a" }),
  ],
  [
    /xl|illustrious|noob|pony|animagine/i,
    tagged("sdxl", 1024, {
      steps: 30,
      guidance: 6,
      sampler: "DPM++ 2M SDE",
      scheduler: "Karras",
    }),
  ],
  [/sd[-_. ]?2|stable[-_ ]?diffusion[-_ ]?v?2|v2-1/i, tagged("sd2", 768, SD_SAMPLING)],
];
