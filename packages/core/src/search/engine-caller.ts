import type { HttpFetch } from "../http/follow-redirects.ts";
import { messageOf } from "../message-of.ts";
import { Breakers } from "./breakers.ts";
import { Limiter, type SearchClock } from "./limiter.ts";
import type { EngineAttempt, SearchEngine, SearchRequest } from "./search-engine.ts";

/** For one request and its whole answer. */
const ATTEMPT_MS = 9_000;
const MAX_IN_FLIGHT = 4;

export interface EngineCallerDeps {
  readonly fetch: HttpFetch;
  /** For engines that only answer browsers. */
  readonly webFetch?: HttpFetch | undefined;
  /** Sends every header as it is given: the platform's own client sets some itself. */
  readonly exactFetch?: HttpFetch | undefined;
  readonly clock: SearchClock;
}

/** Asks engines, each family no more often than it bears, and remembers which of them refuse. */
export class EngineCaller {
  readonly breakers = new Breakers();
  readonly clock: SearchClock;
  readonly #deps: EngineCallerDeps;
  readonly #limiter: Limiter;

  constructor(deps: EngineCallerDeps) {
    this.#deps = deps;
    this.clock = deps.clock;
    this.#limiter = new Limiter(deps.clock, MAX_IN_FLIGHT);
  }

  /** How long the engine's next request would have to wait for its turn. */
  waitFor({ family }: SearchEngine): number {
    return this.#limiter.waitFor(family);
  }

  /** Whether the engine may be asked now; if so, the caller asks it. */
  allows({ family }: SearchEngine): boolean {
    return this.breakers.allow(family, this.clock.now());
  }

  /** Asks when it is the engine's turn. Fails only when the search is cancelled. */
  async ask(
    engine: SearchEngine,
    request: SearchRequest,
    signal: AbortSignal,
  ): Promise<EngineAttempt> {
    const { family, gapMs } = engine;
    try {
      return await this.#limiter.run(family, gapMs, signal, () =>
        this.askNow(engine, request, signal),
      );
    } catch (error) {
      this.breakers.release(family);
      throw error;
    }
  }

  /** Asks without waiting for a turn. */
  async askNow(
    engine: SearchEngine,
    request: SearchRequest,
    signal: AbortSignal,
  ): Promise<EngineAttempt> {
    const { fetch, webFetch = fetch, exactFetch = webFetch, clock } = this.#deps;
    const browserFetch = engine.navigates ? exactFetch : webFetch;
    const call = {
      fetch: engine.kind === "web" ? browserFetch : fetch,
      signal: AbortSignal.any([signal, clock.timeout(ATTEMPT_MS)]),
      now: clock.now(),
    };
    const attempt = await engine.search(request, call).catch(
      (error): EngineAttempt => ({
        outcome: "error",
        reason: messageOf(error) || "the request failed",
      }),
    );
    signal.throwIfAborted();
    if (attempt.outcome === "ok" && attempt.pauseMs) {
      this.#limiter.pause(engine.family, attempt.pauseMs);
    }
    return attempt;
  }
}
