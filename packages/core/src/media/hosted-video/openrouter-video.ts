/*
 * Makes clips with OpenRouter's video models. The models come from the service's own list, which
 * states lengths, ratios, resolutions and frames as plain fields. A job is posted and then looked
 * at with growing pauses until its state is an end. Once it is completed, its cost is told and the
 * clip read, with the same key. Each address the service names passes through `ownUrl` before it
 * is used.
 */
import { arr, num, rec, str, strings } from "../../loose-values.ts";
import { bearer, jsonHeaders, probe, requestJson } from "../../providers/http/provider-request.ts";
import { dataUrl } from "../../providers/images/data-url.ts";
import { hostedVideo, readClip, usualSeconds } from "../hosted/hosted-video.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInput,
  ImageInstance,
  ImageRequest,
  ListedMediaModel,
} from "../media-adapter.ts";
import { assertOwnHost } from "../requests/assert-own-host.ts";
import { followJob } from "../requests/follow-job.ts";
import { guardImages } from "../requests/guard-images.ts";
import { PaidJob } from "../requests/paid-job.ts";
import { failureOf, listedModel, noImage, usageEvent } from "../requests/service-answers.ts";
import { jobFailure } from "./job-failure.ts";

interface OpenRouterOptions {
  readonly pollMs?: number;
}

type Answer = Readonly<Record<string, unknown>>;

export function createOpenRouterVideo(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  options: OpenRouterOptions = {},
): ImageAdapter {
  const headers = headersOf(instance);
  const modelsUrl = `${instance.baseUrl}/v1/videos/models`;
  return {
    type: "openrouter-video",
    listModels: async (signal) => {
      const answer = await requestJson(deps, instance, modelsUrl, { headers, signal });
      // Models that `listed` can't describe drop out, and the rest of the list stays.
      return arr(rec(answer).data).flatMap((model) => listed(instance, rec(model)) ?? []);
    },
    health: (signal) => probe(deps, instance, modelsUrl, headers, signal),
    generate: (request) =>
      guardImages(request, instance, () => generate(instance, deps, request, options)),
  };
}

const headersOf = (instance: ImageInstance) => jsonHeaders(instance, bearer(instance));

function listed(instance: ImageInstance, model: Answer): ListedMediaModel | undefined {
  const id = str(model.id);
  // Sorted by value, because a plain sort compares as text and would put 10 before 5. Entries that
  // are no number or not above 0 are left out first.
  const seconds = arr(model.supported_durations)
    .flatMap((length) => num(length) ?? [])
    .filter((length) => length > 0)
    .sort((a, b) => a - b);
  // Without a length there is nothing to choose from and no default to take, so the model isn't
  // offered.
  if (!id || seconds.length === 0) return undefined;
  const frames = arr(model.supported_frame_images);
  const capabilities = hostedVideo({
    family: "openrouter-video",
    ratios: strings(model.supported_aspect_ratios),
    resolutions: strings(model.supported_resolutions),
    durations: { kind: "list", seconds },
    defaultSeconds: usualSeconds(seconds),
    firstFrame: frames.includes("first_frame"),
    lastFrame: frames.includes("last_frame"),
    audio: model.generate_audio === true ? "optional" : "none",
    seed: model.seed === true,
  });
  const displayName = str(model.name) || undefined;
  return listedModel(instance, id, capabilities, "detected", { displayName });
}

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  { pollMs }: OpenRouterOptions,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { signal } = request;
  const headers = headersOf(instance);
  const jobsUrl = `${instance.baseUrl}/v1/videos`;
  const response = await deps.fetch(jobsUrl, {
    method: "POST",
    headers,
    body: JSON.stringify(jobBody(request)),
    signal,
  });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const job = rec(await response.json());
  const id = str(job.id);
  // Falls back to the job's id when no address was sent: id `a/b` becomes `a%2Fb` below the
  // address for jobs. With neither, `url` is empty and the job can't be followed.
  const url = str(job.polling_url) || (id && `${jobsUrl}/${encodeURIComponent(id)}`);
  if (!url) {
    yield noImage(instance, "its answer named no job");
    return;
  }
  // The service hands the clip out only with the key, too.
  const paid = new PaidJob(instance, deps, { headers, signal });
  yield* followJob(paid, {
    url: ownUrl(instance, url),
    // Counted from 0, the pauses are 2000, 3500, 5000, 6500, 8000 and 9500 ms. The look after that
    // would give 11,000 and is held at 10,000, as are the later ones. A given `pollMs` replaces
    // them all, even when it is 0.
    pauseMs: (look) => pollMs ?? pollDelay(look),
    read: (state) => events(paid, state),
  });
}

