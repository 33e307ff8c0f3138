import { aspect, type CapabilityTable } from "./capability-table.ts";

const RATIOS = "1:1 16:9 9:16 4:3 3:4 3:2 2:3 2:1 1:2 19.5:9 9:19.5 20:9 9:20 21:9 5:2".split(" ");

export const XAI_MODELS: CapabilityTable = [
  [
    /./,
    {
      family: "grok-imagine",
      sizes: aspect(RATIOS, ["1k", "2k"]),
      maxCount: 10,
      edit: true,
      maxReferences: 5,
    },
  ],
];

export const XAI_MODEL_IDS: readonly string[] = [
  "grok-imagine-image-2.0",
  "grok-imagine-image",
  "grok-imagine-image-quality",
];
