import type { SearchInput, SearchResult } from "../agent/tool-services.ts";
import type { HttpFetch } from "../http/follow-redirects.ts";
import { readCapped } from "../http/read-capped.ts";
import { messageOf } from "../message-of.ts";

/** A checked query, with domains as plain names. */
export interface SearchRequest {
  readonly query: string;
  readonly freshness?: SearchInput["freshness"];
  readonly allowed: readonly string[];
  readonly blocked: readonly string[];
}

export interface SearchEngine {
  readonly id: string;
  readonly name: string;
  /** Engines of one family belong to one service, which counts their requests together. */
  readonly family: string;
  /** The least time between two requests to the family. */
  readonly gapMs: number;
  /** `web` engines answer with pages that are made for browsers. */
  readonly kind: "web" | "api";
  /** It answers only who seems to open its page in a browser. */
  readonly navigates?: true;
  search(request: SearchRequest, call: EngineCall): Promise<EngineAttempt>;
}

export interface EngineCall {
  readonly fetch: HttpFetch;
  /** Also fires when the engine takes too long. */
  readonly signal: AbortSignal;
  readonly now: number;
}

export type EngineAttempt =
  | {
      readonly outcome: "ok";
      readonly results: readonly SearchResult[];
      /** How long the service wants to be left alone. */
      readonly pauseMs?: number;
    }
  | { readonly outcome: "empty" }
  /** The service holds this computer's requests back. */
  | { readonly outcome: "blocked"; readonly reason: string }
  /** This computer has no network. */
  | { readonly outcome: "offline" }
  | { readonly outcome: "error"; readonly reason: string };

export interface EngineRequest {
  readonly url: URL;
  readonly init: RequestInit;
}

/** What an engine answered, whatever its status. */
export interface EngineAnswer {
  readonly status: number;
  readonly body: string;
}

/** Several times what the largest results pages have. */
const MAX_BYTES = 3_000_000;

/** How networks and browsers call it when there is no way out of this computer. */
const OFFLINE =
  /ENOTFOUND|ECONNREFUSED|ENETUNREACH|EHOSTUNREACH|EAI_AGAIN|ERR_INTERNET_DISCONNECTED|ERR_NAME_NOT_RESOLVED|ERR_NETWORK_CHANGED|ERR_CONNECTION_REFUSED|ERR_ADDRESS_UNREACHABLE/;

export async function page(
  { url, init }: EngineRequest,
  { fetch, signal }: EngineCall,
): Promise<EngineAnswer | EngineAttempt> {
  try {
    const response = await fetch(url.href, { ...init, signal });
    const body = await readCapped(response, MAX_BYTES);
    if (!body) return { outcome: "error", reason: "the answer is too large" };
    return { status: response.status, body: new TextDecoder().decode(body) };
  } catch (error) {
    const reason = failureText(error);
    if (OFFLINE.test(reason)) return { outcome: "offline" };
    const isLate = /timeout|abort/i.test(reason);
    return { outcome: "error", reason: isLate ? "timed out" : reason || "the request failed" };
  }
}

function failureText(error: unknown): string {
  const cause = error instanceof Error ? error.cause : undefined;
  const code = cause instanceof Error && "code" in cause ? String(cause.code) : "";
  return `${messageOf(error)} ${code} ${cause instanceof Error ? cause.message : ""}`.trim();
}

export const found = (results: readonly SearchResult[]): EngineAttempt =>
  results.length > 0 ? { outcome: "ok", results } : { outcome: "empty" };
