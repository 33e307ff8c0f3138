/*
 * Describes the GPT image models, which share all but their sizes.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { bothWays, type CapabilityTable } from "./capability-table.ts";

/** Six shapes, each small, medium and large. */
const GPT_IMAGE_2_SIZES = bothWays([
  [832, 832],
  [1024, 1024],
  [1920, 1920],
  [1008, 672],
  [1536, 1024],
  [2304, 1536],
  [960, 720],
  [1280, 960],
  [2048, 1536],
  [1136, 640],
  [1536, 864],
  [2560, 1440],
  [1344, 576],
  [1680, 720],
  [2240, 960],
  [1440, 480],
  [1920, 640],
  [2400, 800],
]);

const GPT_IMAGE: Partial<ImageCapabilities> = {
  family: "gpt-image",
  maxCount: 10,
  edit: true,
  mask: true,
  maxReferences: 16,
  transparent: true,
  previews: true,
};

/**
 * Three sizes in the end: the square, and the oblong in both directions.
 */
export const GPT_IMAGE_1: Partial<ImageCapabilities> = {
  ...GPT_IMAGE,
  sizes: bothWays([
    [1024, 1024],
    [1536, 1024],
  ]),
};

/**
 * The second pattern fits "gpt-image-2" as well, so the row with the larger choice of sizes has to
 * stand first. Other ids, such as "dall-e-3", get the base.
 */
export const OPENAI_MODELS: CapabilityTable = [
  [/^gpt-image-2/, { ...GPT_IMAGE, sizes: GPT_IMAGE_2_SIZES }],
  [/^(?:gpt-image|chatgpt-image)/, GPT_IMAGE_1],
];
