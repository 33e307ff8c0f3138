/*
 * Keeps one decision model chosen and puts questions to it, for callers that need an answer and
 * for callers that can do without. DecisionOffers lists what the servers have, #choose turns that
 * list and the settings into an id in #last, and DecisionClient does the asking. Only the id is
 * kept: #lastChosen looks it up in the present settings at each use, so a provider that is
 * switched off drops out at once. Whoever changes the settings has to call changed(), or the list
 * of offers isn't marked as outdated.
 */
import type {
  DecideInput,
  DecideResult,
  DecisionQuestion,
  DecisionServiceConfig,
  DecisionServiceTest,
  DecisionState,
  DecisionStatus,
} from "@velmora/protocol/decisions";
import type { SettingsSchema } from "@velmora/protocol/settings";
import type {
  AskOptions,
  DecideOptions,
  DecisionModels,
  ReviewComparison,
} from "../agent/tool-services.ts";
import type { Clock } from "../clock.ts";
import { Listeners } from "../listeners.ts";
import { messageOf } from "../message-of.ts";
import { unlessAborted } from "../unless-aborted.ts";
import { ComparisonLog, type ComparisonLogDeps } from "./comparison-log.ts";
import { jsonReader } from "./decision-access.ts";
import { DecisionClient, type DecisionClientDeps } from "./decision-client.ts";
import { DecisionError } from "./decision-error.ts";
import { DecisionOffers, LISTING_MS } from "./decision-offers.ts";
import { type DecisionOwners, type DecisionTarget, targetFor } from "./decision-target.ts";
import { listService } from "./list-targets.ts";
import { textOffer } from "./text-offer.ts";

/**
 * For decide and testService; callers of ask bring a limit of their own.
 */
const DECIDE_MS = 60_000;

export interface DecisionServiceDeps
  extends DecisionClientDeps,
    Pick<ComparisonLogDeps, "files" | "stateFile"> {
  /**
   * A function, because the settings are read anew at each use and never copied into the service.
   */
  readonly settings: () => DecisionOwners & Pick<SettingsSchema["decisions"], "enabled" | "source">;
  readonly clock: Clock;
  readonly log: (line: string) => void;
}

/** Finds the decision models that there are, picks the one that is asked, and asks it. */
export class DecisionService implements DecisionModels {
  readonly #deps: DecisionServiceDeps;
  readonly #offers: DecisionOffers;
  readonly #client: DecisionClient;
  readonly #comparisons: ComparisonLog;
  readonly #changes = new Listeners<void>();
  /** The id of the model that was chosen last. */
  #last: string | null = null;

