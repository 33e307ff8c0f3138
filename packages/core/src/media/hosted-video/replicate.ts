/*
 * Runs pictures, clips and sounds on Replicate as predictions: a job is posted, then its address
 * is asked until the answer settles it. `createReplicate` chooses the input by what the request
 * holds, and the list of models by the preset. `generate` starts the job and checks the addresses
 * it was given; `follow` turns each state of the prediction into events and waits between
 * questions. A job ends with one finish event, for success and failure alike. If the caller aborts
 * before that, the job is also cancelled at the service.
 */
import { rec, str } from "../../loose-values.ts";
import { probe } from "../../providers/http/provider-request.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { assertOwnHost } from "../requests/assert-own-host.ts";
import { guardImages } from "../requests/guard-images.ts";
import { PaidJob } from "../requests/paid-job.ts";
import { failureOf, noImage } from "../requests/service-answers.ts";
import { waitFor } from "../requests/wait-for.ts";
import { jobFailure } from "./job-failure.ts";
import { replicateHeaders } from "./replicate-access.ts";
import { REPLICATE_CLIPS, REPLICATE_SOUNDS } from "./replicate-media.ts";
import { ReplicateSchemaModels, replicateImageModels } from "./replicate-models.ts";
import { ReplicateRecords } from "./replicate-records.ts";
import { stopWithCaller } from "./stop-with-caller.ts";

/** These get the key, besides the provider's own host. */
const REPLICATE_HOSTS = /^(?:.+\.)?replicate\.com$/;
const POLL_MS = 1500;
const VIDEO_POLL_MS = 3000;

/** A short job comes back finished, and a forgotten one ends by itself. */
const PATIENT = { prefer: "wait=60", "cancel-after": "30m" };

/** Replicate's codes for trouble that passes. */
const PASSING = /E1000|E6716|E8765|E8367/;

/**
 * Replaces both waiting times; tests ask every millisecond.
 */
interface ReplicateOptions {
  readonly pollMs?: number;
}

type Prediction = Readonly<Record<string, unknown>>;

export function createReplicate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  options: ReplicateOptions = {},
): ImageAdapter {
  // Shared by clips and sounds, so that a job name learnt while listing or building input serves
  // the job as well.
  const records = new ReplicateRecords(instance, deps);
  const clips = new ReplicateSchemaModels(instance, deps, records, REPLICATE_CLIPS);
  const sounds = new ReplicateSchemaModels(instance, deps, records, REPLICATE_SOUNDS);
  // Sound is looked for before video, the same order as in `results`, so that input and outcome
  // agree on the medium.
  const inputOf = (request: ImageRequest) => {
    if (request.audio) return sounds.input(request);
    return request.video ? clips.input(request) : imageInput(request);
  };
  const jobOf = async (request: ImageRequest) => {
    // Must be done before the name is asked for: reading a record for its schema also stores the
    // job name. Side by side, the two could each request the same record.
    const input = await inputOf(request);
    return { version: await records.jobName(request.model, request.signal), input };
  };
  const accountUrl = `${instance.baseUrl}/v1/account`;
  return {
    type: "replicate",
    listModels: (signal) => {
      if (instance.preset === "replicate-video") return clips.list(signal);
      if (instance.preset === "replicate-audio") return sounds.list(signal);
      return replicateImageModels(instance, deps, signal);
    },
    health: (signal) => probe(deps, instance, accountUrl, replicateHeaders(instance), signal),
    generate: (request) =>
      guardImages(request, instance, () => generate(instance, deps, request, jobOf, options)),
  };
}

