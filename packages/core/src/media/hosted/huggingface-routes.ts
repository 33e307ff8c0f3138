/** The services behind Hugging Face's router, each of which is asked in its own way. */
import { arr, rec, str } from "../../loose-values.ts";
import type {
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { followJob } from "../requests/follow-job.ts";
import { PaidJob } from "../requests/paid-job.ts";
import { bytesOfBase64 } from "../requests/result-bytes.ts";
import {
  failure,
  failureOf,
  noImage,
  refusal,
  soundsRefused,
} from "../requests/service-answers.ts";

interface RoutedJob {
  readonly instance: ImageInstance;
  readonly deps: ImageAdapterDeps;
  readonly request: ImageRequest;
  readonly headers: Readonly<Record<string, string>>;
  readonly pollMs: number;
  /** As the service behind the router calls the model. */
  readonly modelId: string;
}

type Events = AsyncGenerator<ImageEvent, void, undefined>;
type Answer = Readonly<Record<string, unknown>>;

/** The preferred ones first. */
export const HUGGINGFACE_ROUTES: ReadonlyMap<string, (job: RoutedJob) => Events> = new Map([
  ["hf-inference", ownInference],
  ["together", (job: RoutedJob) => imagesApi(job, "together", "base64")],
  ["nscale", (job: RoutedJob) => imagesApi(job, "nscale", "b64_json")],
  ["replicate", replicate],
  ["fal-ai", fal],
]);

/**
 * The answer is either the bare bytes of a picture or JSON with base64 in it, and the content type
 * tells which.
 */
async function* ownInference(job: RoutedJob): Events {
  const { request, instance } = job;
  const parameters = { ...settings(request), ...sampling(request) };
  const body = { inputs: request.prompt, parameters };
  const headers = { accept: "image/png" };
  const response = await post(job, `hf-inference/models/${pathOf(job.modelId)}`, body, headers);
  if (!response.ok) {
    yield await failureOf(instance, response);
  } else if (response.headers.get("content-type")?.includes("json")) {
    // Read in the same form as the answers of the images API.
    yield* firstImage(instance, rec(await response.json()));
  } else {
    yield { type: "image", bytes: new Uint8Array(await response.arrayBuffer()) };
    yield { type: "finish", reason: "done" };
  }
}

/**
 * The two providers want different words for the same format, "base64" and "b64_json", but both
 * answers are read from b64_json.
 */
async function* imagesApi(job: RoutedJob, provider: string, response_format: string): Events {
  const { request, instance, modelId: model } = job;
  const { prompt, tuning } = request;
  const body = { model, prompt, response_format, ...settings(request), steps: tuning.steps };
  const response = await post(job, `${provider}/v1/images/generations`, body);
  if (response.ok) yield* firstImage(instance, rec(await response.json()));
  else yield await failureOf(instance, response);
}

/**
 * Takes the first entry alone. An answer without data ends in "no image" rather than in an
 * exception.
 */
function* firstImage(instance: ImageInstance, { data }: Answer): Generator<ImageEvent> {
  const image = str(rec(arr(data)[0]).b64_json);
  if (!image) {
    yield noImage(instance);
    return;
  }
  yield { type: "image", bytes: bytesOfBase64(image) };
  yield { type: "finish", reason: "done" };
}

async function* replicate(job: RoutedJob): Events {
  const { request, instance, modelId } = job;
  // "maker/painter:abc" is posted to predictions with version "abc" in the body. Without a
  // version, "maker/painter" goes into the path instead, as models/maker/painter/predictions.
  const [model = "", version] = modelId.split(":");
  const input = { prompt: request.prompt, ...settings(request), ...sampling(request) };
  const path = version ? "predictions" : `models/${pathOf(model)}/predictions`;
  const body = { input, ...(version && { version }) };
  // Asks Replicate to hold the request open until the picture is made, as this route doesn't poll.
  // If the hold runs out first, the answer has neither output nor error.
  const response = await post(job, `replicate/v1/${path}`, body, { prefer: "wait" });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const { output, error } = rec(await response.json());
  // Some models give a list of addresses and others a single one; of a list the first is used.
  const url = str(Array.isArray(output) ? output[0] : output);
  const reason = str(error);
  if (url) {
    yield { type: "image", url };
    yield { type: "finish", reason: "done" };
  } else if (reason) {
    // The error text alone decides between a refusal and a plain failure.
    yield soundsRefused(reason) ? refusal(instance, reason) : noImage(instance, reason);
  } else {
    const message = `${instance.name} is taking too long on Replicate. Try again, or add Replicate as its own provider.`;
    // It goes on all the same, and is paid for: another one would be no faster.
    yield failure({ code: "provider_timeout", message, retryable: false });
  }
}

/**
 * Has to be on each address of a queued job, for sending it, for its status and for its result, so
 * that the router passes them on to fal's queue.
 */
const QUEUE = "?_subdomain=queue";

async function* fal(job: RoutedJob): Events {
  const { instance, deps, request, headers, modelId, pollMs } = job;
  const { prompt, width, height, signal } = request;
  // Needs both sides. With one missing this is a falsy value, and spreading it adds nothing.
  const size = width && height && { image_size: { width, height } };
  const body = { prompt, ...settings(request), ...sampling(request), ...size };
  const response = await post(job, `fal-ai/${pathOf(modelId)}${QUEUE}`, body);
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  // URL.parse gives null for a missing or broken address instead of throwing. Of a good one just
  // the path is kept: "/maker/requests/1" is then asked for under the router's own "/fal-ai".
  const named = URL.parse(str(rec(await response.json()).response_url) ?? "");
  if (!named) {
    yield noImage(instance, "its answer had no queue address");
    return;
  }
  // It names fal's own host, but the key is one for the router.
  const jobUrl = `${instance.baseUrl}/fal-ai${named.pathname}`;
  const paid = new PaidJob(instance, deps, { headers, signal });
  // The status is looked at repeatedly, and each look passes through read below, which either
  // reports progress or fetches the result.
  yield* followJob(paid, {
    url: `${jobUrl}/status${QUEUE}`,
    pauseMs: () => pollMs,
    async *read({ status }) {
      if (status === "COMPLETED") {
        // The result comes as a finished list of events, so it is awaited first and then handed on
        // one by one.
        yield* await paid.result(jobUrl + QUEUE, (answer) => falImage(instance, answer));
      } else {
        // Any state other than these two, such as waiting in the queue, shows as loading.
        yield { type: status === "IN_PROGRESS" ? "progress" : "loading" };
      }
    },
  });
}

/**
 * Gives a list and not a generator, because the paid job's result is awaited as a whole. A failed
 * answer becomes an event here too.
 */
async function falImage(instance: ImageInstance, answer: Response): Promise<ImageEvent[]> {
  if (!answer.ok) return [await failureOf(instance, answer)];
  const url = str(rec(arr(rec(await answer.json()).images)[0]).url);
  if (!url) return [noImage(instance)];
  return [
    { type: "image", url },
    { type: "finish", reason: "done" },
  ];
}

/**
 * The extra headers are spread last, so they win over a job header of the same name. The path is
 * used as it stands, so callers have to encode the model id beforehand.
 */
function post(
  { instance, deps, request, headers }: RoutedJob,
  path: string,
  body: object,
  more: Readonly<Record<string, string>> = {},
): Promise<Response> {
  return deps.fetch(`${instance.baseUrl}/${path}`, {
    method: "POST",
    headers: { ...headers, ...more },
    body: JSON.stringify(body),
    signal: request.signal,
  });
}

/**
 * Encodes each part but keeps the slashes: "maker/my painter" becomes "maker/my%20painter".
 */
const pathOf = (modelId: string) => modelId.split("/").map(encodeURIComponent).join("/");

/**
 * Width and height go together or not at all. An empty negative prompt becomes undefined and so
 * drops out of the JSON, while a seed of 0 is kept.
 */
const settings = ({ width, height, negativePrompt, seed }: ImageRequest) => ({
  ...(width && height && { width, height }),
  negative_prompt: negativePrompt || undefined,
  seed,
});

/**
 * Kept apart from the settings above because the images API takes its steps under another name and
 * gets no guidance.
 */
const sampling = ({ tuning }: ImageRequest) => ({
  num_inference_steps: tuning.steps,
  guidance_scale: tuning.guidance,
});
