import type { AudioCapabilities, ImageCapabilities } from "@velmora/protocol/images";
import { HOSTED_DEFAULTS } from "../catalog/capability-table.ts";

/** What a model that makes sounds can do. */
export function soundModel(
  audio: AudioCapabilities,
  extra: Partial<ImageCapabilities> = {},
): ImageCapabilities {
  return {
    ...HOSTED_DEFAULTS,
    // Every model has a size, also where there is nothing to see.
    sizes: { kind: "fixed", list: [{ width: 1, height: 1 }] },
    ...extra,
    output: "audio",
    audio,
  };
}
