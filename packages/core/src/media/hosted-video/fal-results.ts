/*
 * Turns the answer of a finished job into the events its caller sees. The request, not the answer,
 * decides what is looked for: a sound first, then a clip, and otherwise pictures. A good result is
 * followed by the shared `DONE` event, while a missing or refused one is a single event that
 * stands for the end itself.
 */
import { arr, num, rec, str } from "../../loose-values.ts";
import type { ImageEvent, ImageInstance, ImageRequest, MediaSource } from "../media-adapter.ts";
import { bytesOfDataUrl } from "../requests/result-bytes.ts";
import { noImage, refusal } from "../requests/service-answers.ts";
import { soundUrl } from "../sound/audio-schema.ts";

type Answer = Readonly<Record<string, unknown>>;

/** What has come of a finished job, and its end. */
export function falResults(
  instance: ImageInstance,
  request: ImageRequest,
  answer: Answer,
): ImageEvent[] {
  if (request.audio) {
    const url = soundUrl(answer);
    if (!url) return [noImage(instance, "its answer had no sound")];
    return [{ type: "audio", ...sourceOf(url), ...seedOf(answer) }, DONE];
  }
  if (request.video) {
    const url = str(rec(answer.video).url);
    if (!url) return [noImage(instance, "its answer had no video")];
    return [{ type: "video", url, ...seedOf(answer) }, DONE];
  }
  return images(instance, request, answer);
}

const DONE: ImageEvent = { type: "finish", reason: "done" };

function images(
  instance: ImageInstance,
  { prompt: asked }: ImageRequest,
  answer: Answer,
): ImageEvent[] {
  // Flags and pictures are matched by position, so a picture has to keep its index until it has
  // been checked.
  const flags = arr(answer.has_nsfw_concepts);
  // Some models make no more than one, and don't send a list.
  const results = (answer.image ? [answer.image] : arr(answer.images)).map(rec);
  // With flags `[false, true]` and two pictures, the first stays and the second goes. A picture
  // without a flag stays, one without an address goes.
  const made = results.flatMap(({ url }, at) => (flags[at] !== true && str(url)) || []);
  const prompt = str(answer.prompt);
  const revisedPrompt = prompt && prompt !== asked ? { revisedPrompt: prompt } : {};
  // One flagged picture among the results is enough to call an empty outcome a refusal. A flag
  // with no picture at its index doesn't count.
  if (made.length === 0) {
    return [results.some((_, at) => flags[at] === true) ? refusal(instance) : noImage(instance)];
  }
  const events = made.map(
    (url): ImageEvent => ({
      type: "image",
      ...sourceOf(url),
      ...seedOf(answer),
      ...revisedPrompt,
    }),
  );
  return [...events, DONE];
}

function sourceOf(url: string): MediaSource {
  const bytes = bytesOfDataUrl(url);
  return bytes ? { bytes } : { url };
}

function seedOf(answer: Answer): { seed?: number } {
  // Compared with undefined, so that a seed of 0 is still told.
  const seed = num(answer.seed);
  return seed === undefined ? {} : { seed };
}
