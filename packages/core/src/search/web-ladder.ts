/*
 * Asks the general engines one at a time and notes in a single record how each took the query. If
 * none answered, those that came back empty get a second go. Then the answers are merged, or else
 * the next best is chosen: doubtful results, an agreed nothing, an encyclopedia article or an
 * error. Each attempt of the climb is also reported to the caller's breakers, which outlive the
 * search.
 */
import type { SearchAnswer, SearchResult } from "../agent/tool-services.ts";
import type { EngineCaller } from "./engine-caller.ts";
import { finish } from "./finish-results.ts";
import { fuse } from "./merge-results.ts";
import { answersQuery, sharesNothing } from "./query-words.ts";
import type { EngineAttempt, SearchEngine, SearchRequest } from "./search-engine.ts";
import { SearchUnavailable } from "./search-unavailable.ts";

/** An engine whose turn is further away is tried after the others. */
const READY_MS = 1_500;
/** An engine that answers with so many results is enough. */
const ENOUGH = 4;
/** Doubtful results are worth showing from here on. */
const MIN_DOUBTFUL = 3;

export type NewAnswer = Omit<SearchAnswer, "cached">;

interface Answering {
  readonly engine: SearchEngine;
  readonly results: readonly SearchResult[];
}

/** How the engines took one search. */
interface Climb {
  readonly asked: Set<SearchEngine>;
  readonly answering: Answering[];
  /** Results that touch the query without answering it. */
  doubtful: Answering | undefined;
  /** Those that found nothing, or only pages that have nothing to do with the query. */
  readonly empty: Set<SearchEngine>;
  readonly blockedFamilies: Set<string>;
  /**
   * Counts attempts, while `asked` holds engines. Only engines that came back empty are asked
   * twice, so none is counted here twice.
   */
  offline: number;
}

/**
 * The search of general web pages: one engine after the other, until one has answered well. When none
 * does, an encyclopedia is the last resort.
 */
export class WebLadder {
  readonly #caller: EngineCaller;
  readonly #engines: readonly SearchEngine[];
  readonly #encyclopedia: SearchEngine;

  constructor(caller: EngineCaller, engines: readonly SearchEngine[], encyclopedia: SearchEngine) {
    this.#caller = caller;
    this.#engines = engines;
    this.#encyclopedia = encyclopedia;
  }

  /** Fails with a `SearchUnavailable` when nothing could be searched. */
  async search(request: SearchRequest, signal: AbortSignal): Promise<NewAnswer> {
    const climb: Climb = {
      asked: new Set(),
      answering: [],
      doubtful: undefined,
      empty: new Set(),
      blockedFamilies: new Set(),
      offline: 0,
    };
    await this.#climb(climb, this.#engines, request, signal);
    if (climb.answering.length === 0) {
      // This copy is made before the second climb, which adds to the same set. The engines keep
      // their order.
      const again = this.#engines.filter((engine) => climb.empty.has(engine));
      await this.#climb(climb, again, request, signal);
    }
    return this.#answered(climb, request) ?? this.#makeDo(climb, request, signal);
  }

