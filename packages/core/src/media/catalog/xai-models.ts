/*
 * Describes the Grok image models, which differ in ratios and number of references.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { aspect, type CapabilityTable } from "./capability-table.ts";

const RATIOS = "1:1 16:9 9:16 4:3 3:4 3:2 2:3 2:1 1:2 19.5:9 9:19.5 20:9 9:20".split(" ");

const grok = (ratios: readonly string[], maxReferences: number): Partial<ImageCapabilities> => ({
  family: "grok-imagine",
  sizes: aspect(ratios, ["1k", "2k"]),
  maxCount: 10,
  edit: true,
  maxReferences,
});

/**
 * The $ keeps "grok-imagine-image-2.0" out of the first row, so it gets the two extra ratios and 5
 * references instead of 3.
 */
export const XAI_MODELS: CapabilityTable = [
  [/^grok-imagine-image$/, grok(RATIOS, 3)],
  [/./, grok([...RATIOS, "21:9", "5:2"], 5)],
];

export const XAI_MODEL_IDS: readonly string[] = ["grok-imagine-image-2.0", "grok-imagine-image"];
