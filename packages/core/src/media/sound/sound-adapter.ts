/*
 * Completes a service's own way of listing and running into a full adapter, adding a health probe
 * and the guard around each generation.
 */
import { probe } from "../../providers/http/provider-request.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";

export interface SoundDialect extends Pick<ImageAdapter, "type" | "listModels"> {
  /** Read to see whether the service is well and takes the key. */
  readonly healthPath: string;
  /**
   * Passed on to the health probe alone; `run` and `listModels` must bring their own.
   */
  readonly headers: Readonly<Record<string, string>>;
  readonly run: (request: ImageRequest) => AsyncIterable<ImageEvent>;
}

export function adapter(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  { type, listModels, healthPath, headers, run }: SoundDialect,
): ImageAdapter {
  // Joined without a separator, so the slash must come from one of the two.
  const healthUrl = instance.baseUrl + healthPath;
  return {
    type,
    listModels,
    health: (signal) => probe(deps, instance, healthUrl, headers, signal),
    generate: (request) => guardImages(request, instance, () => run(request)),
  };
}
