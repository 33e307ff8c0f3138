/*
 * Makes pictures through OpenRouter by one of two routes, picked from the family that
 * chatImageModels gave the model. The pictures route can stream previews of a single picture or
 * answer in one piece; the chat route asks for a message and takes the pictures out of it. Both
 * send through post, describe reference pictures in the same form, and report pictures first, then
 * the cost, then how the job ended.
 */
import { arr, parseJson, rec, str } from "../../loose-values.ts";
import { apiUrl } from "../../providers/http/api-url.ts";
import {
  bearer,
  jsonHeaders,
  mergedHeaders,
  probe,
} from "../../providers/http/provider-request.ts";
import { dataUrl } from "../../providers/images/data-url.ts";
import { OPENROUTER_ATTRIBUTION } from "../../providers/openai-compatible/openrouter-attribution.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInput,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import { bytesOfBase64, bytesOfDataUrl } from "../requests/result-bytes.ts";
import { failureOf, noImage, refusal, usageEvent } from "../requests/service-answers.ts";
import { CHAT_ONLY, chatImageModels } from "./chat-image-models.ts";
import { imageStream, isStream } from "./image-stream.ts";

/** OpenRouter: some models have a route for pictures, others send them as part of a chat's answer. */
export function createChatImages(instance: ImageInstance, deps: ImageAdapterDeps): ImageAdapter {
  const headers = headersOf(instance);
  const modelsUrl = apiUrl(instance.baseUrl, "/v1/images/models");
  return {
    type: "chat-images",
    listModels: (signal) => chatImageModels(instance, deps, headers, signal),
    health: (signal) => probe(deps, instance, modelsUrl, headers, signal),
    generate: (request) =>
      guardImages(request, instance, () => {
        // Only the family set for models on the chat list alone leads to byChat. Every other
        // model, whatever its family, takes the pictures route.
        const isChatOnly = request.capabilities.family === CHAT_ONLY;
        return (isChatOnly ? byChat : byImagesRoute)(instance, deps, request);
      }),
  };
}

const headersOf = (instance: ImageInstance) =>
  mergedHeaders(OPENROUTER_ATTRIBUTION, jsonHeaders(instance, bearer(instance)));

async function* byImagesRoute(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { count, references, transparent, signal } = request;
  // A stream is asked for only when the model offers previews and a single picture is wanted. With
  // a count of 2 the answer is read in one piece.
  const isStreamed = request.capabilities.previews && count === 1;
  const response = await post(instance, deps, "/v1/images", signal, {
    model: request.model,
    prompt: request.prompt,
    ...(count > 1 && { n: count }),
    aspect_ratio: request.aspectRatio,
    resolution: request.sizeClass,
    seed: request.seed,
    ...(transparent && { background: "transparent", output_format: "png" }),
    ...(references.length > 0 && { input_references: references.map(inputImage) }),
    ...(isStreamed && { stream: true }),
  });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  // Asking for a stream doesn't guarantee one, so the response itself is checked. A plain answer
  // goes on to the JSON reading below instead of being parsed as a stream.
  if (isStreamed && isStream(response)) {
    yield* imageStream(instance, response, signal);
    return;
  }
  const answer = rec(parseJson(await response.text()));
  // In flatMap an empty array adds nothing, so entries without data vanish and the length counts
  // only pictures that can be shown.
  const images = arr(answer.data).flatMap((entry) => str(rec(entry).b64_json) || []);
  for (const image of images) yield { type: "image", bytes: bytesOfBase64(image) };
  const usage = usageEvent(answer.usage);
  // The cost is told even if no picture came, and before the closing event.
  if (usage) yield usage;
  yield images.length > 0 ? { type: "finish", reason: "done" } : noImage(instance);
}

async function* byChat(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { model, prompt, references, aspectRatio, signal } = request;
  // The prompt comes first, followed by the reference pictures in their given order.
  const content = [{ type: "text", text: prompt }, ...references.map(inputImage)];
  const response = await post(instance, deps, "/v1/chat/completions", signal, {
    model,
    messages: [{ role: "user", content }],
    modalities: ["image", "text"],
    ...(aspectRatio && { image_config: { aspect_ratio: aspectRatio } }),
    stream: false,
  });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const answer = rec(parseJson(await response.text()));
  // Only the first choice is read. If the answer has none, no pictures are found and the job ends
  // as one without an image.
  const choice = rec(arr(answer.choices)[0]);
  const message = rec(choice.message);
  const urls = arr(message.images).flatMap((image) => str(rec(rec(image).image_url).url) || []);
  for (const url of urls) {
    // A data URL is decoded here into bytes. If that gives nothing, the address is passed on as it
    // is, for whoever takes the event to fetch.
    const bytes = bytesOfDataUrl(url);
    yield bytes ? { type: "image", bytes } : { type: "image", url };
  }
  const usage = usageEvent(answer.usage);
  if (usage) yield usage;
  // What the model said instead explains it best.
  const words = str(message.content);
  // Pictures outweigh the finish reason: a chat that sent one counts as done even if it ended with
  // "content_filter".
  if (urls.length > 0) yield { type: "finish", reason: "done" };
  else if (choice.finish_reason === "content_filter") yield refusal(instance, words);
  else yield noImage(instance, words);
}

function post(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  path: string,
  signal: AbortSignal,
  body: object,
): Promise<Response> {
  return deps.fetch(apiUrl(instance.baseUrl, path), {
    method: "POST",
    headers: headersOf(instance),
    body: JSON.stringify(body),
    signal,
  });
}

/**
 * Both routes take a reference in this form, with the bytes inside a data URL, so no picture has
 * to be uploaded beforehand.
 */
const inputImage = ({ mime, bytes }: ImageInput) => ({
  type: "image_url",
  image_url: { url: dataUrl(mime, bytes) },
});
