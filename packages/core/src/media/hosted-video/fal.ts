/*
 * Sends a job to fal's queue, follows it until it ends and passes on what came of it. One adapter
 * serves pictures, clips and sounds: the provider's preset decides which models are listed, while
 * the request decides how a body is made and how the result is read. The queue's answer names the
 * addresses for the status, the result and the stopping, and these are checked before the key goes
 * to them.
 */
import { num, rec, str } from "../../loose-values.ts";
import { probe } from "../../providers/http/provider-request.ts";
import type {
  ImageAdapter,
  ImageAdapterDeps,
  ImageEvent,
  ImageFinish,
  ImageInstance,
  ImageRequest,
} from "../media-adapter.ts";
import { assertOwnHost } from "../requests/assert-own-host.ts";
import { followJob } from "../requests/follow-job.ts";
import { guardImages } from "../requests/guard-images.ts";
import { PaidJob } from "../requests/paid-job.ts";
import { failureOf, noImage, refusal, soundsRefused } from "../requests/service-answers.ts";
import { FalImageModels } from "./fal-image-models.ts";
import { FAL_CLIPS, FAL_SOUNDS } from "./fal-media.ts";
import { falResults } from "./fal-results.ts";
import { FalSchemaModels } from "./fal-schema-models.ts";
import { FAL_SEARCH_URL, falHeaders } from "./fal-search.ts";
import { jobFailure } from "./job-failure.ts";
import { stopWithCaller } from "./stop-with-caller.ts";

/** These get the key, besides the provider's own host. */
const FAL_HOSTS = /^(?:.+\.)?fal\.(?:ai|run)$/;
const POLL_MS = 1000;
const VIDEO_POLL_MS = 3000;

interface FalOptions {
  readonly pollMs?: number;
}

/** fal's queue, where all kinds of models make pictures, clips and sounds. */
export function createFal(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  options: FalOptions = {},
): ImageAdapter {
  // Made once for each adapter, so that the schemas read for a listing or a job are there for the
  // next one.
  const pictures = new FalImageModels(instance, deps);
  const clips = new FalSchemaModels(instance, deps, FAL_CLIPS);
  const sounds = new FalSchemaModels(instance, deps, FAL_SOUNDS);
  const bodyOf = (request: ImageRequest) => {
    // Sound before clip before picture, the same order as in `falResults`. The two must agree, or
    // a result would be read as another kind than was asked for.
    if (request.audio) return sounds.input(request);
    return request.video ? clips.input(request) : pictures.input(request);
  };
  return {
    type: "fal",
    listModels: (signal) => {
      if (instance.preset === "fal-video") return clips.list(signal);
      if (instance.preset === "fal-audio") return sounds.list(signal);
      return pictures.list(signal);
    },
    health: (signal) =>
      probe(deps, instance, `${FAL_SEARCH_URL}?limit=1`, falHeaders(instance), signal),
    generate: (request) =>
      guardImages(request, instance, () => generate(instance, deps, request, bodyOf, options)),
  };
}

/**
 * The pause between looks defaults by the request: three seconds for a clip, one for the rest. A
 * given `pollMs` replaces both.
 */
async function* generate(
  instance: ImageInstance,
  deps: ImageAdapterDeps,
  request: ImageRequest,
  bodyOf: (request: ImageRequest) => Promise<object>,
  { pollMs = request.video ? VIDEO_POLL_MS : POLL_MS }: FalOptions,
): AsyncGenerator<ImageEvent, void, undefined> {
  const { model, signal } = request;
  const headers = falHeaders(instance);
  const body = await bodyOf(request);
  // Encoded piece by piece, as the slashes of an id such as `fal-ai/flux/schnell` are part of the
  // path.
  const path = model.split("/").map(encodeURIComponent).join("/");
  const response = await deps.fetch(`${instance.baseUrl}/${path}`, {
    method: "POST",
    headers,
    body: JSON.stringify(body),
    signal,
  });
  if (!response.ok) {
    yield await failureOf(instance, response);
    return;
  }
  const job = rec(await response.json());
  const [statusUrl, resultUrl, stopUrl] = [job.status_url, job.response_url, job.cancel_url].map(
    str,
  );
  // The address for stopping may be missing: the job then runs as usual, but can't be ended at the
  // service.
  if (!statusUrl || !resultUrl) {
    yield noImage(instance, "its answer had no queue addresses");
    return;
  }
  // All three get the headers with the key, so they are checked before the first look. The pattern
  // takes `fal.run` and its subdomains, but not a host that merely ends in those letters, as a dot
  // has to come before them.
  for (const url of [statusUrl, resultUrl, stopUrl]) {
    if (url) assertOwnHost(instance, url, FAL_HOSTS);
  }
  const paid = new PaidJob(instance, deps, { headers, signal });
  const events = followJob(paid, {
    url: statusUrl,
    pauseMs: () => pollMs,
    async *read(state) {
      // A job can be `COMPLETED` and still carry an error. Its result is fetched only when it has
      // none.
      if (state.status !== "COMPLETED" || str(state.error)) {
        yield stateEvent(instance, state);
        return;
      }
      yield* await paid.result(resultUrl, async (answer) =>
        answer.ok
          ? falResults(instance, request, rec(await answer.json()))
          : [await failureOf(instance, answer)],
      );
    },
  });
  // The stop request gets a signal of its own, because the caller's has been aborted by then and
  // would end the request before it was sent.
  yield* stopWithCaller(events, signal, async (soon) => {
    if (stopUrl) await deps.fetch(stopUrl, { method: "PUT", headers, signal: soon });
  });
}

function stateEvent(instance: ImageInstance, state: Readonly<Record<string, unknown>>): ImageEvent {
  // Undefined when no position was sent, which is kept apart from 0, the head of the queue.
  const ahead = num(state.queue_position);
  switch (state.status) {
    case "IN_QUEUE":
      return ahead === undefined ? { type: "loading" } : { type: "queued", ahead };
    case "IN_PROGRESS":
      return { type: "progress" };
    case "COMPLETED":
      return failedJob(instance, str(state.error) ?? "", str(state.error_type) ?? "");
    default:
      return noImage(instance, "its status made no sense");
  }
}

function failedJob(instance: ImageInstance, error: string, type: string): ImageFinish {
  // The type counts here as well as the message: `content_policy_violation` tells of a refusal
  // even where the message doesn't.
  if (soundsRefused(`${type} ${error}`)) return refusal(instance, error);
  // Whether to try again is read from the type alone, so a message that happens to mention a
  // timeout changes nothing.
  return jobFailure(instance, error, /timeout|runner|disconnected/i.test(type));
}