  constructor(deps: DecisionServiceDeps) {
    this.#deps = deps;
    this.#client = new DecisionClient(deps);
    this.#comparisons = new ComparisonLog(deps);
    this.#offers = new DecisionOffers({
      ...deps,
      owners: deps.settings,
      // The choice is made before the listeners are told, so that one that calls ready() right
      // away gets the new state.
      changed: () => {
        this.#choose();
        this.#changes.tell();
      },
    });
  }

  /** Reads what was kept, and looks for models. */
  async load(): Promise<void> {
    // Only the kept comparisons are waited for. The search for models that follows runs on by
    // itself, so slow servers don't delay the start.
    await this.#comparisons.load();
    this.changed();
  }

  /** The settings or a provider changed, so that other models may be there. */
  changed(): void {
    // This has to come before #current, which asks the offers for their list straight away.
    this.#offers.outdate();
    void this.#current();
  }

  /** What it offers has changed. */
  onChange(listener: () => void): () => void {
    return this.#changes.add(listener);
  }

  /**
   * Answers at once from the last choice and asks no server, so it is false until a first choice
   * was made.
   */
  ready(): boolean {
    return this.#lastChosen() !== null;
  }

  async status(admin: boolean): Promise<DecisionStatus> {
    // "chosen" is what the admin set and "source" below is what is really used. They differ when,
    // say, the chosen model's provider is switched off and #choose falls back to another.
    const { enabled, source: chosen = null, text } = this.#deps.settings();
    const source = (await this.#current())?.source ?? null;
    if (!admin) return { enabled, source, sources: [], chosen: null };
    const { targets, problems } = await this.#offers.get();
    const sources = targets.map((target) => target.source);
    // An admin may have named a model that its server doesn't list. It still works, so it is put
    // in front of the listed ones.
    if (source && !sources.some(({ id }) => id === source.id)) sources.unshift(source);
    // The same test as in targetFor, so these are the providers of which an admin can name any
    // model.
    const providers = text
      .filter((provider) => provider.enabled && textOffer(provider, true))
      .map(({ id, name }) => ({ id, name }));
    const comparison = this.#comparisons.summary;
    return { enabled, source, sources, chosen, comparison, problems: [...problems], providers };
  }

  async decide(
    { state, questions, source }: DecideInput,
    { admin, priority, signal }: DecideOptions,
  ): Promise<DecideResult> {
    if (!this.#deps.settings().enabled) {
      throw new DecisionError("unavailable", "Decision models are turned off on this server.");
    }
    if (source !== undefined && !admin) {
      throw new DecisionError("forbidden", "Only an admin can ask another decision model.");
    }
    // A named source is looked up in the settings and the present list without waiting for any
    // server, and it leaves #last alone.
    const target = source === undefined ? await this.#now() : this.#find(source);
    if (!target) throw new DecisionError("unavailable", source === undefined ? NO_MODEL : GONE);
    // The minute starts once the model is found. In ask, the limit covers the search as well.
    const limited = this.#within(DECIDE_MS, signal);
    return this.#client.ask(target, { state, questions, priority, signal: limited });
  }

  /**
   * For callers that can go on without an answer: no model, a time-out and a failed request all
   * come back as null, and none of them throws.
   */
  async ask(
    state: DecisionState,
    questions: readonly DecisionQuestion[],
    { purpose, priority, timeoutMs, signal }: AskOptions,
  ): Promise<Pick<DecideResult, "answers" | "ms"> | null> {
    const limited = this.#within(timeoutMs, signal);
    try {
      const target = await unlessAborted(this.#now(), limited);
      if (!target) return null;
      // The await matters: without it a rejected request would skip the catch below and reach the
      // caller.
      return await this.#client.ask(target, { state, questions, priority, signal: limited });
    } catch (error) {
      // A caller that gave up itself needs no line in the log. The time limit doesn't abort the
      // caller's own signal, so a time-out is logged.
      if (!signal?.aborted) {
        this.#deps.log(`Decision model (${purpose}) didn't answer: ${messageOf(error)}`);
      }
      return null;
    }
  }

  /** Tries out a service that isn't saved yet. */
  async testService(
    service: DecisionServiceConfig,
    apiKey: string | undefined,
  ): Promise<DecisionServiceTest> {
    const { fetch, clock } = this.#deps;
    // Handed to both the listing and the question, since the settings don't hold this service or
    // its key yet.
    const access = { apiKey, headers: {} };
    const targets = await listService(
      service,
      jsonReader(fetch, access, clock.timeout(LISTING_MS)),
    );
    // A list that can't be had doesn't throw here: listService falls back to the models known for
    // the preset. Nothing is left only if none were typed, listed or known.
    const [first] = targets;
    if (!first) {
      const error = "The service named no models: type the model’s name.";
      return { ok: false, models: [], error };
    }
    try {
      const signal = clock.timeout(DECIDE_MS);
      const { ms } = await this.#client.ask(first, { ...PROBE, signal }, access);
      return { ok: true, models: targets.map(({ model }) => model), ms };
    } catch (error) {
      return { ok: false, models: service.models ?? [], error: messageOf(error) };
    }
  }

  compared(comparison: ReviewComparison): void {
    this.#comparisons.compared(comparison);
  }

  approvedOne(ms: number): void {
    this.#comparisons.approvedOne(ms);
  }

  resetComparison(): void {
    this.#comparisons.reset();
  }

  /** The model to ask. Never fails. */
  async #current(): Promise<DecisionTarget | null> {
    // While decisions are turned off no server is asked, and #choose then returns null.
    if (this.#deps.settings().enabled) await this.#offers.get();
    return this.#choose();
  }

  /** The same, but servers that may be down hold up nobody while the last choice is still there. */
  async #now(): Promise<DecisionTarget | null> {
    // Started before anything is decided, so that the list is fetched even when the last choice is
    // returned without waiting for it.
    const current = this.#current();
    const isListed = this.#offers.current !== undefined;
    const last = this.#lastChosen();
    return last && !isListed && !this.#isAdminsChoice(last) ? last : current;
  }

  /**
   * The admin's choice wins if it can be found, else pick takes one from the list. With neither a
   * choice nor a list, #last stays as it was, so an outdated list doesn't lose the model in use.
   */
  #choose(): DecisionTarget | null {
    const { source } = this.#deps.settings();
    const chosen = source === undefined ? null : this.#find(source);
    const { targets } = this.#offers.current ?? {};
    if (chosen) this.#last = chosen.source.id;
    else if (targets) this.#last = pick(targets)?.source.id ?? null;
    return this.#lastChosen();
  }

  /** Null as soon as the settings no longer allow the last choice. */
  #lastChosen(): DecisionTarget | null {
    if (!this.#deps.settings().enabled || this.#last === null) return null;
    const last = this.#find(this.#last);
    // An earlier admin's choice must not live on by itself. If a paid remote text model was chosen
    // and the setting is then cleared, #last still holds its id, but pick([last]) finds nothing
    // and the result is null.
    return last && (this.#isAdminsChoice(last) || pick([last])) ? last : null;
  }

  #isAdminsChoice({ source }: DecisionTarget): boolean {
    return source.id === this.#deps.settings().source;
  }

  #find(id: string): DecisionTarget | null {
    return targetFor(id, this.#deps.settings(), this.#offers.current?.targets ?? []);
  }

  /**
   * Aborts on whichever comes first, the caller's signal or the time limit.
   */
  #within(timeoutMs: number, signal: AbortSignal | undefined): AbortSignal {
    const limit = this.#deps.clock.timeout(timeoutMs);
    return signal ? AbortSignal.any([signal, limit]) : limit;
  }
}

/**
 * What is used without an admin's choice: a decision service, else a model on a local server. Others
 * cost money and are sent what people write.
 */
function pick(targets: readonly DecisionTarget[]): DecisionTarget | undefined {
  // Services win wherever they stand in the list: a local text model followed by a service gives
  // the service. With remote text models alone the result is undefined.
  const service = targets.find(({ owner }) => owner.kind === "service");
  return service ?? targets.find(({ source }) => source.local);
}

const NO_MODEL =
  "No decision model is set up. Pull nimble or tev1 into Ollama 0.35 or later, or add a service in Settings › Admin › Decision models.";
const GONE = "That decision model isn’t set up here any more.";

/**
 * testService takes only the time from the reply, so what the model says about the sky doesn't
 * matter.
 */
const PROBE = {
  state: "The sky is blue.",
  questions: [{ name: "probe", type: "yesno", instructions: "Is this sentence about the sky?" }],
  priority: "foreground",
} as const;
