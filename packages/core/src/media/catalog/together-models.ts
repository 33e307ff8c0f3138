/*
 * Describes the models at Together, with editing only for those whose ids are known to it.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import type { CapabilityTable } from "./capability-table.ts";

const TOGETHER: Partial<ImageCapabilities> = {
  family: "together",
  negativePrompt: true,
  sizes: { kind: "free", min: 256, max: 1440, multiple: 32, base: 1024 },
  maxCount: 4,
  seed: true,
  tunable: true,
};

/**
 * Ids come in either case, so the named patterns ignore it: "black-forest-labs/flux.1-schnell"
 * still gets its 4 steps.
 */
export const TOGETHER_MODELS: CapabilityTable = [
  [/FLUX\.1-schnell/i, { ...TOGETHER, defaults: { steps: 4 } }],
  [/kontext/i, { ...TOGETHER, edit: true, maxReferences: 1 }],
  [/FLUX\.2|gemini|flash-image/i, { ...TOGETHER, edit: true, maxReferences: 4 }],
  [/./, TOGETHER],
];
