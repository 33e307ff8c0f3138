import { arr, num, rec, str } from "../../loose-values.ts";
import { bytesOfDataUrl } from "../hosted/result-bytes.ts";
import { noImage, refusal } from "../hosted/service-answers.ts";
import type { ImageEvent, ImageInstance, ImageRequest, MediaSource } from "../media-adapter.ts";

type Answer = Readonly<Record<string, unknown>>;

/** What has come of a finished job, and its end. */
export function* falResults(
  instance: ImageInstance,
  request: ImageRequest,
  answer: Answer,
): Generator<ImageEvent, void, undefined> {
  if (!request.video) {
    yield* images(instance, request, answer);
    return;
  }
  const url = str(rec(answer.video).url);
  if (!url) {
    yield noImage(instance, "its answer had no video");
    return;
  }
  yield { type: "video", url, ...seedOf(answer) };
  yield { type: "finish", reason: "done" };
}

function* images(
  instance: ImageInstance,
  { prompt: asked }: ImageRequest,
  answer: Answer,
): Generator<ImageEvent, void, undefined> {
  const flags = arr(answer.has_nsfw_concepts);
  const results = arr(answer.images).map(rec);
  const made = results.flatMap(({ url }, at) => (flags[at] !== true && str(url)) || []);
  const prompt = str(answer.prompt);
  const revisedPrompt = prompt && prompt !== asked ? { revisedPrompt: prompt } : {};
  for (const url of made) {
    yield { type: "image", ...sourceOf(url), ...seedOf(answer), ...revisedPrompt };
  }
  if (made.length > 0) yield { type: "finish", reason: "done" };
  else yield results.some((_, at) => flags[at] === true) ? refusal(instance) : noImage(instance);
}

function sourceOf(url: string): MediaSource {
  const bytes = bytesOfDataUrl(url);
  return bytes ? { bytes } : { url };
}

function seedOf(answer: Answer): { seed?: number } {
  const seed = num(answer.seed);
  return seed === undefined ? {} : { seed };
}
