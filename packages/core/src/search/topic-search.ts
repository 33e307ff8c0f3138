import type { SearchInput, SearchResult } from "../agent/tool-services.ts";
import { DAY_MS } from "../durations.ts";
import type { EngineCaller } from "./engine-caller.ts";
import { finish, fromDomains, within } from "./finish-results.ts";
import { fuse } from "./merge-results.ts";
import { aboutQuery, sharesNothing } from "./query-words.ts";
import type { SearchEngine, SearchRequest } from "./search-engine.ts";
import type { NewAnswer, WebLadder } from "./web-ladder.ts";

/** With so many stories the general search isn't needed, or only gets a moment more. */
const ENOUGH_STORIES = 5;
const GRACE_MS = 3_000;

/** Links that can't be read are worth a little less. */
const REDIRECT_WEIGHT = 0.92;
/** After so many days the bonus of a new story has shrunk to about a third. */
const FRESH_DAYS = 10;

/** Words that ask for the newest news. */
const NEWEST =
  /\b(?:latest|newest|today|tonight|yesterday|breaking|recent|recently|just|this (?:week|weekend|morning))\b/i;

export interface Topic {
  readonly name: NonNullable<SearchInput["topic"]>;
  /** A general query that may also ask for something that happened lately. */
  readonly leansNews: boolean;
}

interface Found {
  readonly engine: string;
  readonly results: readonly SearchResult[];
}

/** How the general search went: its failure only counts when nobody else found anything. */
type Outcome = { readonly answer: NewAnswer } | { readonly failure: unknown };

/** Asks the engines that know a topic, and the general ones beside them or where they fall short. */
export class TopicSearch {
  readonly #caller: EngineCaller;
  readonly #ladder: WebLadder;
  readonly #specialists: Readonly<Record<"news" | "dev", readonly SearchEngine[]>>;

  constructor(
    caller: EngineCaller,
    ladder: WebLadder,
    specialists: Readonly<Record<"news" | "dev", readonly SearchEngine[]>>,
  ) {
    this.#caller = caller;
    this.#ladder = ladder;
    this.#specialists = specialists;
  }

  async search(topic: Topic, request: SearchRequest, signal: AbortSignal): Promise<NewAnswer> {
    if (topic.name === "general" && !topic.leansNews) return this.#ladder.search(request, signal);
    const now = this.#caller.clock.now();
    const rank = (lists: readonly Found[]) => {
      const results = lists.map((list) => list.results);
      return within(fuse(results, weightFor(topic, request, now)), request.freshness, now);
    };

    const beside = topic.name === "news" ? undefined : this.#startLadder(request, signal);
    const engines = this.#specialists[topic.name === "dev" ? "dev" : "news"];
    const found = await this.#gather(engines, request, signal);
    const stories = rank(found);
    const isEnough = stories.length >= ENOUGH_STORIES;
    if (isEnough) beside?.endSoon();
    let web = await beside?.outcome;
    if (!beside && !isEnough) web = await outcomeOf(this.#ladder.search(request, signal));
    signal.throwIfAborted();

    if (stories.length === 0 && web) {
      if ("failure" in web) throw web.failure;
      return web.answer;
    }
    const all = [...found, ...joining(web, request.query)];
    return { results: finish(rank(all), request), engine: listed(all.map(({ engine }) => engine)) };
  }

  #startLadder(request: SearchRequest, signal: AbortSignal) {
    const stop = new AbortController();
    const own = AbortSignal.any([signal, stop.signal]);
    return {
      outcome: outcomeOf(this.#ladder.search(request, own)),
      endSoon: () => void this.#caller.clock.sleep(GRACE_MS).then(() => stop.abort()),
    };
  }

  /** What each of the engines found that knows anything about the query. */
  async #gather(
    engines: readonly SearchEngine[],
    request: SearchRequest,
    signal: AbortSignal,
  ): Promise<Found[]> {
    const { breakers, clock } = this.#caller;
    const ask = async (engine: SearchEngine): Promise<Found[]> => {
      const { family, name } = engine;
      if (!this.#caller.allows(engine)) return [];
      const attempt = await this.#caller.ask(engine, request, signal);
      if (attempt.outcome === "ok" && !sharesNothing(request.query, attempt.results)) {
        breakers.success(family, clock.now());
        // Most of these engines can't be kept to domains, so their results may all be strangers.
        const results = fromDomains(attempt.results, request);
        return results.length > 0 ? [{ engine: name, results }] : [];
      }
      if (attempt.outcome === "blocked") breakers.block(family, clock.now());
      else breakers.release(family);
      return [];
    };
    return (await Promise.all(engines.map(ask))).flat();
  }
}

const outcomeOf = (search: Promise<NewAnswer>): Promise<Outcome> =>
  search.then(
    (answer) => ({ answer }),
    (failure: unknown) => ({ failure }),
  );

/** The general results that may stand among the stories. */
function joining(web: Outcome | undefined, query: string): Found[] {
  if (!web || "failure" in web || web.answer.note) return [];
  const results = web.answer.results.filter((result) => aboutQuery(query, result));
  return results.length > 0 ? [{ engine: web.answer.engine, results }] : [];
}

function weightFor({ name }: Topic, { query, freshness }: SearchRequest, now: number) {
  const wantsNewest = name === "news" && (freshness !== undefined || NEWEST.test(query));
  return ({ redirect, published }: SearchResult): number => {
    const weight = redirect ? REDIRECT_WEIGHT : 1;
    const at = wantsNewest ? Date.parse(published ?? "") : Number.NaN;
    if (Number.isNaN(at)) return weight;
    const days = Math.max(0, now - at) / DAY_MS;
    return weight * (1 + 0.8 * Math.exp(-days / FRESH_DAYS));
  };
}

/** "A", "A and B" or "A, B and C", with each name once. */
function listed(names: readonly string[]): string {
  const each = [...new Set(names)];
  const last = each.pop() ?? "";
  return each.length > 0 ? `${each.join(", ")} and ${last}` : last;
}