  async #climb(
    climb: Climb,
    engines: readonly SearchEngine[],
    request: SearchRequest,
    signal: AbortSignal,
  ): Promise<void> {
    const ready = engines.filter((engine) => this.#caller.waitFor(engine) <= READY_MS);
    // The set drops repeats but keeps first places: if A must wait 5000 ms, B 0 and C 1000, the
    // order is B, C, A.
    for (const engine of new Set([...ready, ...engines])) {
      // Checked at each engine's turn, because a block noted earlier in this climb also rules out
      // the others of that family.
      if (climb.blockedFamilies.has(engine.family) || !this.#caller.allows(engine)) continue;
      const attempt = await this.#caller.ask(engine, request, signal);
      climb.asked.add(engine);
      this.#note(climb, engine, attempt, request.query);
      // Only the latest answer counts, not the sum: engines with 2 and 3 results let the climb go
      // on, one with 4 ends it.
      if ((climb.answering.at(-1)?.results.length ?? 0) >= ENOUGH) return;
    }
  }

  /**
   * Sorts one attempt into the record and tells the breakers about it exactly once, on every path.
   */
  #note(climb: Climb, engine: SearchEngine, attempt: EngineAttempt, query: string): void {
    const { breakers, clock } = this.#caller;
    const { family } = engine;
    if (attempt.outcome === "blocked") {
      climb.blockedFamilies.add(family);
      breakers.block(family, clock.now());
      return;
    }
    if (attempt.outcome !== "ok") {
      // Finding nothing brings no strike yet, since there may be nothing to find; #answered adds
      // it once another engine has answered.
      if (attempt.outcome === "empty") climb.empty.add(engine);
      if (attempt.outcome === "offline") climb.offline += 1;
      breakers.release(family);
      return;
    }
    const { results } = attempt;
    if (answersQuery(query, results)) {
      climb.answering.push({ engine, results });
      breakers.success(family, clock.now());
    } else if (sharesNothing(query, results)) {
      climb.empty.add(engine);
      breakers.strike(family, clock.now());
    } else {
      // On a tie the earlier engine stays, and an empty list never gets in.
      if (results.length > (climb.doubtful?.results.length ?? 0)) {
        climb.doubtful = { engine, results };
      }
      breakers.release(family);
    }
  }

  #answered({ answering, empty }: Climb, request: SearchRequest): NewAnswer | undefined {
    const [first, ...others] = answering;
    if (!first) return undefined;
    // There was something to find, so these engines hold back.
    const { breakers, clock } = this.#caller;
    for (const { family } of empty) breakers.strike(family, clock.now());
    const results = others.length > 0 ? fuse(answering.map((one) => one.results)) : first.results;
    const engines = answering.map((one) => one.engine);
    return { results: finish(results, request), engine: namesOf(engines) };
  }

  /** The best that can be said when no engine answered the query. */
  async #makeDo(climb: Climb, request: SearchRequest, signal: AbortSignal): Promise<NewAnswer> {
    const { asked, offline, doubtful, empty } = climb;
    // If the breakers allowed no engine at all, both numbers are 0; without the first test that
    // would pass for being offline.
    if (offline > 0 && offline >= asked.size) throw offlineFailure();
    if (doubtful && doubtful.results.length >= MIN_DOUBTFUL) {
      return {
        results: finish(doubtful.results, request),
        engine: doubtful.engine.name,
        note: "These results only loosely match the query (the engine answered with general pages, such as a company's own site). Say so if they do not help.",
      };
    }
    const nothing: NewAnswer = {
      results: [],
      engine: namesOf([...empty]),
      empty: true,
    };
    // Families are counted, not engines: two empty engines of one family are one voice, and it
    // takes two voices to report that nothing exists without looking further.
    const agreeing = new Set([...empty].map(({ family }) => family)).size;
    if (agreeing > 1) return nothing;

    const article = await this.#lookUp(request, signal);
    if (article) return article;
    if (agreeing === 1) {
      return {
        ...nothing,
        note: "Only one search engine could be reached, so this may be incomplete.",
      };
    }
    const message = "The search engines are limiting requests from this computer.";
    throw new SearchUnavailable("limited", message, this.#retryAt());
  }

  async #lookUp(request: SearchRequest, signal: AbortSignal): Promise<NewAnswer | undefined> {
    const engine = this.#encyclopedia;
    const attempt = await this.#caller.askNow(engine, request, signal);
    if (attempt.outcome !== "ok") return undefined;
    const results = finish(attempt.results, request);
    // Emptiness is judged after finishing, the match with the query on the results as they came.
    // Either way undefined sends #makeDo on to its last endings.
    if (results.length === 0 || !answersQuery(request.query, attempt.results, true)) {
      return undefined;
    }
    return {
      results,
      engine: engine.name,
      note: "General web search is unavailable right now (the search engines are limiting requests), so these results come from Wikipedia only. Say so if the question needs current or non-encyclopedic information.",
    };
  }

  /** When the first of the engines may be asked again. */
  #retryAt(): number | undefined {
    const { breakers, clock } = this.#caller;
    const times = this.#engines.flatMap(
      ({ family }) => breakers.health(family, clock.now()).retryAt ?? [],
    );
    // Families without a retry time add nothing to the list. The minimum of an empty list would be
    // Infinity, hence the check.
    return times.length > 0 ? Math.min(...times) : undefined;
  }
}

const namesOf = (engines: readonly SearchEngine[]) =>
  [...new Set(engines.map(({ name }) => name))].join(" and ");

export const offlineFailure = (): SearchUnavailable =>
  new SearchUnavailable("offline", "Web search can't reach the internet from this computer.");
