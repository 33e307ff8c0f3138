/*
 * Builds the adapter for Google's models and makes pictures itself, while clips and the model list
 * are left to their own modules. A picture takes one generateContent request, whose answer is
 * checked for a blocked prompt first, then for pictures, and last for the reason there are none.
 * The Gemini API and Vertex AI differ here in the path and in the health check.
 */
import { arr, parseJson, rec, str } from "../../loose-values.ts";
import { probe } from "../../providers/http/provider-request.ts";
import { toBase64 } from "../../providers/images/data-url.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { guardImages } from "../requests/guard-images.ts";
import { bytesOfBase64 } from "../requests/result-bytes.ts";
import { failureOf, noImage, refusal } from "../requests/service-answers.ts";
import { geminiHeaders, geminiRoot } from "./gemini-access.ts";
import { geminiModels, isVertex, makesVideo } from "./gemini-models.ts";
import { geminiVideo } from "./gemini-video.ts";

interface GeminiOptions {
  /**
   * Milliseconds between two looks at a video file; 3000 unless set.
   */
  readonly filePollMs?: number;
}

/** Google's models for pictures and clips, by the Gemini API or by Vertex AI. */
export function createGemini(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  { filePollMs = 3000 }: GeminiOptions = {},
): ImageAdapter {
  // The health check needs just an answer, so it asks for a single model.
  const modelsUrl = `${geminiRoot(instance)}/v1beta/models?pageSize=1`;
  return {
    type: "gemini",
    listModels: (signal) => geminiModels(instance, deps, signal),
    // Vertex AI has no list to ask for, so it is reported as well without a request, and with no
    // latency. The video preset is probed at any address.
    health: async (signal) =>
      isVertex(instance) && !makesVideo(instance)
        ? { ok: true, latencyMs: null, warnings: [] }
        : probe(deps, instance, modelsUrl, geminiHeaders(instance), signal),
    // The request's own video field picks the route, not the instance's preset.
    generate: (request) =>
      guardImages(request, instance, () =>
        request.video
          ? geminiVideo(instance, deps, request, request.video, filePollMs)
          : geminiImage(instance, deps, request),
      ),
  };
}

async function* geminiImage(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
): AsyncGenerator<ImageEvent, void, undefined> {
  // The Gemini API's first version knows no pictures.
  const version = isVertex(instance) ? "v1/publishers/google" : "v1beta";
  // Keeps an id with a slash in it within one segment of the path.
  const model = encodeURIComponent(request.model);
  const response = await deps.fetch(
    `${geminiRoot(instance)}/${version}/models/${model}:generateContent`,
    {
      method: "POST",
      headers: geminiHeaders(instance),
      body: JSON.stringify(imageBody(request)),
      signal: request.signal,
    },
  );
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const answer = rec(parseJson(await response.text()));
  const { blockReason, blockReasonMessage } = rec(answer.promptFeedback);
  // A blocked prompt is told before the candidates are read. The unspecified value counts as not
  // blocked.
  if (blockReason && blockReason !== "BLOCK_REASON_UNSPECIFIED") {
    yield refusal(instance, str(blockReasonMessage));
    return;
  }
  const candidate = rec(arr(answer.candidates)[0]);
  const images = arr(rec(candidate.content).parts).flatMap((part) => imageOf(rec(part)) ?? []);
  for (const image of images) yield { type: "image", bytes: bytesOfBase64(image) };
  // The finish reason matters only when no picture came; with at least one, the job is done
  // whatever the reason.
  yield images.length > 0
    ? { type: "finish", reason: "done" }
    : withoutImage(instance, str(candidate.finishReason));
}

function imageBody({ prompt, references, aspectRatio, sizeClass }: ImageRequest): object {
  const images = references.map(({ mime, bytes }) => ({
    inline_data: { mime_type: mime, data: toBase64(bytes) },
  }));
  return {
    contents: [{ parts: [{ text: prompt }, ...images] }],
    generationConfig: {
      responseModalities: ["IMAGE"],
      ...((aspectRatio || sizeClass) && { imageConfig: { aspectRatio, imageSize: sizeClass } }),
    },
  };
}

/** A model that thinks also sends its drafts. */
function imageOf(part: Readonly<Record<string, unknown>>): string | undefined {
  if (part.thought === true) return undefined;
  // Takes the field in either spelling, camel case first.
  return str(rec(part.inlineData ?? part.inline_data).data);
}

/** The reasons for which the service declines, with what people are told of them. */
const REFUSED_FINISH: ReadonlyMap<string, string | undefined> = new Map([
  ["SAFETY", undefined],
  ["BLOCKLIST", "it holds a blocked term"],
  ["PROHIBITED_CONTENT", undefined],
  ["SPII", "it may hold personal information"],
  ["RECITATION", "it may repeat protected material"],
  ["IMAGE_SAFETY", undefined],
  ["IMAGE_PROHIBITED_CONTENT", undefined],
  ["IMAGE_RECITATION", "it may repeat protected material"],
]);

/**
 * Reasons that another try may get past, so they are reported as retryable.
 */
const PASSING_FINISH = ["NO_IMAGE", "IMAGE_OTHER", "OTHER"];

/**
 * Asks has() and not get(), since refusals such as SAFETY are in the map without a text. A missing
 * reason becomes "", which is in neither list and gives a plain "no image" that isn't retryable.
 */
function withoutImage(instance: ImageInstance, reason = ""): ImageEvent {
  return REFUSED_FINISH.has(reason)
    ? refusal(instance, REFUSED_FINISH.get(reason))
    : noImage(instance, reason, PASSING_FINISH.includes(reason));
}
