import type { CapabilityTable } from "./capability-table.ts";

/** Laid over `ASPECT_DEFAULTS`. */
export const REPLICATE_MODELS: CapabilityTable = [
  [/flux-schnell|flux-dev/, { family: "flux", maxCount: 4, seed: true }],
  [/flux/, { family: "flux", seed: true }],
];
