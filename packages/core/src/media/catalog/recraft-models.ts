/*
 * Describes the Recraft models, which differ here only in whether they take a negative prompt.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { aspect, type CapabilityTable } from "./capability-table.ts";

const RATIOS = "1:1 2:1 1:2 3:2 2:3 4:3 3:4 5:4 4:5 6:10 14:10 10:14 16:9 9:16".split(" ");

const RECRAFT: Partial<ImageCapabilities> = {
  family: "recraft",
  sizes: aspect(RATIOS),
  maxCount: 6,
  seed: true,
};

/**
 * "recraftv3" and "recraftv2" fit the first row; "recraftv4_1" falls through to the second and
 * keeps the base's negativePrompt.
 */
export const RECRAFT_MODELS: CapabilityTable = [
  [/^recraftv[23]/, { ...RECRAFT, negativePrompt: true }],
  [/./, RECRAFT],
];

export const RECRAFT_MODEL_IDS: readonly string[] = [
  "recraftv4_1",
  "recraftv4_1_flash",
  "recraftv4_1_utility",
  "recraftv4_1_pro",
  "recraftv4",
  "recraftv4_pro",
  "recraftv3",
  "recraftv2",
];
