/*
 * Sorts media models by what they put out, and reads model lists, provider states and earlier
 * results through the shared query cache. The check for the media page builds on the model list:
 * it waits for that answer before it asks whether older results exist.
 */
import { useQuery } from "@tanstack/react-query";
import type { AudioKind, ImageModelInfo } from "@velmora/protocol/images";
import { useImageGenerationAvailable } from "./app-info.ts";
import { detectedImageProvidersKey, queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";
import { useSettings } from "./settings-queries.ts";

type MediaModel = Pick<ImageModelInfo, "capabilities">;

export const isVideoModel = (model: MediaModel) => model.capabilities.output === "video";
export const isAudioModel = (model: MediaModel) => model.capabilities.output === "audio";
/**
 * Whatever is neither video nor audio counts as an image model, so a new kind of output would land
 * here too.
 */
export const isImageModel = (model: MediaModel) => !isVideoModel(model) && !isAudioModel(model);

/** What somebody can ask for; sounds of each kind have models of their own. */
export type MediaKind = "image" | "video" | AudioKind;

export function makesMedia(model: MediaModel, kind: MediaKind): boolean {
  if (kind === "image") return isImageModel(model);
  if (kind === "video") return isVideoModel(model);
  // Only audio kinds get this far. A model without audio capabilities answers false, and one with
  // them must list this very kind.
  return model.capabilities.audio?.kinds.includes(kind) ?? false;
}

export function useImageModels() {
  return useQuery({
    queryKey: queryKeys.imageModels,
    queryFn: () => rpcClient.call("imageModels.list", {}),
    enabled: useImageGenerationAvailable(),
  });
}

export function useImageProvidersStatus() {
  return useQuery({
    queryKey: queryKeys.imageProviders,
    queryFn: () => rpcClient.call("imageProviders.status", {}),
  });
}

/**
 * A stale time of 0 overrides the client's endless one, so a component that mounts later detects
 * again.
 */
export function useDetectedImageProviders() {
  return useQuery({
    queryKey: detectedImageProvidersKey,
    queryFn: () => rpcClient.call("imageProviders.detect", {}),
    staleTime: 0,
  });
}

/** Whether the page of generated media has anything to offer: a model to use, or older results. */
export function useShowImagesPage(): boolean {
  const available = useImageGenerationAvailable();
  const { settings } = useSettings();
  const { data: models } = useImageModels();
  const canGenerate =
    Boolean(settings?.imageGeneration.enabled) && Boolean(models?.some((model) => !model.hidden));
  // Asked only after the models have arrived and generating isn't possible. One item is enough to
  // prove that results exist, and the extra "any" keeps this short list apart from other entries
  // under the same prefix.
  const { data: results } = useQuery({
    queryKey: [...queryKeys.generatedImages, "any"],
    queryFn: () => rpcClient.call("generatedImages.list", { limit: 1 }),
    enabled: available && models !== undefined && !canGenerate,
  });
  // Answers still on their way count as no, so the page stays hidden until something to offer is
  // known.
  return available && (canGenerate || Boolean(results?.items.length));
}
