/*
 * Follows one submitted job until it ends, yielding events on the way and returning either its
 * pictures or an error. The main loop waits for a socket message or for a timer. A message goes
 * through the job's watch, while silence leads to a look at the queue and, once the job has left
 * it, at the history. Both ways feed the same watch, so outputs learned from either count. The
 * time of last contact decides whether a failed request is swallowed or ends the job. Without a
 * socket, or after its loss, the timer alone drives the loop.
 */
import type { MessageError } from "@velmora/protocol/messages";
import { parseJson, rec, str } from "../../loose-values.ts";
import { unlessAborted } from "../../unless-aborted.ts";
import type { ImageEvent, ImageInstance } from "../media-adapter.ts";
import type { MediaSocket } from "../requests/media-socket.ts";
import type { ComfyClient, ComfyFile } from "./comfy-client.ts";
import { stalledError, vanishedError } from "./comfy-errors.ts";
import type { ComfyPlan } from "./comfy-graph.ts";
import { JobWatch, type Verdict } from "./job-watch.ts";
import { decodeFrame } from "./preview-frame.ts";

export interface ComfyTiming {
  /** With a socket, the queue is looked at after so much silence. */
  readonly silenceMs: number;
  /** Without one, so often. */
  readonly pollMs: number;
  /** A server that hasn't answered for so long is lost. */
  readonly lostMs: number;
  /** A job that is next in line while nothing runs is given up after so long. */
  readonly stallMs: number;
  readonly connectMs: number;
  /**
   * Applies to one queue or history request, not to the job as a whole.
   */
  readonly requestMs: number;
}

export const TIMING: ComfyTiming = {
  silenceMs: 10_000,
  pollMs: 1_500,
  lostMs: 120_000,
  stallMs: 60_000,
  connectMs: 5_000,
  requestMs: 15_000,
};

export interface SubmittedJob {
  readonly instance: ImageInstance;
  readonly client: Pick<ComfyClient, "queue" | "history">;
  readonly promptId: string;
  readonly plan: ComfyPlan;
  readonly socket: MediaSocket | undefined;
  readonly timing: ComfyTiming;
  readonly signal: AbortSignal;
  /**
   * Measures lost contact, stalls and remaining time. The waits between looks run on real timers
   * regardless.
   */
  readonly now?: () => number;
}

export type JobOutcome =
  | { readonly images: readonly ComfyFile[]; readonly error?: undefined }
  | {
      readonly error: MessageError;
      /** The server never began with it. */
      readonly stillQueued?: boolean;
    };

type Events = AsyncGenerator<ImageEvent, JobOutcome, undefined>;

/** Tells how a job gets on until it ends. Fails when the signal fires or the server is lost. */
export const followJob = (job: SubmittedJob): Events => new JobFollower(job).run();

class JobFollower {
  readonly #job: SubmittedJob;
  readonly #now: () => number;
  readonly #watch: JobWatch;
  /**
   * Undefined without a socket and after it has ended or failed, which switches the loop to
   * polling.
   */
  #messages: AsyncIterator<string | Uint8Array> | undefined;
  /**
   * Starts at construction, so a server that never answers still gets the full lostMs. Readable
   * text messages and answered queue requests move it; binary previews don't.
   */
  #lastContact: number;
  /**
   * When the job was first seen at the head of the queue with nothing running. A look that finds
   * anything else clears it, but a failed request leaves it as it is.
   */
  #unattendedSince: number | undefined;

  constructor(job: SubmittedJob) {
    const { instance, promptId, plan, socket, now = Date.now } = job;
    this.#job = job;
    this.#now = now;
    this.#watch = new JobWatch(instance, promptId, plan, now);
    this.#messages = socket?.[Symbol.asyncIterator]();
    this.#lastContact = now();
  }

