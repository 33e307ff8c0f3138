/*
 * Describes models by the path in their ids, with a last row that takes whatever the flux/schnell
 * and edit rows leave over.
 */
import type { ImageCapabilities, ImageSizes } from "@velmora/protocol/images";
import type { CapabilityTable } from "./capability-table.ts";

const FAL_SIZES: ImageSizes = { kind: "free", min: 256, max: 2048, multiple: 16, base: 1024 };
const FAL: Partial<ImageCapabilities> = { family: "fal", sizes: FAL_SIZES, seed: true };

export const FAL_MODELS: CapabilityTable = [
  [/\/flux\/schnell/, { ...FAL, family: "flux", maxCount: 4 }],
  [/\/edit$/, { ...FAL, maxCount: 4, edit: true, maxReferences: 4 }],
  [/./, FAL],
];
