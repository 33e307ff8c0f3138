import type { MessageError } from "@velmora/protocol/messages";
import {
  exceptionError,
  httpError,
  isAbortError,
  ProviderHttpError,
} from "../../providers/provider-errors.ts";
import type { ImageAdapterDeps, ImageInstance } from "../media-adapter.ts";
import { waitFor } from "./wait-for.ts";

/** In a row. */
const MAX_FAILURES = 5;
/** A service knows at once how a job gets on: an answer that takes longer was lost. */
const LOOK_MS = 60_000;
const PAUSE_MS = 1000;

export interface JobAccess {
  readonly headers: Readonly<Record<string, string>>;
  readonly signal: AbortSignal;
  /** Before a file is asked for again. */
  readonly pauseMs?: number | undefined;
}

/**
 * What is asked of a service once it has taken a job on. The job is paid for: a busy moment or a
 * lost connection doesn't end it, and what does is no reason to have it done, and paid, once more.
 */
export class PaidJob {
  readonly instance: ImageInstance;
  readonly signal: AbortSignal;
  readonly #fetch: ImageAdapterDeps["fetch"];
  readonly #headers: Readonly<Record<string, string>>;
  readonly #pauseMs: number;
  #failures = 0;

  constructor(
    instance: ImageInstance,
    { fetch }: Pick<ImageAdapterDeps, "fetch">,
    { headers, signal, pauseMs = PAUSE_MS }: JobAccess,
  ) {
    this.instance = instance;
    this.signal = signal;
    this.#fetch = fetch;
    this.#headers = headers;
    this.#pauseMs = pauseMs;
  }

  /** Undefined when there was no answer this time. One with a failed status is the job's end. */
  look(url: string): Promise<Response | undefined> {
    return this.#attempt(async () => {
      const signal = AbortSignal.any([this.signal, AbortSignal.timeout(LOOK_MS)]);
      const answer = await this.#ask(url, signal);
      // Read here, since the connection can also break in the middle.
      return new Response((await answer.text()) || null, answer);
    });
  }

  /** Reads what the job has made, until the whole of it has come. */
  async result<Result extends object>(
    url: string,
    read: (answer: Response) => Promise<Result>,
  ): Promise<Result> {
    for (;;) {
      const result = await this.#attempt(async () => read(await this.#ask(url, this.signal)));
      if (result) return result;
      await waitFor(this.#pauseMs, this.signal);
    }
  }

  async #ask(url: string, signal: AbortSignal): Promise<Response> {
    const answer = await this.#fetch(url, { headers: this.#headers, signal });
    if (answer.status !== 429 && answer.status < 500) return answer;
    throw new ProviderHttpError(await httpError(answer, this.instance));
  }

  /** Undefined after a failure that may pass. */
  async #attempt<Result>(work: () => Promise<Result>): Promise<Result | undefined> {
    try {
      const result = await work();
      this.#failures = 0;
      return result;
    } catch (failure) {
      this.signal.throwIfAborted();
      this.#failures += 1;
      if (mayPass(failure) && this.#failures <= MAX_FAILURES) return undefined;
      throw new ProviderHttpError({ ...this.#errorOf(failure), retryable: false });
    }
  }

  #errorOf(failure: unknown): MessageError {
    return failure instanceof ProviderHttpError
      ? failure.error
      : exceptionError(failure, this.instance);
  }
}

/** Every failure of the network is a `TypeError`. */
const mayPass = (failure: unknown) =>
  failure instanceof ProviderHttpError || failure instanceof TypeError || isAbortError(failure);
