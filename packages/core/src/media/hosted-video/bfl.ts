/*
 * Submits a picture or a clip to Black Forest Labs as a job and then polls the address that the
 * answer names until the job ends. The request decides the body, the polling pace and the kind of
 * result, while the instance's preset decides which models are listed. Each look at the job passes
 * through a fetch that makes error answers with a state readable, and the state is then turned
 * into events. The cost is told right after submission, before the outcome is known.
 */
import { num, parseJson, rec, str, strings } from "../../loose-values.ts";
import { jsonHeaders } from "../../providers/http/provider-request.ts";
import { toBase64 } from "../../providers/images/data-url.ts";
import { unwell } from "../../providers/unwell.ts";
import { BFL_MODEL_IDS, BFL_MODELS } from "../catalog/bfl-models.ts";
import type { CapabilityTable } from "../catalog/capability-table.ts";
import { catalogModels } from "../catalog/catalog-models.ts";
import { hostedVideo } from "../hosted/hosted-video.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
  VideoJob,
} from "../media-adapter.ts";
import { assertOwnHost } from "../requests/assert-own-host.ts";
import { followJob } from "../requests/follow-job.ts";
import { guardImages } from "../requests/guard-images.ts";
import { PaidJob } from "../requests/paid-job.ts";
import { failure, failureOf, noImage, refusal } from "../requests/service-answers.ts";
import { waitFor } from "../requests/wait-for.ts";

/** These get the key, besides the provider's own host. */
const BFL_HOSTS = /^(?:.+\.)?bfl\.ai$/;
const POLL_MS = 500;
const VIDEO_POLL_MS = 3000;
/**
 * The service tells its cost in credits: 4 of them are reported as 0.04 dollars.
 */
const USD_PER_CREDIT = 0.01;

const FLUX_VIDEO = hostedVideo({
  family: "flux3-video",
  ratios: ["21:9", "2:1", "16:9", "4:3", "1:1", "3:4", "9:16", "9:21"],
  resolutions: ["hd", "fhd", "qhd", "uhd"],
  durations: { kind: "range", min: 5, max: 20, step: 1 },
  defaultSeconds: 5,
  firstFrame: true,
  audio: "optional",
});
/**
 * The pattern fits any id with at least one character, so models that the user adds under the
 * video preset get the same abilities as the built-in one.
 */
const VIDEO_MODELS: CapabilityTable = [[/./, FLUX_VIDEO]];
const VIDEO_MODEL_IDS = ["flux-3-video"];

/**
 * A given pause replaces both defaults, the one for pictures and the one for clips.
 */
interface BflOptions {
  readonly pollMs?: number;
}

/** Black Forest Labs. */
export function createBfl(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  options: BflOptions = {},
): ImageAdapter {
  return {
    type: "bfl",
    // Pictures and clips share one adapter type, and only the preset tells which catalog an
    // instance lists.
    listModels: async () =>
      instance.preset === "bfl-video"
        ? catalogModels(instance, VIDEO_MODEL_IDS, VIDEO_MODELS)
        : catalogModels(instance, BFL_MODEL_IDS, BFL_MODELS),
    // A key can't be tried without paying for a picture.
    health: async () =>
      instance.apiKey
        ? { ok: true, latencyMs: null, warnings: [] }
        : unwell("This needs an API key."),
    generate: (request) =>
      guardImages(request, instance, () => generate(instance, deps, request, options)),
  };
}

/**
 * Submits the job, then follows it. The default pause depends on the request: 3 seconds for a
 * clip, half a second for a picture.
 */
async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  { pollMs = request.video ? VIDEO_POLL_MS : POLL_MS }: BflOptions,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { model, video, signal } = request;
  const headers = bflHeaders(instance);
  const response = await deps.fetch(`${instance.baseUrl}/v1/${encodeURIComponent(model)}`, {
    method: "POST",
    headers,
    body: JSON.stringify(video ? videoBody(request, video) : imageBody(request)),
    signal,
  });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const job = rec(await response.json());
  const url = str(job.polling_url);
  // Without this address the job can't be followed, so the request ends here.
  if (!url) {
    yield noImage(instance, "its answer had no polling address");
    return;
  }
  const credits = num(job.cost);
  // Told before the first look, so the cost is known even when the job later fails or is refused.
  // The test against undefined keeps a cost of 0.
  if (credits !== undefined) yield { type: "usage", costUsd: credits * USD_PER_CREDIT };
  yield { type: "loading" };
  // The address comes from the answer, and the looks send the headers with the key to it. The host
  // must therefore be checked before the first look.
  assertOwnHost(instance, url, BFL_HOSTS);
  await waitFor(pollMs, signal);
  yield* followJob(new PaidJob(instance, { fetch: stateFetch(deps) }, { headers, signal }), {
    url,
    pauseMs: () => pollMs,
    read: (state) => eventsOf(instance, request, state),
  });
}

