/*
 * Runs the model requests that a share's recipient sends and streams the replies back within the
 * share's limits. `run` registers an abort controller under the request's id, has the request
 * admitted, then streams it; the stream's cleanup writes tokens, cost and request count into the
 * share record. The next admission reads that same record, which is how use so far limits what may
 * still run. Refusals are thrown and reach the recipient as a closing `finish` event, with the
 * sharer's address taken out.
 */
import type { MessageError, Usage } from "@velmora/protocol/messages";
import type { ModelInfo } from "@velmora/protocol/models";
import type { Price } from "@velmora/protocol/settings";
import type { Clock } from "../../clock.ts";
import { rec } from "../../loose-values.ts";
import { messageOf } from "../../message-of.ts";
import { writtenChars } from "../../providers/guard-stream.ts";
import { costOf } from "../../providers/known-models/token-prices.ts";
import type { ChatRequest, ModelAdapter, StreamEvent } from "../../providers/model-adapter.ts";
import { fromPeerRequest } from "../peer-lane/from-peer-request.ts";
import {
  estimatedUsage,
  type LentRequest,
  LentRequestError,
  readLentRequest,
  toldToRecipient,
} from "./lent-request.ts";
import { SHARE_PARALLEL, SHARE_REQUESTS_PER_MINUTE } from "./share-limits.ts";
import type { ToSharer } from "./share-messages.ts";
import { type LentProvider, offeredModels, type ShareOfferDeps } from "./share-offer.ts";
import { refusalOf, type ShareRecord } from "./share-record.ts";

const MINUTE_MS = 60_000;

export interface LentRequestsDeps extends ShareOfferDeps {
  readonly adapter: (model: ModelInfo) => Promise<ModelAdapter>;
  /** How much of a plan's allowance anybody used; null where that can't be read. */
  readonly planUsedPercent: (provider: LentProvider) => Promise<number | null>;
  /** Lets the adapters read these files until the answered function is called. */
  readonly lendBlobs: (blobs: ReadonlyMap<string, Uint8Array>) => () => void;
  readonly clock: Pick<Clock, "now">;
  readonly log: (message: string) => void;
  /** The share's counts changed. */
  readonly used: () => void;
}

type Asked = Extract<ToSharer, { t: "chat" }>;
type Tell = (event: StreamEvent) => Promise<void>;

interface Admitted extends LentRequest {
  readonly model: ModelInfo;
  readonly provider: LentProvider;
}

/** The requests of one share's recipient, which run within the share's terms. */
export class LentRequests {
  readonly #share: ShareRecord;
  readonly #deps: LentRequestsDeps;
  /**
   * By request id, from before admission until `run` settles, so a request still being checked
   * already takes up a place.
   */
  readonly #running = new Map<string, AbortController>();
  /** When those of the last minute began. */
  #started: number[] = [];

  /**
   * The record is kept, not copied: `#count` changes it and admission reads it again for each
   * request.
   */
  constructor(share: ShareRecord, deps: LentRequestsDeps) {
    this.#share = share;
    this.#deps = deps;
  }

