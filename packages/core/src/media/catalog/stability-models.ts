/*
 * Describes the Stability models twice, since the ids and the models that can edit differ between
 * its own service and Bedrock.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { aspect, type CapabilityTable } from "./capability-table.ts";

const RATIOS = "21:9 16:9 3:2 5:4 1:1 4:5 2:3 9:16 9:21".split(" ");

const STABILITY: Partial<ImageCapabilities> = {
  family: "stability",
  negativePrompt: true,
  sizes: aspect(RATIOS),
  seed: true,
};

const EDITING = { ...STABILITY, edit: true, mask: true, maxReferences: 1 };

/**
 * An id with "core" in it only makes new pictures; whatever else comes, even an unknown id, counts
 * as able to edit. The Bedrock table has it the other way round: only sd3-5-large edits.
 */
export const STABILITY_MODELS: CapabilityTable = [
  [/core/, STABILITY],
  [/./, EDITING],
];

export const STABILITY_MODEL_IDS: readonly string[] = [
  "stable-image-ultra",
  "stable-image-core",
  "sd3.5-large",
  "sd3.5-large-turbo",
  "sd3.5-medium",
];

/** The same models, as Amazon Bedrock offers them. */
export const BEDROCK_MODELS: CapabilityTable = [
  [/sd3-5-large/, EDITING],
  [/./, STABILITY],
];

export const BEDROCK_MODEL_IDS: readonly string[] = [
  "stability.stable-image-ultra-v1:1",
  "stability.stable-image-core-v1:1",
  "stability.sd3-5-large-v1:0",
];
