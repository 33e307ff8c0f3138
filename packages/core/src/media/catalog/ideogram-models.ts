/*
 * Describes three generations of Ideogram models, the newer two by fixed sizes and the oldest by
 * ratios.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { aspect, bothWays, type CapabilityTable } from "./capability-table.ts";

/**
 * Of these 17 pairs 2 are square, so bothWays makes 2 + 15 × 2 = 32 sizes.
 */
const IDEOGRAM_SIZES = bothWays([
  [1024, 1024],
  [2048, 2048],
  [720, 1280],
  [1440, 2560],
  [800, 1280],
  [1600, 2560],
  [832, 1248],
  [1664, 2496],
  [864, 1152],
  [1728, 2304],
  [896, 1120],
  [1792, 2240],
  [720, 1440],
  [1440, 2880],
  [512, 1536],
  [1024, 3072],
  [1296, 3168],
]);

const IDEOGRAM_3_RATIOS = "1x1 16x9 9x16 16x10 10x16 3x2 2x3 4x3 3x4 5x4 4x5 2x1 1x2 3x1 1x3".split(
  " ",
);

const IDEOGRAM: Partial<ImageCapabilities> = {
  family: "ideogram",
  seed: true,
  maxCount: 4,
  edit: true,
};

/**
 * The row for 4-5 must come before the one for 4, whose pattern fits it too: "ideogram-4-5-turbo"
 * would otherwise lose its mask, its transparency and four of its five references.
 */
export const IDEOGRAM_MODELS: CapabilityTable = [
  [
    /^ideogram-4-5/,
    {
      ...IDEOGRAM,
      sizes: IDEOGRAM_SIZES,
      mask: true,
      maxReferences: 5,
      maxReferencesWithMask: 3,
      transparent: true,
    },
  ],
  [/^ideogram-4/, { ...IDEOGRAM, sizes: IDEOGRAM_SIZES, maxReferences: 1 }],
  [
    /^ideogram-3/,
    {
      ...IDEOGRAM,
      negativePrompt: true,
      sizes: aspect(IDEOGRAM_3_RATIOS),
      mask: true,
      maxReferences: 1,
    },
  ],
];

export const IDEOGRAM_MODEL_IDS: readonly string[] = ["ideogram-4-5", "ideogram-4", "ideogram-3"];