  /** Ends after the last event, which is a `finish` unless the request was cancelled. */
  async run(asked: Asked, tell: Tell): Promise<void> {
    // Those with the same id would count as one.
    if (this.#running.has(asked.id)) return;
    const stop = new AbortController();
    this.#running.set(asked.id, stop);
    // Wraps the adapter's events as well as the error built in the catch below, so both pass the
    // same filter.
    const tellRecipient: Tell = (event) => tell(this.#withoutAddress(event));
    try {
      await this.#stream(await this.#admit(asked, stop.signal), stop.signal, tellRecipient);
    } catch (failure) {
      if (stop.signal.aborted) return;
      const end = { type: "finish", reason: "error", error: errorOf(failure) } as const;
      // A recipient whom that doesn't reach sees that the connection broke.
      await tellRecipient(end).catch(() => {});
    } finally {
      // After `cancelAll` has cleared the map, a new request may hold this id; comparing
      // controllers keeps this one from removing the newcomer's entry.
      if (this.#running.get(asked.id) === stop) this.#running.delete(asked.id);
    }
  }

  /**
   * Only signals. The entry stays until `run` settles, so the id remains taken and still counts as
   * running; an unknown id does nothing.
   */
  cancel(id: string): void {
    this.#running.get(id)?.abort();
  }

  cancelAll(): void {
    for (const stop of this.#running.values()) stop.abort();
    this.#running.clear();
  }

  /**
   * Does all its waiting first, then checks and counts in one synchronous stretch. A refusal
   * thrown here comes before `#stream`, so it adds nothing to the share's counts.
   */
  async #admit(asked: Asked, signal: AbortSignal): Promise<Admitted> {
    const provider = this.#deps.provider(this.#share.providerId);
    const planRefusal = provider ? await this.#planRefusal(provider) : null;
    const models = await offeredModels(this.#deps, this.#share);
    signal.throwIfAborted();

    // Nothing waits from here on, so that requests which come together are all counted.
    const now = this.#deps.clock.now();
    // The share's own refusal goes before the plan's when both apply.
    const refusal = refusalOf(this.#share, now) ?? planRefusal;
    if (refusal) throw new LentRequestError("provider_quota", refusal);
    // A start exactly 60,000 ms ago is dropped: with one at 0 and now at 60,000, the difference is
    // no longer below the minute.
    this.#started = this.#started.filter((at) => now - at < MINUTE_MS);
    // This request is already in `#running`, hence `>`: exactly SHARE_PARALLEL may run, itself
    // included. It isn't in `#started` yet, hence `>=` there.
    if (this.#running.size > SHARE_PARALLEL || this.#started.length >= SHARE_REQUESTS_PER_MINUTE) {
      const rush = "Too many requests on this share at once. Wait a moment.";
      throw new LentRequestError("provider_busy", rush, true);
    }
    // Read from the raw request, which is parsed only after the model is known to be offered.
    const wanted = rec(asked.request).model;
    const model = models.find(({ modelId }) => modelId === wanted);
    if (!provider || !model) {
      throw new LentRequestError("model_not_found", "This share does not offer that model.");
    }
    const request = readLentRequest(asked);
    // Reached only by requests that passed every check, so refused and malformed ones don't fill
    // the minute.
    this.#started.push(now);
    return { ...request, model, provider };
  }

  /**
   * Null lets the request go on. With a limit of 80, a plan at 79.6 still runs, while one at 80 is
   * refused; a usage that can't be read is refused too.
   */
  async #planRefusal(provider: LentProvider): Promise<string | null> {
    const { maxPlanPercent } = this.#share;
    if (!maxPlanPercent) return null;
    const used = await this.#deps.planUsedPercent(provider);
    if (used === null) {
      return "The plan’s usage can’t be read right now, so its limit can’t be kept.";
    }
    if (used < maxPlanPercent) return null;
    return `The plan is ${Math.round(used)}% used; this share stops at ${maxPlanPercent}%.`;
  }

  async #stream(admitted: Admitted, signal: AbortSignal, tell: Tell): Promise<void> {
    const { model, provider, messages } = admitted;
    const takeBack = this.#deps.lendBlobs(admitted.blobs);
    // Declared outside the try so that the cleanup can count whatever was reached, even when the
    // adapter fails or the request is cancelled midway.
    let request: ChatRequest | null = null;
    let usage: Usage | null = null;
    let written = 0;
    try {
      const adapter = await this.#deps.adapter(model);
      const asked = { modelId: model.modelId, type: adapter.type };
      request = this.#within(fromPeerRequest(admitted.request, messages, asked, signal));
      for await (const event of adapter.stream(request)) {
        // A later usage event replaces an earlier one; they are not added up.
        if (event.type === "usage") usage = event.usage;
        // Counted before the abort check, so that text which arrived together with a cancel still
        // goes into the estimate.
        written += writtenChars(event);
        // Whoever cancelled has ended the request already, and an ended share tells that itself.
        if (signal.aborted) break;
        await tell(event);
        if (event.type === "finish") break;
      }
    } finally {
      takeBack();
      // The estimate stands in only where the provider told no usage and something was written.
      // Without either, `#count` still adds the request, but no tokens.
      if (request && written > 0) usage ??= estimatedUsage(request, written);
      this.#count(usage, this.#deps.price(model, provider.type));
    }
  }

  /**
   * Caps the reply at the tokens left: with 1,000 allowed and 900 used, a wish for 4,096 becomes
   * 100. Use is counted only after a request ran and can pass the maximum, so the cap never falls
   * below 1. The queue setting replaces the request's own.
   */
  #within(request: ChatRequest): ChatRequest {
    const { maxTokens, usedTokens } = this.#share;
    const left =
      maxTokens === null ? Number.POSITIVE_INFINITY : Math.max(1, maxTokens - usedTokens);
    return {
      ...request,
      maxOutputTokens: Math.min(request.maxOutputTokens, left),
      queue: { priority: "foreground" },
    };
  }

  #count(usage: Usage | null, price: Price | null): void {
    const share = this.#share;
    const now = this.#deps.clock.now();
    if (usage) {
      const { input, output, cacheRead = 0, cacheWrite = 0 } = usage;
      // Cached tokens count in full towards the token limit; a price affects only the cost.
      share.usedTokens += input + output + cacheRead + cacheWrite;
      share.usedCostUsd += price ? costOf(price, usage) : 0;
    }
    share.requests++;
    share.lastUsedAt = now;
    this.#deps.used();
    // Judged after the new counts are in, so the request that reaches the limit is the one that
    // logs it.
    const isUsedUp = share.state === "active" && refusalOf(share, now) !== null;
    if (isUsedUp) this.#deps.log(`Share ${share.id} reached its limit.`);
  }

  #withoutAddress(event: StreamEvent): StreamEvent {
    if (event.type !== "finish" || !event.error) return event;
    const { baseUrl = "" } = this.#deps.provider(this.#share.providerId) ?? {};
    return { ...event, error: toldToRecipient(event.error, baseUrl) };
  }
}

/**
 * Anything that isn't a deliberate refusal counts as a passing provider failure, which the
 * recipient may retry.
 */
function errorOf(failure: unknown): MessageError {
  if (failure instanceof LentRequestError) return failure.error;
  return { code: "provider_error", message: messageOf(failure), retryable: true };
}
