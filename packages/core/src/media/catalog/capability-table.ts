/*
 * Works out what a model can do by laying the first fitting row of a table over a complete base.
 * lookUp does the merging, aspect and bothWays build the sizes that rows hold, and the two sets of
 * defaults serve as bases. An id that fits no row gets the base itself.
 */
import type { ImageCapabilities, ImageSizes } from "@velmora/protocol/images";

/** What is known of a service's models, by their ids. The first fitting row holds. */
export type CapabilityTable = readonly (readonly [
  modelId: RegExp,
  capabilities: Partial<ImageCapabilities>,
])[];

export function lookUp(
  table: CapabilityTable,
  modelId: string,
  base: ImageCapabilities = HOSTED_DEFAULTS,
): ImageCapabilities {
  // Patterns must not have the g flag: test would then remember its place between calls and miss
  // ids.
  const row = table.find(([pattern]) => pattern.test(modelId));
  // The merge is shallow, so a row's sizes replace the base's sizes as a whole.
  return row ? { ...base, ...row[1] } : base;
}

export const HOSTED_DEFAULTS: ImageCapabilities = {
  family: "hosted",
  promptStyle: "natural",
  negativePrompt: false,
  sizes: { kind: "fixed", list: [{ width: 1024, height: 1024 }] },
  maxCount: 1,
  edit: false,
  mask: false,
  maxReferences: 0,
  transparent: false,
  seed: false,
  previews: false,
  tunable: false,
};

export const aspect = (ratios: readonly string[], classes: readonly string[] = []): ImageSizes => ({
  kind: "aspect",
  ratios: [...ratios],
  classes: [...classes],
});

/** Each size also turned on its side. */
export const bothWays = (sizes: readonly (readonly [number, number])[]): ImageSizes => ({
  kind: "fixed",
  list: sizes.flatMap(([width, height]) =>
    width === height
      ? [{ width, height }]
      : [
          { width, height },
          { width: height, height: width },
        ],
  ),
});

const COMMON_RATIOS = ["1:1", "16:9", "9:16", "3:2", "2:3", "4:3", "3:4", "21:9"];

export const ASPECT_DEFAULTS: ImageCapabilities = {
  ...HOSTED_DEFAULTS,
  sizes: aspect(COMMON_RATIOS),
};

export const SQUARE: ImageSizes = { kind: "free", min: 256, max: 2048, multiple: 8, base: 1024 };
