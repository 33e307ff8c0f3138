/*
 * Describes the FLUX models by patterns on their ids, beside a list of full ids.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { aspect, type CapabilityTable } from "./capability-table.ts";

const FLUX_2: Partial<ImageCapabilities> = {
  family: "flux2",
  sizes: { kind: "free", min: 64, max: 2048, multiple: 16, base: 1024 },
  edit: true,
  maxReferences: 8,
  seed: true,
};

const FLUX_3_RATIOS = "21:9 2:1 16:9 3:2 7:5 4:3 5:4 1:1 4:5 3:4 5:7 2:3 9:16 1:2 9:21".split(" ");

/**
 * Klein and flex must stand before the general flux-2 row, which fits them too: "flux-2-klein-4b"
 * gets 4 references, "flux-2-pro" 8. The flux-3 pattern ends the id, so a longer one finds no row.
 */
export const BFL_MODELS: CapabilityTable = [
  [
    /^flux-3-image$/,
    {
      family: "flux3",
      sizes: aspect(FLUX_3_RATIOS, ["1k", "2k"]),
      edit: true,
      maxReferences: 10,
    },
  ],
  [/^flux-2-klein/, { ...FLUX_2, maxReferences: 4 }],
  [/^flux-2-flex/, { ...FLUX_2, tunable: true, defaults: { steps: 50, guidance: 5 } }],
  [/^flux-2/, FLUX_2],
];

export const BFL_MODEL_IDS: readonly string[] = [
  "flux-3-image",
  "flux-2-pro-preview",
  "flux-2-max",
  "flux-2-pro",
  "flux-2-flex",
  "flux-2-klein-9b-preview",
  "flux-2-klein-9b",
  "flux-2-klein-4b",
];
