/*
 * Makes pictures with Stability's service and hands requests for sound to the audio module. A
 * picture request passes guardImages, is given a route by its mask, references and model, and is
 * sent as a multipart form whose fields depend on that route. The answer is read whole as JSON and
 * becomes an image with a finish event, or a single finish event that says why there is none.
 */
import { num, parseJson, rec, str } from "../../loose-values.ts";
import { bearer, mergedHeaders, probe } from "../../providers/http/provider-request.ts";
import { catalogModels } from "../catalog/catalog-models.ts";
import { STABILITY_MODEL_IDS, STABILITY_MODELS } from "../catalog/stability-models.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { fileField, textFields } from "../requests/form-fields.ts";
import { guardImages } from "../requests/guard-images.ts";
import { type FormField, multipart } from "../requests/multipart.ts";
import { bytesOfBase64 } from "../requests/result-bytes.ts";
import { failureOf, noImage, refusal } from "../requests/service-answers.ts";
import { stabilityAudio, stabilityAudioModels } from "../sound/stable-audio.ts";

/** How far a picture may move from the one that it is made from. */
export const IMAGE_STRENGTH = 0.7;

/**
 * Models with a route of their own. Others share the SD3 route, where a form field names the
 * model.
 */
const ROUTES: Readonly<Record<string, string>> = {
  "stable-image-ultra": "generate/ultra",
  "stable-image-core": "generate/core",
};
const SD3 = "generate/sd3";
const INPAINT = "edit/inpaint";

interface StabilityOptions {
  readonly soundPollMs?: number;
}

export function createStability(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  { soundPollMs }: StabilityOptions = {},
): ImageAdapter {
  const accountUrl = `${instance.baseUrl}/v1/user/account`;
  return {
    type: "stability",
    // The preset decides which models are listed, while generate goes by whether the request
    // itself asks for audio.
    listModels: async () =>
      instance.preset === "stability-audio"
        ? stabilityAudioModels(instance)
        : catalogModels(instance, STABILITY_MODEL_IDS, STABILITY_MODELS),
    health: (signal) => probe(deps, instance, accountUrl, headersOf(instance), signal),
    generate: (request) =>
      guardImages(request, instance, () =>
        request.audio
          ? stabilityAudio(instance, deps, request, soundPollMs)
          : generate(instance, deps, request),
      ),
  };
}

const headersOf = (instance: ImageInstance) => mergedHeaders(instance.headers, bearer(instance));

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
): AsyncGenerator<ImageEvent, void, undefined> {
  // A mask needs a picture to lie on. Without a reference it is left aside, and the model decides
  // the route.
  const isInpainting = request.mask !== undefined && request.references.length > 0;
  const route = isInpainting ? INPAINT : (ROUTES[request.model] ?? SD3);
  const form = multipart(formOf(route, request));
  // The content type comes from the built form because it names the boundary between the fields;
  // with another value the service couldn't split the body.
  const response = await deps.fetch(`${instance.baseUrl}/v2beta/stable-image/${route}`, {
    method: "POST",
    headers: {
      ...headersOf(instance),
      accept: "application/json",
      "content-type": form.contentType,
    },
    body: form.body,
    signal: request.signal,
  });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const answer = rec(parseJson(await response.text()));
  const image = str(answer.image);
  // Comes before the check for a picture, because a filtered answer can still carry one.
  if (answer.finish_reason === "CONTENT_FILTERED") {
    yield refusal(instance);
  } else if (image) {
    // Compared with undefined so that a seed of 0 is kept.
    const seed = num(answer.seed);
    yield { type: "image", bytes: bytesOfBase64(image), ...(seed !== undefined && { seed }) };
    yield { type: "finish", reason: "done" };
  } else {
    yield noImage(instance);
  }
}

/**
 * Picks the fields for a route: "sd3.5-large" with a reference sends model, mode, strength and
 * image after the shared ones, and without a reference model and aspect_ratio.
 */
function formOf(route: string, request: ImageRequest): FormField[] {
  const { model, prompt, negativePrompt, seed, aspectRatio, references, mask } = request;
  // One picture is sent; further references don't reach the service.
  const [image] = references;
  // Fields without a value are left out of the form, so model is sent on the SD3 route alone.
  const shared = textFields({
    prompt,
    negative_prompt: negativePrompt,
    seed,
    output_format: "png",
    model: route === SD3 ? model : undefined,
  });
  if (!image) return [...shared, ...textFields({ aspect_ratio: aspectRatio })];
  // Inpainting takes neither strength nor mode, as the mask says what may change.
  if (route === INPAINT && mask) {
    return [...shared, fileField("image", image), fileField("mask", mask)];
  }
  // The SD3 route serves both text and pictures and has to be told which; the others get no mode.
  const mode = route === SD3 ? "image-to-image" : undefined;
  return [...shared, ...textFields({ mode, strength: IMAGE_STRENGTH }), fileField("image", image)];
}
