/*
 * Builds an image adapter that answers from given data instead of asking a service. The first call
 * fixes the models and the script, the second takes the instance, whose id and type the adapter
 * carries. Jobs still pass through guardImages on their way to the script.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { HOSTED_DEFAULTS } from "./catalog/capability-table.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "./media-adapter.ts";
import { guardImages } from "./requests/guard-images.ts";

export type ScriptedJob = (request: ImageRequest) => AsyncIterable<ImageEvent>;

/** For tests: media providers whose models are given, and whose jobs follow a script. */
export const scriptedDialect =
  (models: Readonly<Record<string, Partial<ImageCapabilities>>>, job: ScriptedJob) =>
  (instance: ImageInstance, _deps?: ImageAdapterDeps): ImageAdapter => ({
    type: instance.type,
    // A model's own capabilities are spread last and win over the defaults, but only key by key: a
    // nested value is replaced as a whole.
    listModels: async () =>
      Object.entries(models).map(([modelId, capabilities]) => ({
        ref: `${instance.id}/${modelId}`,
        providerId: instance.id,
        modelId,
        displayName: modelId,
        capabilities: { ...HOSTED_DEFAULTS, ...capabilities },
        source: "detected",
      })),
    health: async () => ({ ok: true, latencyMs: 1, warnings: [] }),
    // Handed over as a function, so the script isn't called before guardImages does it.
    generate: (request) => guardImages(request, instance, () => job(request)),
  });