/** The service names some of its addresses without a host. */
function ownUrl(instance: ImageInstance, url: string): string {
  // A full address stays as it is. One that starts with a slash takes the host of `baseUrl` but
  // not its path. What can't be parsed goes to the check unchanged.
  return assertOwnHost(instance, URL.parse(url, instance.baseUrl)?.href ?? url);
}

/** Most clips take minutes, so the looks get rarer. */
export const pollDelay = (look: number) => Math.min(2000 + look * 1500, 10_000);

/**
 * Maps one look at the job to events. The first two states leave the job open, and the others end
 * it, an unknown one included.
 */
async function* events(paid: PaidJob, state: Answer): AsyncGenerator<ImageEvent, void, undefined> {
  const { instance } = paid;
  const status = str(state.status) ?? "";
  switch (status) {
    case "pending":
      // A pending job is told as having none ahead of it, since no position is read from the
      // state.
      yield { type: "queued", ahead: 0 };
      return;
    case "in_progress":
      yield { type: "progress" };
      return;
    case "completed":
      yield* clip(paid, state);
      return;
    case "failed":
    case "cancelled":
    case "expired":
      // The error may be a string or an object with a `message`. If neither holds any text, the
      // state itself is the reason, as in `the job expired`.
      yield jobFailure(
        instance,
        str(state.error) || str(rec(state.error).message) || `the job ${status}`,
      );
      return;
    default:
      yield noImage(instance, "its status made no sense");
  }
}

async function* clip(
  paid: PaidJob,
  { unsigned_urls, usage }: Answer,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { instance } = paid;
  // Only the first address is used, as a request makes one clip.
  const url = str(arr(unsigned_urls)[0]);
  if (!url) {
    yield noImage(instance, "the finished job had no video");
    return;
  }
  const cost = usageEvent(usage);
  // Told before the clip is fetched, so that the cost is known even if the fetching fails.
  if (cost) yield cost;
  yield* await readClip(paid, ownUrl(instance, url));
}

function jobBody(request: ImageRequest): object {
  const { model, prompt, aspectRatio, seed, capabilities, video } = request;
  const frames = [
    ...frameImage("first_frame", video?.firstFrame),
    ...frameImage("last_frame", video?.lastFrame),
  ];
  // Fields left undefined vanish when the body is turned into JSON, so the service sees only what
  // was chosen. `generate_audio` is sent just for models where sound is optional, and a chosen
  // `false` is sent too.
  return {
    model,
    prompt,
    duration: video?.seconds,
    resolution: video?.resolution,
    aspect_ratio: aspectRatio,
    generate_audio: capabilities.video?.audio === "optional" ? video?.audio : undefined,
    seed,
    ...(frames.length > 0 && { frame_images: frames }),
  };
}

/**
 * Gives a list of none or one, so that `jobBody` can spread both frames and leave out
 * `frame_images` when there are none. The picture travels inside the body as a data URL.
 */
function frameImage(frame_type: string, frame: ImageInput | undefined): object[] {
  if (!frame) return [];
  const image_url = { url: dataUrl(frame.mime, frame.bytes) };
  return [{ type: "image_url", image_url, frame_type }];
}