/** A job's state counts whatever the status of the answer that tells it. */
const stateFetch =
  ({ fetch }: Pick<ImageAdapterDeps, "fetch">): ImageAdapterDeps["fetch"] =>
  async (url, init) => {
    const answer = await fetch(url, init);
    // A body can be read only once, so the text is kept to build a new answer from. A 404 that
    // says "Task not found" becomes a 200 with that state and reaches the code that reads states.
    // An error without a status keeps its own code, headers and text, and is handled as a failed
    // request.
    const text = await answer.text();
    const state = rec(parseJson(text));
    return answer.ok || str(state.status) !== undefined
      ? Response.json(state)
      : new Response(text, answer);
  };

/**
 * Turns one look at the job into events. A finished job gives its result and a finish, other
 * endings give a single event, and a status without a case of its own, such as "Pending", counts
 * as still running.
 */
function eventsOf(
  instance: ImageInstance,
  request: ImageRequest,
  state: Readonly<Record<string, unknown>>,
): ImageEvent[] {
  const status = str(state.status);
  const details = rec(state.details);
  switch (status) {
    case undefined:
      return [noImage(instance, "its answer had no status")];
    case "Ready":
      return results(instance, request, rec(state.result));
    case "Request Moderated":
    case "Content Moderated":
      return [refusal(instance, strings(details["Moderation Reasons"]).join(", "))];
    // Marked as retryable, unlike a refusal, since the request itself wasn't turned down.
    case "Task not found": {
      const message = `${instance.name} lost the task.`;
      return [failure({ code: "provider_error", message, retryable: true })];
    }
    case "Error":
    case "No Card Generated":
      // The first text that isn't empty wins, and the status itself is the last resort.
      return [noImage(instance, str(state.error) || str(details.error) || status)];
    default: {
      const fraction = num(state.progress);
      // Both ends count, so 0 and 1 are passed on, while 1.5 gives a progress event without a
      // fraction.
      const isFraction = fraction !== undefined && fraction >= 0 && fraction <= 1;
      return [{ type: "progress", ...(isFraction && { fraction }) }];
    }
  }
}

function results(
  instance: ImageInstance,
  { video, prompt: asked }: ImageRequest,
  result: Readonly<Record<string, unknown>>,
): ImageEvent[] {
  // A finished job without a sample is reported as having no image.
  const url = str(result.sample);
  if (!url) return [noImage(instance)];
  // Compared with undefined further down, so a seed of 0 is kept. The prompt is passed on only
  // when the service changed it, and a clip carries neither.
  const seed = num(result.seed);
  const prompt = str(result.prompt);
  const made: ImageEvent = video
    ? { type: "video", url }
    : {
        type: "image",
        url,
        ...(seed !== undefined && { seed }),
        ...(prompt && prompt !== asked && { revisedPrompt: prompt }),
      };
  return [made, { type: "finish", reason: "done" }];
}

function bflHeaders({ headers, apiKey }: ImageInstance): Record<string, string> {
  // The instance's own headers come last and can replace the accept header.
  const accepting = { accept: "application/json", ...headers };
  return jsonHeaders({ headers: accepting }, apiKey ? { "x-key": apiKey } : {});
}

function videoBody({ prompt, aspectRatio }: ImageRequest, job: VideoJob): object {
  const { seconds, resolution, audio, firstFrame } = job;
  // Fields that are undefined disappear when the body is written as JSON, so a request without a
  // ratio or a first frame simply lacks those keys.
  return {
    mode: firstFrame ? "i2v" : "t2v",
    prompt,
    duration: seconds,
    resolution,
    aspect_ratio: aspectRatio,
    generate_audio: audio,
    keyframes: firstFrame && toBase64(firstFrame.bytes),
  };
}

function imageBody(request: ImageRequest): object {
  const { prompt, references, aspectRatio, sizeClass, width, height, seed, tuning } = request;
  const images = references.map(({ bytes }) => toBase64(bytes));
  // This family takes its references as one list, and the size as a ratio and a class instead of
  // pixels.
  if (request.capabilities.family === "flux3") {
    const pictures = images.length > 0 && { images };
    return { prompt, aspect_ratio: aspectRatio, resolution: sizeClass, ...pictures };
  }
  // Other families take one field for each picture, and the first has no number: three references
  // become input_image, input_image_2 and input_image_3.
  const numbered = images.map((image, at) => [
    at === 0 ? "input_image" : `input_image_${at + 1}`,
    image,
  ]);
  // Width and height go together or not at all, so half a size isn't sent.
  return {
    prompt,
    ...(width && height && { width, height }),
    seed,
    steps: tuning.steps,
    guidance: tuning.guidance,
    output_format: "png",
    ...Object.fromEntries(numbered),
  };
}
