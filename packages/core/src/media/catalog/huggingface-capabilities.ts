/*
 * Lays free sizes up to 1440, a negative prompt, a seed and tuning over the hosted defaults.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { HOSTED_DEFAULTS } from "./capability-table.ts";

export const HUGGINGFACE_CAPABILITIES: ImageCapabilities = {
  ...HOSTED_DEFAULTS,
  family: "huggingface",
  negativePrompt: true,
  sizes: { kind: "free", min: 256, max: 1440, multiple: 16, base: 1024 },
  seed: true,
  tunable: true,
};
