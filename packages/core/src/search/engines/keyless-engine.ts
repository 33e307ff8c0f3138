import type { SearchResult } from "../../agent/tool-services.ts";
import {
  type EngineRequest,
  found,
  page,
  type SearchEngine,
  type SearchRequest,
} from "../search-engine.ts";

/** An engine that everybody may ask, as long as they don't ask too often. */
export interface KeylessEngine extends Omit<SearchEngine, "search"> {
  /** How its failures call it, where that isn't its name. */
  readonly calledInFailures?: string;
  /** The statuses by which it holds requests back, where they aren't the usual ones. */
  readonly limits?: readonly number[];
  /** Said of such a status, where it could also mean something else. */
  readonly limitNote?: string;
  ask(request: SearchRequest, now: number): EngineRequest;
  read(body: string, request: SearchRequest): ReadResults;
}

export interface ReadResults {
  readonly results: readonly SearchResult[];
  /** Why the service refuses, when its answer says so. */
  readonly refusal?: string | undefined;
  readonly pauseMs?: number | undefined;
}

const USUAL_LIMITS: readonly number[] = [202, 403, 418, 429, 503];

const BROWSER_UA =
  "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Safari/537.36";

export const BROWSER_HEADERS = { "User-Agent": BROWSER_UA, "Accept-Language": "en-US,en;q=0.9" };

export const API_HEADERS = {
  "User-Agent": "Velmora (self-hosted assistant)",
  Accept: "application/json",
};

export function keylessEngine(engine: KeylessEngine): SearchEngine {
  const { id, name, family, gapMs, kind, navigates } = engine;
  const { calledInFailures = name, limits = USUAL_LIMITS, limitNote = "" } = engine;
  return {
    id,
    name,
    family,
    gapMs,
    kind,
    ...(navigates && { navigates }),
    search: async (request, call) => {
      const answer = await page(engine.ask(request, call.now), call);
      if ("outcome" in answer) return answer;
      const { status, body } = answer;
      const { results, refusal, pauseMs } = engine.read(body, request);
      const failure = `${calledInFailures} answered HTTP ${status}`;
      if (refusal || limits.includes(status)) {
        return { outcome: "blocked", reason: refusal ?? failure + limitNote };
      }
      if (status >= 400) return { outcome: "error", reason: failure };
      return { ...found(results), ...(pauseMs && { pauseMs }) };
    },
  };
}

/** Asks as a browser does that opens the page. */
export function asBrowser(...address: Parameters<typeof addressOf>): EngineRequest {
  return { url: addressOf(...address), init: { headers: BROWSER_HEADERS } };
}

/** An address with the parameters that have a value. */
export function addressOf(
  endpoint: string,
  parameters: Readonly<Record<string, string | undefined>>,
): URL {
  const url = new URL(endpoint);
  for (const [name, value] of Object.entries(parameters)) {
    if (value !== undefined) url.searchParams.set(name, value);
  }
  return url;
}