async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  jobOf: (request: ImageRequest) => Promise<object>,
  { pollMs = request.video ? VIDEO_POLL_MS : POLL_MS }: ReplicateOptions,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { signal } = request;
  const headers = replicateHeaders(instance);
  // For a model not read before, this makes requests of its own before the job is posted.
  const job = await jobOf(request);
  const response = await deps.fetch(`${instance.baseUrl}/v1/predictions`, {
    method: "POST",
    headers: { ...headers, ...PATIENT },
    body: JSON.stringify(job),
    signal,
  });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const first = rec(await response.json());
  const urls = rec(first.urls);
  // An empty or absent address in the body gives way to the header; with neither, only the first
  // answer can be used.
  const url = str(urls.get) || response.headers.get("location");
  const stopUrl = str(urls.cancel);
  // Both addresses come from the answer and are later asked with the key in the headers, so their
  // hosts are checked before `follow` or the stop can use them.
  for (const named of [url, stopUrl]) {
    if (named) assertOwnHost(instance, named, REPLICATE_HOSTS);
  }
  // Nothing runs yet: a generator starts when `stopWithCaller` asks for its first event.
  const events = follow(instance, deps, request, first, url, pollMs);
  // The cancelling needs the signal `soon`, because the caller's own is already aborted by then
  // and would end the request at once.
  yield* stopWithCaller(events, signal, async (soon) => {
    if (stopUrl) await deps.fetch(stopUrl, { method: "POST", headers, signal: soon });
  });
}

async function* follow(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  first: Prediction,
  url: string | null,
  pollMs: number,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { signal } = request;
  const paid = new PaidJob(instance, deps, { headers: replicateHeaders(instance), signal });
  // The posted job's answer is handled like any later one, so a job that finished within the
  // `prefer` wait needs no further question.
  let prediction = first;
  while (true) {
    // Events come before the check for an address: a finished answer without one still counts. A
    // settled state has to yield a finish, or the loop would go on asking.
    for (const event of eventsOf(instance, request, prediction)) {
      yield event;
      if (event.type === "finish") return;
    }
    if (!url) {
      yield noImage(instance, "its answer had no address to follow");
      return;
    }
    await waitFor(pollMs, signal);
    const answer = await paid.look(url);
    // An answer that isn't ok ends the job. With no answer at all, the last prediction stands: its
    // loading or progress event is repeated and the address asked again after the wait.
    if (answer && !answer.ok) {
      yield await failureOf(instance, answer);
      return;
    }
    if (answer) prediction = rec(await answer.json());
  }
}

function eventsOf(
  instance: ImageInstance,
  request: ImageRequest,
  prediction: Prediction,
): ImageEvent[] {
  const status = str(prediction.status) ?? "";
  // The status fills in for a missing or empty error, so a cancelled job without one reads
  // `canceled`.
  const reason = str(prediction.error) || status;
  switch (status) {
    case "succeeded":
      return results(instance, request, outputUrls(prediction));
    case "failed":
    case "canceled":
    case "aborted":
      // "Director: unexpected error (E6716)" holds one of the passing codes and is retryable; a
      // bare `canceled` isn't.
      return [jobFailure(instance, reason, PASSING.test(reason))];
    case "processing":
      return [{ type: "progress" }];
    // Covers `starting` as well as a status that is absent or not known here: the job counts as
    // waiting and is asked about again.
    default:
      return [{ type: "loading" }];
  }
}

function outputUrls({ output }: Prediction): string[] {
  const outputs = Array.isArray(output) ? output : [output];
  // An address may stand alone or in a record's `url`. Anything else becomes an empty list, which
  // `flatMap` drops: `["a", { url: "b" }, 1]` gives a and b.
  return outputs.flatMap((one) => str(one) || str(rec(one).url) || []);
}

function results(
  instance: ImageInstance,
  { audio, video }: ImageRequest,
  urls: readonly string[],
): ImageEvent[] {
  // Sound and video take the first address alone; pictures take them all.
  const [url] = urls;
  const done: ImageEvent = { type: "finish", reason: "done" };
  if (audio) {
    return url ? [{ type: "audio", url }, done] : [noImage(instance, "its answer had no sound")];
  }
  if (video) {
    return url ? [{ type: "video", url }, done] : [noImage(instance, "its answer had no video")];
  }
  if (!url) return [noImage(instance)];
  return [...urls.map((image): ImageEvent => ({ type: "image", url: image })), done];
}

/**
 * Fields left undefined vanish in `JSON.stringify`, so the model's own defaults apply. A count of
 * 1 and an empty negative prompt are left out this way, while a seed of 0 is sent.
 */
function imageInput(request: ImageRequest): object {
  const { prompt, aspectRatio, count, seed, negativePrompt } = request;
  return {
    prompt,
    aspect_ratio: aspectRatio,
    num_outputs: count > 1 ? count : undefined,
    seed,
    negative_prompt: negativePrompt || undefined,
    output_format: "png",
  };
}
