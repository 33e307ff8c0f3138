/*
 * Makes pictures with Ideogram in a single request and a single answer, without polling or a
 * stream. `ideogramJob` settles route, content type and body; `generate` posts them, sorts out
 * results marked unsafe and turns the rest into image events, closed by a "done", a refusal or a
 * failure. The model list comes from the built-in catalog, so listing needs no network.
 */
import { arr, num, parseJson, rec, str } from "../../loose-values.ts";
import { mergedHeaders } from "../../providers/http/provider-request.ts";
import { unwell } from "../../providers/unwell.ts";
import { catalogModels } from "../catalog/catalog-models.ts";
import { IDEOGRAM_MODEL_IDS, IDEOGRAM_MODELS } from "../catalog/ideogram-models.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import { failureOf, noImage, refusal } from "../requests/service-answers.ts";
import { ideogramJob } from "./ideogram-job.ts";

export function createIdeogram(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  return {
    type: "ideogram",
    listModels: async () => catalogModels(instance, IDEOGRAM_MODEL_IDS, IDEOGRAM_MODELS),
    // It has nothing that can be asked for free.
    health: async () =>
      instance.apiKey
        ? { ok: true, latencyMs: null, warnings: [] }
        : unwell("This needs an API key."),
    generate: (request) => guardImages(request, instance, () => generate(instance, deps, request)),
  };
}

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { baseUrl, apiKey, headers } = instance;
  const { route, contentType, body } = await ideogramJob(request);
  const response = await deps.fetch(`${baseUrl}/v2/image/${route}`, {
    method: "POST",
    headers: mergedHeaders(headers, apiKey ? { "api-key": apiKey } : {}, {
      "content-type": contentType,
    }),
    body,
    signal: request.signal,
  });
  if (!response.ok) {
    // A 422 is this service's way to refuse a prompt; other statuses are plain failures.
    yield await failureOf(instance, response, (status) => status === 422);
    return;
  }
  const results = arr(rec(parseJson(await response.text())).data).map(rec);
  // Only an explicit false counts as unsafe, so a result without the flag is kept.
  const safe = results.filter((result) => result.is_image_safe !== false);
  const images = safe.flatMap((result) => imageOf(result, request) ?? []);
  yield* images;
  // With two results, one of them unsafe, the picture comes and the run is done. With both unsafe
  // it is a refusal, and with no results at all a failure for want of an image.
  if (images.length > 0) yield { type: "finish", reason: "done" };
  else yield safe.length < results.length ? refusal(instance) : noImage(instance);
}

/**
 * A result without an address gives nothing, and the caller's `flatMap` skips it.
 */
function imageOf(
  result: Readonly<Record<string, unknown>>,
  request: ImageRequest,
): ImageEvent | undefined {
  const url = str(result.url);
  if (!url) return undefined;
  const seed = num(result.seed);
  const prompt = str(result.prompt);
  return {
    type: "image",
    url,
    ...(seed !== undefined && { seed }),
    ...(prompt && prompt !== request.prompt && { revisedPrompt: prompt }),
  };
}
