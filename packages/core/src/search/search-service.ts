/*
 * Turns a search input into an answer: the query is checked against the secret values, then either
 * the configured engine is asked or a topic is chosen for the keyless ones. Both ways of a search
 * go through one cache, whose key starts with the way taken, so that an answer found one way is
 * not given for another. The ladder and the topic search share one caller, so what its breakers
 * record in one search still counts in the next and shows in the status. Settings and secrets are
 * fetched anew for each search, so a change needs no new service.
 */
import type { SearchStatus } from "@velmora/protocol/rpc/contract-frame";
import type { SearchAnswer, SearchInput, SearchResult } from "../agent/tool-services.ts";
import { systemClock } from "../clock.ts";
import type { HttpFetch } from "../http/follow-redirects.ts";
import { checkQuery, refuseSecrets } from "./check-query.ts";
import { EngineCaller } from "./engine-caller.ts";
import { keylessEngines, type SearchEndpoints } from "./engines/keyless-engines.ts";
import { ownEngine, type SearchConfig } from "./engines/own-engine.ts";
import { type ExcerptReader, worthReading } from "./excerpt-reader.ts";
import { finish } from "./finish-results.ts";
import type { SearchClock } from "./limiter.ts";
import { detectTopic, leansNews } from "./query-topic.ts";
import type { SearchEngine, SearchRequest } from "./search-engine.ts";
import { SearchUnavailable } from "./search-unavailable.ts";
import { domainsOf } from "./site-operators.ts";
import { type Topic, TopicSearch } from "./topic-search.ts";
import { TtlCache } from "./ttl-cache.ts";
import { type NewAnswer, offlineFailure, WebLadder } from "./web-ladder.ts";

const READ_PAGES = 3;
const TTL_MS = 10 * 60_000;
/** Whoever asks for what is new gets it sooner. */
const TTL_FRESH_MS = 2 * 60_000;

/**
 * It skips #checked, so it is written in the form that method returns, with both domain lists
 * present.
 */
const TEST: SearchRequest = { query: "wikipedia", allowed: [], blocked: [] };

export interface SearchServiceDeps {
  readonly fetch: HttpFetch;
  /** For engines that only answer browsers. */
  readonly webFetch?: HttpFetch;
  /** For those that want a browser's own headers. */
  readonly exactFetch?: HttpFetch;
  /** As the settings say now, with the key itself. */
  readonly config: () => Promise<SearchConfig>;
  /** What a query is about; null leaves it to the service's own rules. */
  readonly topic: (query: string, signal: AbortSignal) => Promise<Topic["name"] | null>;
  /** What no query may contain. */
  readonly secretValues: () => Promise<readonly string[]>;
  /** Without it no result page is read. */
  readonly excerpt?: ExcerptReader;
  /** Takes the place of the engines' own addresses. */
  readonly endpoints?: SearchEndpoints;
  readonly clock?: SearchClock;
}

export interface SearchTest {
  readonly engine: string;
  readonly ms: number;
  readonly results: readonly SearchResult[];
}

/**
 * Searches the web: with the service that the settings name, or else with engines that need no key,
 * chosen by what the query is about.
 */
export class SearchService {
  readonly #deps: SearchServiceDeps;
  readonly #clock: SearchClock;
  readonly #caller: EngineCaller;
  readonly #engines: ReturnType<typeof keylessEngines>;
  readonly #ladder: WebLadder;
  readonly #topics: TopicSearch;
  /**
   * Answers are kept without the cached flag, which #unlessKnown adds at each return.
   */
  readonly #cache = new TtlCache<NewAnswer>();

  constructor(deps: SearchServiceDeps) {
    const {
      fetch,
      webFetch,
      exactFetch,
      endpoints,
      clock = { ...systemClock, random: Math.random },
    } = deps;
    this.#deps = deps;
    this.#clock = clock;
    this.#caller = new EngineCaller({ fetch, webFetch, exactFetch, clock });
    this.#engines = keylessEngines(endpoints);
    this.#ladder = new WebLadder(this.#caller, this.#engines.web, this.#engines.encyclopedia);
    this.#topics = new TopicSearch(this.#caller, this.#ladder, this.#engines);
  }

  /** Fails with a `SearchUnavailable` when nothing could be searched. */
  async search(input: SearchInput, signal: AbortSignal): Promise<SearchAnswer> {
    // Awaited before all else: when the check throws, neither the topic callback nor an engine has
    // seen the query.
    const request = await this.#checked(input);
    const own = ownEngine(await this.#deps.config());
    if (own) {
      return this.#unlessKnown(own.family, request, () => this.#askOwn(own, request, signal));
    }
    const topic = await this.#topicOf(input, request, signal);
    // A general query that leans to news gets "auto:general+news", a plain one "auto:general".
    // Different engines answer the two, so they must not share a cache entry.
    const way = `auto:${topic.name}${topic.leansNews ? "+news" : ""}`;
    return this.#unlessKnown(way, request, async () => {
      const answer = await this.#topics.search(topic, request, signal);
      // Excerpts are added inside the callback, so they are cached with the answer and a repeated
      // search reads no pages.
      return { ...answer, results: await this.#withExcerpts(answer.results, request, signal) };
    });
  }

