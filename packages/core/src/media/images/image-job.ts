/*
 * Runs a picture request to its end and gathers the adapter's events into one outcome. Each
 * attempt goes through watchJob, which gets the time limits, and then through collect, which sorts
 * the events into pictures, usage and the finish while the reporter hears of progress. A failure
 * that may pass leads to another attempt after a pause, as long as no picture came and the server
 * isn't a local one.
 */
import type { Clock } from "../../clock.ts";
import { isLocalServer } from "../../providers/model-server.ts";
import type { ProgressReporter } from "../making/progress-reporter.ts";
import { reportEvent } from "../making/report-event.ts";
import { watchJob } from "../making/watch-job.ts";
import type { ImageEvent, ImageFinish, ImageRequest, MediaResult } from "../media-adapter.ts";
import type { ResolvedImageModel } from "../registry/resolved-image-model.ts";

/** What services charged, as far as they told. */
export type ImageUsage = Omit<Extract<ImageEvent, { type: "usage" }>, "type">;
export type ImageResult = Extract<MediaResult, { type: "image" }>;

export interface ImageOutcome {
  readonly images: readonly ImageResult[];
  readonly finish: ImageFinish;
  readonly usage: ImageUsage;
}

const IDLE_MS = 15 * 60_000;
const TOTAL_MS = 60 * 60_000;
/**
 * The length of this list sets the number of retries: two pauses, so three attempts at most.
 */
const RETRY_DELAYS_MS = [2000, 6000];

/** Has a model make pictures. Hosted services are asked again when they fail for the moment. */
export async function runImageJob(
  { adapter, config }: Pick<ResolvedImageModel, "adapter" | "config">,
  request: ImageRequest,
  reporter: ProgressReporter,
  clock: Pick<Clock, "sleep">,
): Promise<ImageOutcome> {
  const { signal } = request;
  const watch = { signal, providerName: config.name, idleMs: IDLE_MS, totalMs: TOTAL_MS };
  // Lives outside the loop, so what a failed attempt reported is still part of the outcome.
  let usage: ImageUsage = {};
  for (let retry = 0; ; retry += 1) {
    // The adapter gets the signal that watchJob hands in, not the caller's own, so that a time
    // limit can stop it too.
    const events = watchJob((limited) => adapter.generate({ ...request, signal: limited }), watch);
    const { images, finish, ...attempt } = await collect(events, config.name, reporter);
    usage = { ...usage, ...attempt.usage };
    // Undefined once the pauses are used up, at retry 2, which ends the loop below.
    const delay = RETRY_DELAYS_MS[retry];
    const isPassing = finish.reason === "error" && finish.error.retryable === true;
    // A new attempt starts with an empty list of pictures, so retrying after some had come would
    // lose them.
    const mayRetry = isPassing && images.length === 0 && !isLocalServer(config.baseUrl);
    // The last attempt's finish is returned as it is, so a failure reaches the caller as a value
    // and not as a throw.
    if (!mayRetry || delay === undefined || signal.aborted) return { images, finish, usage };
    // Takes the signal, so the pause belongs to the job that can be stopped.
    await clock.sleep(delay, signal);
  }
}

async function collect(
  events: AsyncIterable<ImageEvent>,
  providerName: string,
  reporter: ProgressReporter,
): Promise<ImageOutcome> {
  const images: ImageResult[] = [];
  let usage: ImageUsage = {};
  for await (const event of events) {
    // Returning here also closes the stream, so nothing after the finish event is read.
    if (event.type === "finish") return { images, finish: event, usage };
    if (event.type === "usage") {
      // Takes the type off, so that just the figures are merged; a later report replaces figures
      // of the same name.
      const { type: _, ...reported } = event;
      usage = { ...usage, ...reported };
    } else if (event.type === "image") {
      images.push(event);
      reporter.tell({ phase: "finishing" });
    } else {
      await reportEvent(event, reporter);
    }
  }
  // The stream ended without a finish event. It counts as passing, so the job may ask again, and
  // pictures that did arrive are still returned.
  const error = {
    code: "stream_truncated",
    message: `${providerName} stopped without an answer.`,
    retryable: true,
  };
  return { images, finish: { type: "finish", reason: "error", error }, usage };
}