  async *run(): Events {
    const { signal, timing } = this.#job;
    let next: Promise<IteratorResult<string | Uint8Array>> | undefined;
    for (;;) {
      // One read stays outstanding for as long as nothing comes.
      next ??= this.#messages?.next();
      let message: Awaited<typeof next>;
      try {
        message = await nextOrTick(next, next ? timing.silenceMs : timing.pollMs, signal);
      } catch (failure) {
        // Only the job's own signal ends the loop here. Any other failure is the socket's: message
        // stays undefined, so the queue is looked at right away and polling goes on from there.
        if (signal.aborted) throw failure;
        this.#messages = undefined;
        next = undefined;
      }
      if (message === undefined) {
        const outcome = yield* this.#look();
        if (outcome) return outcome;
        continue;
      }
      // This read is used up. If it were kept, the next round would get the same message again.
      next = undefined;
      if (message.done) {
        this.#messages = undefined;
        continue;
      }
      const ended = yield* this.#read(message.value);
      // A tolerated failure gives no outcome, so the loop goes on and a later look at the queue
      // and history can still settle the job.
      const outcome = ended && (await this.#finish(ended).catch(this.#tolerate));
      if (outcome) return outcome;
    }
  }

  *#read(message: string | Uint8Array): Generator<ImageEvent, Verdict | undefined> {
    if (typeof message !== "string") {
      const frame = decodeFrame(message);
      // A frame that names no job is taken as this one's; one that names another is dropped.
      if (frame && (frame.promptId ?? this.#job.promptId) === this.#job.promptId) {
        yield { type: "preview", mime: frame.mime, data: frame.data };
      }
      return undefined;
    }
    const parsed = parseJson(message);
    if (parsed === undefined) return undefined;
    this.#lastContact = this.#now();
    const { type, data } = rec(parsed);
    const { events, ended } = this.#watch.read(str(type) ?? "", rec(data));
    yield* events;
    return ended;
  }

  async *#look(): AsyncGenerator<ImageEvent, JobOutcome | undefined, undefined> {
    try {
      return yield* this.#lookAtQueue();
    } catch (failure) {
      return this.#tolerate(failure);
    }
  }

  /** A failed request tells nothing, until the server has been silent for too long. */
  readonly #tolerate = (failure: unknown): undefined => {
    const { signal, timing } = this.#job;
    // With lostMs at 120000, a failure 90 seconds after the last contact is swallowed and one
    // after 121 seconds is thrown. An abort is passed on at once.
    if (signal.aborted || this.#now() - this.#lastContact > timing.lostMs) throw failure;
  };

  async *#lookAtQueue(): AsyncGenerator<ImageEvent, JobOutcome | undefined, undefined> {
    const { instance, client, promptId, timing } = this.#job;
    const { running, pending } = await client.queue(this.#limit());
    this.#lastContact = this.#now();
    const place = pending.indexOf(promptId);
    if (place === 0 && running.length === 0) {
      // The first such look only starts the clock, so giving up takes at least two looks more than
      // stallMs apart.
      this.#unattendedSince ??= this.#now();
      if (this.#now() - this.#unattendedSince > timing.stallMs) {
        return { error: stalledError(instance), stillQueued: true };
      }
    } else {
      this.#unattendedSince = undefined;
    }
    if (place >= 0) {
      // With one job running and this one third in line (place 2), three are ahead.
      yield { type: "queued", ahead: running.length + place };
      return undefined;
    }
    if (running.includes(promptId)) {
      // The socket tells more than that the job is still alive.
      if (!this.#messages) yield { type: "progress" };
      return undefined;
    }
    // Neither waiting nor running means that the job has ended or is gone, and only the history
    // can tell which.
    const record = await client.history(promptId, this.#limit());
    if (!record) return { error: vanishedError(instance) };
    return this.#finish(this.#watch.readHistory(record));
  }

  async #finish(verdict: Verdict): Promise<JobOutcome> {
    if (verdict !== "done") return { error: verdict };
    // The end may be announced without any output having been seen, so the history is asked before
    // the pictures are handed over. The list can still be empty.
    if (!this.#watch.hasOutputs) {
      const record = await this.#job.client.history(this.#job.promptId, this.#limit());
      if (record) this.#watch.readHistory(record);
    }
    return { images: this.#watch.images };
  }

  #limit(): AbortSignal {
    const { signal, timing } = this.#job;
    // The timeout leaves the job's own signal untouched, which lets a slow request count as a
    // failed one instead of a stopped job.
    return AbortSignal.any([signal, AbortSignal.timeout(timing.requestMs)]);
  }
}

/** Undefined when nothing has come after so long. What is awaited can be awaited again then. */
async function nextOrTick<Message>(
  next: Promise<Message> | undefined,
  ms: number,
  signal: AbortSignal,
): Promise<Message | undefined> {
  const { promise: tick, resolve } = Promise.withResolvers<undefined>();
  const timer = setTimeout(resolve, ms, undefined).unref();
  try {
    // The race doesn't cancel the read that loses, so the caller can pass the same promise in
    // again.
    return await unlessAborted(next ? Promise.race([next, tick]) : tick, signal);
  } finally {
    // Without this, each message that arrives early would leave a timer running for the rest of
    // its wait.
    clearTimeout(timer);
  }
}
