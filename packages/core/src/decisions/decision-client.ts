/*
 * Puts questions to a decision model over HTTP and turns the reply into a result or a failure
 * worded for people. A call waits for its place in the server's queue if there is one, gets its
 * credentials, loads the model where the target has a load address, and then sends the questions
 * in the server's format. The client remembers which format an address answered in and which
 * models it loaded, so later calls skip those steps.
 */
import type {
  DecideInput,
  DecideResult,
  DecisionQuestion,
  DecisionServiceType,
} from "@velmora/protocol/decisions";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import type { Clock } from "../clock.ts";
import type { HttpFetch } from "../http/follow-redirects.ts";
import { networkFailure } from "../http/network-code.ts";
import { messageOf } from "../message-of.ts";
import type { QueuePriority } from "../providers/model-adapter.ts";
import { redact } from "../providers/redact.ts";
import type { ProviderRegistry } from "../providers/registry/provider-registry.ts";
import { unlessAborted } from "../unless-aborted.ts";
import { accessHeaders, type DecisionAccess } from "./decision-access.ts";
import { DecisionError } from "./decision-error.ts";
import type { DecisionOwner, DecisionTarget } from "./decision-target.ts";
import { parseDecision } from "./parse-decision.ts";
import { type Answered, errorText, readReply } from "./read-reply.ts";
import { endpointOf, requestBody } from "./request-body.ts";

const LOAD_MS = 60_000;

export interface DecisionClientDeps {
  readonly fetch: HttpFetch;
  readonly credentials: (owner: DecisionOwner) => Promise<DecisionAccess>;
  /** The queue of a text provider's server. */
  readonly queue: ProviderRegistry["queueOf"];
  readonly scheduler: Pick<ProviderRegistry["scheduler"], "hold">;
  readonly clock: Pick<Clock, "now" | "timeout">;
}

export interface DecisionCall {
  readonly state: DecideInput["state"];
  readonly questions: readonly DecisionQuestion[];
  readonly priority: QueuePriority;
  readonly signal: AbortSignal;
}

/**
 * What one call carries through the private methods. #postLoad passes on a copy with a signal of
 * its own.
 */
interface OpenCall extends DecisionCall {
  readonly target: DecisionTarget;
  readonly access: DecisionAccess;
}

/** Asks decision models, each in the format that its server answers. */
export class DecisionClient {
  readonly #deps: DecisionClientDeps;
  /** What servers of unknown format answered in, by their address. */
  readonly #formats = new Map<string, DecisionServiceType>();
  /** The models that were loaded from here. */
  readonly #loaded = new Set<string>();
  readonly #loads = new KeyedQueue<string>();

  constructor(deps: DecisionClientDeps) {
    this.#deps = deps;
  }

  /** @param access takes the place of what the settings say */
  async ask(
    target: DecisionTarget,
    call: DecisionCall,
    access?: DecisionAccess,
  ): Promise<DecideResult> {
    // The place is taken before the credentials are fetched, and given back in the finally block,
    // so a failure in any later step doesn't keep the server occupied.
    const release = await this.#slot(target, call);
    try {
      const own = access ?? (await this.#deps.credentials(target.owner));
      return await this.#ask({ ...call, target, access: own });
    } finally {
      release();
    }
  }

  /** A local server has one GPU, which conversations use as well. */
  async #slot({ owner, source, model }: DecisionTarget, { signal, priority }: DecisionCall) {
    const { queue, scheduler } = this.#deps;
    // Decision services, remote providers and owners without a queue get no place to wait for,
    // only a release that does nothing.
    const place = owner.kind === "text" && source.local ? queue(owner.id) : null;
    if (!place) return () => {};
    try {
      return await scheduler.hold(place.server, place.limits, model, signal, { priority });
    } catch {
      throw tooLate(source.label);
    }
  }