  /** Searches once for something that every engine finds. */
  async test(signal: AbortSignal): Promise<SearchTest> {
    // Neither the cache nor the excerpt reader takes part here, so the time covers reading the
    // settings and really asking the engines.
    const start = this.#clock.now();
    const own = ownEngine(await this.#deps.config());
    const { engine, results } = own
      ? await this.#askOwn(own, TEST, signal)
      : await this.#ladder.search(TEST, signal);
    return { engine, ms: this.#clock.now() - start, results: results.slice(0, 3) };
  }

  async status(): Promise<SearchStatus> {
    const own = await this.#deps.config();
    if (ownEngine(own)) return { mode: own.provider, engines: [] };
    const families = new Map<string, SearchStatus["engines"][number]>();
    for (const kind of ["web", "news", "dev"] as const) {
      for (const { family, name } of this.#engines[kind]) {
        // Breakers go by family, so engines of one family share a single entry. The first one met
        // gives it its name and kind, in the order web, news, dev.
        if (families.has(family)) continue;
        const { breakers } = this.#caller;
        const lastOkAt = breakers.lastOkAt(family);
        const health = breakers.health(family, this.#clock.now());
        const engine = { id: family, name, kind, ...health };
        families.set(family, lastOkAt === undefined ? engine : { ...engine, lastOkAt });
      }
    }
    return { mode: "auto", engines: [...families.values()] };
  }

  async #checked(input: SearchInput): Promise<SearchRequest> {
    const { freshness } = input;
    const secretValues = await this.#deps.secretValues();
    const query = checkQuery(input.query, secretValues);
    const [allowed, blocked] = [domainsOf(input.allowed), domainsOf(input.blocked)];
    // Domains become part of what is sent.
    for (const domain of [...allowed, ...blocked]) refuseSecrets(domain, secretValues);
    return { query, ...(freshness && { freshness }), allowed, blocked };
  }

  async #topicOf(
    input: SearchInput,
    { query }: SearchRequest,
    signal: AbortSignal,
  ): Promise<Topic> {
    // A topic in the input spares the callback. A callback that rejects counts as null, even on an
    // abort, which is left to the later steps that get the same signal.
    const given = input.topic ?? (await this.#deps.topic(query, signal).catch(() => null));
    if (given) return { name: given, leansNews: false };
    const now = this.#clock.now();
    const name = detectTopic(query, now);
    // Only a topic found by these rules can lean to news; a given "general" stays with the plain
    // web search.
    return { name, leansNews: name === "general" && leansNews(query, now) };
  }

  async #unlessKnown(
    way: string,
    request: SearchRequest,
    search: () => Promise<NewAnswer>,
  ): Promise<SearchAnswer> {
    const { query, freshness = "", allowed, blocked } = request;
    // For the way "auto:dev", the allowed domains a.example and b.example and the query "Foo Bar"
    // this gives "auto:dev||a.example,b.example||foo bar". Case in the query makes no difference,
    // but the order of the domains does.
    const key = [way, freshness, allowed.join(), blocked.join(), query.toLowerCase()].join("|");
    const known = this.#cache.get(key, this.#clock.now());
    if (known) return { ...known, cached: true };
    const answer = await search();
    const ttl = freshness ? TTL_FRESH_MS : TTL_MS;
    // An answer without results is not kept, so the next search tries again. The clock is read
    // anew because the search took time: the lifetime starts when the answer is there.
    if (answer.results.length > 0) this.#cache.set(key, answer, ttl, this.#clock.now());
    return { ...answer, cached: false };
  }

  /** Nobody else is asked in its place: people chose the service for where their queries go. */
  async #askOwn(
    engine: SearchEngine,
    request: SearchRequest,
    signal: AbortSignal,
  ): Promise<NewAnswer> {
    const attempt = await this.#caller.askNow(engine, request, signal);
    switch (attempt.outcome) {
      case "ok":
        return { results: finish(attempt.results, request), engine: engine.name };
      case "empty":
        // Finding nothing is an answer with its own flag, not a failure.
        return { results: [], engine: engine.name, empty: true };
      case "offline":
        throw offlineFailure();
      case "blocked":
      case "error":
        throw new SearchUnavailable("failed", attempt.reason);
    }
  }

  /** Reads the first pages for what they say about the query. */
  async #withExcerpts(
    results: readonly SearchResult[],
    { query }: SearchRequest,
    signal: AbortSignal,
  ): Promise<SearchResult[]> {
    const read = this.#deps.excerpt;
    if (!read) return [...results];
    const isReadable = ({ redirect, source, url }: SearchResult) =>
      !redirect && source !== "Stack Overflow" && worthReading(url);
    // Filtering comes before cutting, so unreadable results use up no place: if the first of five
    // is a redirect and the rest are readable, the second to fourth are read. The set holds the
    // result objects themselves, and the lookup below goes by identity.
    const pages = new Set(results.filter(isReadable).slice(0, READ_PAGES));
    const extended = await Promise.all(
      results.map(async (result) => {
        // The pages are read side by side, while the mapping keeps the order of the results.
        // Without an extract the result stays as it was.
        const extract = pages.has(result) ? await read(result.url, query, signal) : undefined;
        return extract ? { ...result, extract } : result;
      }),
    );
    // Should a reader meet an abort by returning nothing, this still ends the search, so an answer
    // that lacks its excerpts is not cached.
    signal.throwIfAborted();
    return extended;
  }
}
