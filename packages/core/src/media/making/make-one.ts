/*
 * Runs one video or audio job from the wait for its server to the stored file. `makeOne` takes a
 * turn at the server, and inside it `run` starts the adapter under `watchJob`, while `collect`
 * reads the events and passes progress to the reporter. What comes back is counted against the
 * reservation, stored, shown and recorded as usage, in that order. If there is no result, `run`
 * turns the way the job ended into an error.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { refusalIsFinal } from "@velmora/protocol/tool-texts";
import type { Clock } from "../../clock.ts";
import type { ImageEvent, ImageFinish, ImageRequest, MediaResult } from "../media-adapter.ts";
import type { ResolvedImageModel } from "../registry/resolved-image-model.ts";
import { ImageCallError } from "./image-call-error.ts";
import type { MediaDeps } from "./maker-deps.ts";
import type { Reservation } from "./media-limits.ts";
import type { ProgressReporter } from "./progress-reporter.ts";
import { reportEvent } from "./report-event.ts";
import { inServerTurn } from "./server-turn.ts";
import { watchJob } from "./watch-job.ts";

type Kind = "video" | "audio";

export interface OneJob<Type extends Kind> {
  readonly model: ResolvedImageModel;
  /** What its kind needs; the rest is the same for all. */
  readonly request: Pick<ImageRequest, "prompt" | "signal"> & Partial<ImageRequest>;
  readonly reporter: ProgressReporter;
  readonly sessionId: string;
  /**
   * Only the count is set here; ending the reservation is left to whoever made it.
   */
  readonly reservation: Pick<Reservation, "made">;
  /** When it was asked for. */
  readonly start: number;
  /** Keeps what was made, which took so long. */
  readonly store: (made: MadeOne<Type>, durationMs: number) => Promise<GeneratedImageMeta>;
  /**
   * Also called when storing failed, then with little more than the time and the cost.
   */
  readonly recordUsage: (made: Partial<GeneratedImageMeta>) => void;
}

export interface MadeOne<Type extends Kind> {
  readonly result: Extract<MediaResult, { type: Type }>;
  /** As the service told it. */
  readonly costUsd: number | undefined;
}

/**
 * `noun` and `asked` are words for error messages. The rest goes to `watchJob` as it is, so a key
 * added here ends up there too unless `run` takes it out.
 */
const KINDS = {
  video: { noun: "video", asked: "prompt", idleMs: 15 * 60_000, totalMs: 60 * 60_000 },
  audio: { noun: "sound", asked: "request", idleMs: 10 * 60_000, totalMs: 30 * 60_000 },
} as const;

/**
 * Has a model make one clip or sound, once its server has room for the job, and keeps it. Fails with
 * an `ImageCallError` when none came back, and with the person's stop.
 */
export async function makeOne<Type extends Kind>(
  { registry, clock }: Pick<MediaDeps, "registry"> & { readonly clock: Clock },
  type: Type,
  job: OneJob<Type>,
): Promise<GeneratedImageMeta> {
  const { request, reporter, reservation, start, store, recordUsage } = job;
  const { signal } = request;
  // The signal sits inside the request, so it is lifted to the top level for the wait.
  return inServerTurn({ registry }, clock, { ...job, signal }, async () => {
    const made = await run(type, job);
    // Comes before storing, so what the service made counts towards the turn's limit even if it
    // can't be kept.
    reservation.made(1);
    reporter.tell({ phase: "finishing" });
    // Counts from when it was asked for, so the wait for the server's turn is included.
    const durationMs = clock.now() - start;
    const kept = await store(made, durationMs).catch((cause: unknown) => {
      // It is paid for all the same.
      const { seconds } = request.video ?? request.audio ?? {};
      // There is no stored item to read the length from, so the requested seconds are recorded.
      recordUsage({ durationMs, costUsd: made.costUsd, seconds });
      throw cause;
    });
    reporter.tell({ images: [kept] });
    recordUsage(kept);
    return kept;
  });
}

async function run<Type extends Kind>(
  type: Type,
  { model, request, reporter }: OneJob<Type>,
): Promise<MadeOne<Type>> {
  const { adapter, config, info } = model;
  const { noun, asked, ...limits } = KINDS[type];
  const { signal } = request;
  // The request is spread after the defaults so that it can override them, and the signal comes
  // last: otherwise the request's own would replace the one that `watchJob` hands in.
  const start = (limited: AbortSignal) =>
    adapter.generate({
      model: info.modelId,
      count: 1,
      quality: "standard",
      references: [],
      tuning: {},
      loras: [],
      capabilities: info.capabilities,
      ...request,
      signal: limited,
    });
  const events = watchJob(start, { signal, providerName: config.name, ...limits });
  const { result, costUsd, finish } = await collect(type, events, reporter);
  // Checked before the result, so a clip that arrives together with the person's stop isn't kept.
  // The spare error is for an adapter that reports an abort while the signal has no reason.
  if (signal.aborted || finish?.reason === "aborted") throw signal.reason ?? new Error("Stopped.");
  // A result counts even if the stream then ended with an error or without a finish.
  if (result) return { result, costUsd };
  if (!finish) throw new ImageCallError(`${config.name} stopped without an answer.`);
  const message = "error" in finish ? finish.error.message : "";
  // A refusal gets an extra sentence about the prompt or request; other failures carry only the
  // service's message or a general one.
  if (finish.reason === "refused") {
    throw new ImageCallError((message || `${config.name} refused this.`) + refusalIsFinal(asked));
  }
  throw new ImageCallError(message || `${config.name} made no ${noun}.`);
}

async function collect<Type extends Kind>(
  type: Type,
  events: AsyncIterable<ImageEvent>,
  reporter: ProgressReporter,
): Promise<Partial<MadeOne<Type>> & { readonly finish?: ImageFinish }> {
  const isResult = (event: ImageEvent): event is Extract<MediaResult, { type: Type }> =>
    event.type === type;
  let result: Extract<MediaResult, { type: Type }> | undefined;
  let costUsd: number | undefined;
  for await (const event of events) {
    // Leaves the loop at once, so events after the finish are never read.
    if (event.type === "finish") return { result, costUsd, finish: event };
    // The latest cost wins, and a usage event without one keeps the earlier figure. Of several
    // results, the first is kept.
    if (event.type === "usage") costUsd = event.costUsd ?? costUsd;
    else if (isResult(event)) result ??= event;
    // A sound has nothing to see.
    else if (type === "video" || event.type !== "preview") await reportEvent(event, reporter);
  }
  // The stream ended without a finish event, which `run` reports as no answer if there is no
  // result either.
  return { result, costUsd };
}