  async #ask(call: OpenCall): Promise<DecideResult> {
    const { target, questions } = call;
    const { label, provider } = target.source;
    const { now } = this.#deps.clock;
    if (target.load) await this.#load(target.load, call);
    let asked = await this.#negotiate(call);
    // A server can drop a model that still counts as loaded here. The key has to go first, or
    // #load would return without a request. This happens once per call: a second unloaded reply
    // ends in the error below.
    if (asked.reply.type === "unloaded" && target.load) {
      this.#loaded.delete(modelKey(target));
      await this.#load(target.load, call);
      asked = await this.#negotiate(call);
    }
    const { reply, dialect, at } = asked;
    switch (reply.type) {
      case "answer": {
        const { model = target.model, ...decision } = parseDecision(reply.body, questions, dialect);
        // The time runs from the request that brought the answer, so waiting in the queue, loading
        // and an attempt in the wrong format aren't part of it.
        return { ...decision, source: target.source, model, ms: now() - at };
      }
      case "unknown": {
        const words = reply.words ? ` (“${reply.words}”)` : "";
        const needs =
          "It needs a version with decision models: Ollama 0.35 or later, a current LM Studio or llama.cpp server.";
        throw failed(`${provider} doesn’t answer decision requests${words}. ${needs}`);
      }
      case "unloaded":
        throw failed(
          `${label} isn’t loaded in ${provider}: load it there, or let Velmora find it again (Settings › Admin › Decision models).`,
        );
      case "failed":
        throw failed(reply.message);
    }
  }

  async #negotiate(call: OpenCall) {
    const { dialect, root } = call.target;
    if (dialect !== "auto") return this.#send(call, dialect);
    const known = this.#formats.get(root);
    // An address without a known format is asked in systemone first, and in openai-decisions only
    // if that reply is unknown. If both are unknown, the first reply is kept, and its words go
    // into the error.
    let asked = await this.#send(call, known ?? "systemone");
    if (asked.reply.type === "unknown" && !known) {
      const other = await this.#send(call, "openai-decisions");
      if (other.reply.type !== "unknown") asked = other;
    }
    // Only an answer settles the format. After a failed or unloaded reply the address stays
    // undecided, and the next call starts with systemone again.
    if (asked.reply.type === "answer") this.#formats.set(root, asked.dialect);
    return asked;
  }

  async #send(call: OpenCall, dialect: DecisionServiceType) {
    const { target, access, state, questions, signal } = call;
    const at = this.#deps.clock.now();
    const body = requestBody(target, dialect, state, questions);
    const answer = await this.#post(endpointOf(target.root, dialect), body, call).catch((error) => {
      // An abort makes the request fail too, so the signal is looked at first. Otherwise a late
      // answer would be told as a server that can't be reached.
      throw signal.aborted ? tooLate(target.source.label) : unreachable(call, error);
    });
    return { reply: readReply(answer, target, access), dialect, at };
  }

  /** Loads the model once; several at once would make the server hold it several times. */
  async #load(url: string, call: OpenCall): Promise<void> {
    const { target, signal } = call;
    const key = modelKey(target);
    const stillLoading = () =>
      failed(`${target.source.label} is still loading in ${target.source.provider}.`);
    // A caller whose time is already up doesn't start a load.
    if (signal.aborted) throw stillLoading();
    const loading = this.#loads.run(key, async () => {
      // The check belongs inside the queued run: a caller that waited behind another's load finds
      // the key here and sends nothing.
      if (this.#loaded.has(key)) return;
      await this.#postLoad(url, call);
      // Reached only after a successful load, so a failed one is tried again by the next call.
      this.#loaded.add(key);
    });
    // A caller stops waiting when its own signal aborts, even if the load in progress was started
    // by another call.
    await unlessAborted(loading, signal).catch((error) => {
      throw signal.aborted ? stillLoading() : error;
    });
  }

  async #postLoad(url: string, call: OpenCall): Promise<void> {
    const { target } = call;
    const { label, provider } = target.source;
    // The load ends with the caller's abort or after 60 seconds, whichever comes first.
    const signal = AbortSignal.any([call.signal, this.#deps.clock.timeout(LOAD_MS)]);
    const body = { model: target.model };
    const answer = await this.#post(url, body, { ...call, signal }).catch((error) => {
      throw unreachable(call, error);
    });
    if (answer.status >= 200 && answer.status < 300) return;
    const words = errorText(answer.text, call.access);
    const why = words ? `: ${words}.` : ` (${answer.status}).`;
    throw failed(`${provider} couldn’t load ${label}${why}`);
  }

  async #post(url: string, body: object, { access, signal }: OpenCall): Promise<Answered> {
    const response = await this.#deps.fetch(url, {
      method: "POST",
      headers: accessHeaders(access),
      body: JSON.stringify(body),
      signal,
    });
    // A failed status doesn't throw here, because #postLoad still needs the body for the server's
    // own words.
    return { status: response.status, text: await response.text() };
  }
}

/**
 * The address is part of the key, so a model loaded on one server doesn't count as loaded on
 * another that has the same name for it.
 */
const modelKey = ({ root, model }: DecisionTarget) => `${root}|${model}`;

const failed = (message: string) => new DecisionError("failed", message);

const tooLate = (label: string) => failed(`${label} didn’t answer in time.`);

/** A key that can't be sent stands in the failure itself. */
function unreachable({ target, access }: OpenCall, error: unknown): DecisionError {
  const reason = networkFailure(error) ?? redact(messageOf(error), access);
  return failed(`${target.source.provider} couldn’t be reached: ${reason}`);
}
