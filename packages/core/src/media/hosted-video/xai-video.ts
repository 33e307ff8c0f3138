/*
 * Makes clips through xAI's video service, where one request starts a job and later ones ask how
 * it stands. generate posts the job, takes its id from the answer and hands the job's address to
 * followJob. Each answer read on the way goes through events, which turns the job's status into
 * progress, a clip or a failure. The headers are built once per adapter and serve the health
 * probe, the start of a job and the questions about it.
 */
import { num, rec, str } from "../../loose-values.ts";
import { bearer, jsonHeaders, probe } from "../../providers/http/provider-request.ts";
import { dataUrl } from "../../providers/images/data-url.ts";
import type { CapabilityTable } from "../catalog/capability-table.ts";
import { catalogModels } from "../catalog/catalog-models.ts";
import { hostedVideo } from "../hosted/hosted-video.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageFinish,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { followJob } from "../requests/follow-job.ts";
import { guardImages } from "../requests/guard-images.ts";
import { PaidJob } from "../requests/paid-job.ts";
import { failureOf, noImage, refusal, usageEvent } from "../requests/service-answers.ts";
import { jobFailure } from "./job-failure.ts";

const POLL_MS = 5000;

const grokVideo = (resolutions: readonly string[]) =>
  hostedVideo({
    family: "grok-imagine-video",
    ratios: ["16:9", "9:16", "1:1", "4:3", "3:4", "3:2", "2:3", "21:9"],
    resolutions: [...resolutions],
    durations: { kind: "range", min: 1, max: 15, step: 1 },
    defaultSeconds: 5,
    firstFrame: true,
    audio: "optional",
  });

const XAI_VIDEO_MODELS = [
  "grok-imagine-video-1.5",
  "grok-imagine-video-1.5-lite",
  "grok-imagine-video",
];
/**
 * The first pattern fits one name exactly, and that model goes no higher than 720p. The second
 * fits any id that isn't empty, the first model's too, so the narrower pattern stands before it.
 */
const CAPABILITIES: CapabilityTable = [
  [/^grok-imagine-video$/, grokVideo(["480p", "720p"])],
  [/./, grokVideo(["480p", "720p", "1080p"])],
];

interface XaiOptions {
  /**
   * The pause between two questions about a job, in milliseconds; POLL_MS applies when it is left
   * out.
   */
  readonly pollMs?: number;
}

type Answer = Readonly<Record<string, unknown>>;

export function createXaiVideo(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  options: XaiOptions = {},
): ImageAdapter {
  const headers = jsonHeaders(instance, bearer(instance));
  return {
    type: "xai-video",
    listModels: async () => catalogModels(instance, XAI_VIDEO_MODELS, CAPABILITIES),
    health: (signal) => probe(deps, instance, `${instance.baseUrl}/v1/models`, headers, signal),
    generate: (request) =>
      guardImages(request, instance, () => generate(instance, deps, request, headers, options)),
  };
}

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  headers: Readonly<Record<string, string>>,
  { pollMs = POLL_MS }: XaiOptions,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { signal } = request;
  const response = await deps.fetch(`${instance.baseUrl}/v1/videos/generations`, {
    method: "POST",
    headers,
    body: JSON.stringify(jobBody(request)),
    signal,
  });
  // No job is followed after a refused start, so the failure is the last event.
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  // The id is the only handle on the job. Without it there is nothing to ask about, and the run
  // ends here.
  const id = str(rec(await response.json()).request_id);
  if (!id) {
    yield noImage(instance, "its answer named no job");
    return;
  }
  // The id becomes one segment of the path, so it is encoded: a slash in it would otherwise change
  // which address is asked.
  yield* followJob(new PaidJob(instance, deps, { headers, signal }), {
    url: `${instance.baseUrl}/v1/videos/${encodeURIComponent(id)}`,
    pauseMs: () => pollMs,
    // While a job runs, the answer's code may be all that tells so.
    read: (state, httpStatus) =>
      events(instance, httpStatus === 202 ? { ...state, status: "pending" } : state),
  });
}

/**
 * Gives the events for one answer about the job. An answer without a status counts as an empty one
 * and ends in the default case, unless its HTTP code was 202, which generate has already turned
 * into "pending".
 */
function events(instance: ImageInstance, state: Answer): ImageEvent[] {
  const status = str(state.status) ?? "";
  switch (status) {
    case "pending": {
      // The service counts to 100 and the event to 1: 45 becomes 0.45, and 120 is held at 1.
      // Without a number the event still goes out, but has no fraction.
      const percent = num(state.progress);
      const fraction = percent === undefined ? undefined : Math.min(percent / 100, 1);
      return [{ type: "progress", ...(fraction !== undefined && { fraction }) }];
    }
    case "done":
      return clip(instance, state);
    case "failed":
    case "expired":
      return [failedJob(instance, rec(state.error), status)];
    default:
      return [noImage(instance, "its status made no sense")];
  }
}

function clip(instance: ImageInstance, { video, usage }: Answer): ImageEvent[] {
  const { url, respect_moderation } = rec(video);
  // A finished job without an address is treated as held back too. Only an explicit false in
  // respect_moderation counts; a flag that is absent doesn't stop the clip.
  if (!str(url) || respect_moderation === false) {
    return [refusal(instance, "the clip was held back by moderation")];
  }
  // The cost goes ahead of the clip and the finish event, and is left out if the answer tells of
  // none.
  const cost = usageEvent(usage);
  return [
    ...(cost ? [cost] : []),
    { type: "video", url: String(url) },
    { type: "finish", reason: "done" },
  ];
}

function failedJob(instance: ImageInstance, error: Answer, status: string): ImageFinish {
  // An empty message is replaced as well as a missing one, for example by "the job expired".
  const told = str(error.message) || `the job ${status}`;
  if (error.code === "permission_denied") return refusal(instance, told);
  // Only these two codes mark the failure as worth another try. An expired job without one of them
  // isn't.
  const retryable = error.code === "service_unavailable" || error.code === "internal_error";
  return jobFailure(instance, told, retryable);
}

function jobBody({ model, prompt, aspectRatio, video }: ImageRequest): object {
  // Without video settings the fields taken from them are undefined, and JSON.stringify drops
  // those, so the service never sees empty entries.
  const frame = video?.firstFrame;
  return {
    model,
    prompt,
    duration: video?.seconds,
    resolution: video?.resolution,
    // A clip is as wide and high as the picture that it starts from.
    aspect_ratio: frame ? undefined : aspectRatio,
    generate_audio: video?.audio,
    image: frame && { url: dataUrl(frame.mime, frame.bytes) },
  };
}
