import type { JsonObject } from "./json.ts";
import type { ModelRequest, RequestKind } from "./model-request.ts";

/** One answer of the scripted world and when it is given. The first rule that fits a request answers it. */
export interface Rule {
  match?: Match;
  reply: readonly Step[] | ((request: ModelRequest) => readonly Step[]);
}

/** Everything named must hold. A text matches where it occurs, a path only as a whole. */
export interface Match {
  /** The service's own path, such as "/v1/messages" or "/api/ps". Only such a rule reaches routes without a model. */
  route?: string;
  model?: string;
  system?: string | RegExp;
  /** The text of the last message, tool results included. */
  last?: string | RegExp;
  kind?: RequestKind;
  /** Only the nth request (from 1) for which the rest of this match holds. */
  use?: number;
  tools?: boolean;
  images?: boolean;
  /** Bodies of more characters than this. */
  over?: number;
}

export type Step =
  | TextStep
  | ThinkingStep
  | CallStep
  | UsageStep
  | EndStep
  | WaitStep
  | FaultStep
  | EventStep
  | JsonStep;

export interface TextStep {
  text: string;
  /** The text says that the model won't, where the format tells that apart. */
  refusal?: true;
  /** A remark on the way or the answer, where the format tells that apart. */
  phase?: "commentary" | "final_answer";
  /** Characters in each piece of the stream. */
  pieces?: number;
}

export interface ThinkingStep {
  thinking: string;
  signature?: string;
  /** The text is the opaque data of reasoning that nobody may read. */
  redacted?: boolean;
  pieces?: number;
}

export interface CallStep {
  call: string;
  /** An object, or the raw text that the model wrote; without it no arguments are sent. */
  args?: JsonObject | string;
  /** Made up when absent; null sends none. */
  id?: string | null;
  /** False leaves out the call's place in the list, as some servers do. */
  index?: false;
  pieces?: number;
}

export interface UsageStep {
  /** What isn't named is counted: four characters are a token. False sends none. */
  usage: Partial<ReplyUsage> | false;
}

export interface ReplyUsage {
  input: number;
  output: number;
  /** The part of the input that came from the cache. */
  cached: number;
  /** The part that went into the cache. */
  written: number;
  reasoning: number;
}

export interface EndStep {
  /** "end", "calls", "length", "refusal", "stop", or the service's own word for anything else. */
  end: string;
}

export interface WaitStep {
  wait: number;
}

/** One event as it stands, for what no other step says. */
export interface EventStep {
  event: JsonObject;
}

/** Answers a route with this body instead of its usual one. */
export interface JsonStep {
  json: unknown;
}

export type FaultStep = ErrorFault | RedirectFault | { fault: StreamFault };

/**
 * An error in the service's own form and words: a failed status before the stream, an error event within it.
 * What is named here replaces the usual values.
 */
export interface ErrorFault {
  fault: ErrorName;
  status?: number;
  type?: string;
  message?: string;
  /** The whole body as it stands: a page of HTML, nothing at all. */
  body?: string;
  /** Seconds, or an HTTP date. */
  retryAfter?: number | string;
  headers?: Record<string, string>;
}

export type ErrorName =
  | "error"
  | "busy"
  | "quota"
  | "bad-key"
  | "no-model"
  | "too-long"
  | "bad-image"
  | "bad-grammar"
  | "no-template"
  | "loading";

export interface RedirectFault {
  fault: "redirect";
  to: string;
  status?: 301 | 302 | 303 | 307 | 308;
}

/**
 * "silence": nothing more comes, the connection stays. "reset": it breaks. "close": it ends as if all was said.
 * "null-error", "broken-json" and "comment" send one such event. From "one-byte", "gzip", "deflate" and "br" on, the
 * answer goes out so; the last three stand before the first text.
 */
export type StreamFault =
  | "silence"
  | "reset"
  | "close"
  | "null-error"
  | "broken-json"
  | "comment"
  | "one-byte"
  | "gzip"
  | "deflate"
  | "br";

/** Harmless answers for what the app asks beside a conversation. Put them before rules that match everything. */
export const quietSideRequests: readonly Rule[] = [
  { match: { kind: "title" }, reply: [{ text: "A scripted title" }] },
  { match: { kind: "suggestion" }, reply: [{ text: "NONE" }] },
  { match: { kind: "memory" }, reply: [{ text: '{"ops":[]}' }] },
  {
    match: { kind: "goal" },
    reply: [{ text: '{"met":true,"needs_person":false,"reason":"Done."}' }],
  },
];

/** The rules of one server with the number of requests that each has seen. */
export class RuleBook {
  readonly #rules: Rule[];
  readonly #seen = new Map<Rule, number>();

  constructor(rules: readonly Rule[]) {
    this.#rules = [...rules];
  }

  add(rules: readonly Rule[]): void {
    this.#rules.push(...rules);
  }

  replace(rules: readonly Rule[]): void {
    this.#rules.splice(0, this.#rules.length, ...rules);
  }

  /** Every rule counts the request, also those behind the one that answers, so that uses 1, 2 and 3 can be listed. */
  find(request: ModelRequest): Rule | undefined {
    let found: Rule | undefined;
    for (const rule of this.#rules) {
      if (!fits(rule.match ?? {}, request)) continue;
      const use = (this.#seen.get(rule) ?? 0) + 1;
      this.#seen.set(rule, use);
      if (rule.match?.use === undefined || rule.match.use === use) found ??= rule;
    }
    return found;
  }
}

function fits(match: Match, request: ModelRequest): boolean {
  if (match.route === undefined && !request.forModel) return false;
  return (
    (match.route === undefined || match.route === request.route) &&
    (match.model === undefined || match.model === request.model) &&
    (match.kind === undefined || match.kind === request.kind) &&
    (match.tools === undefined || match.tools === request.tools.length > 0) &&
    (match.images === undefined || match.images === request.images) &&
    (match.over === undefined || request.characters > match.over) &&
    occurs(match.system, request.system) &&
    occurs(match.last, request.last)
  );
}

function occurs(wanted: string | RegExp | undefined, text: string): boolean {
  if (wanted === undefined) return true;
  return typeof wanted === "string" ? text.includes(wanted) : text.search(wanted) >= 0;
}
