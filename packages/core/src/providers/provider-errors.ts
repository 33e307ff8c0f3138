/**
 * Every failure of a provider becomes a `MessageError` here. Whether and when a request is tried
 * again follows from its `code`, `retryable` and `retryAfterMs` alone.
 */
import type { MessageError } from "@velmora/protocol/messages";
import { arr, isRecord, parseJson, rec, str } from "../loose-values.ts";
import { messageOf } from "../message-of.ts";
import type { ProviderAccess } from "./model-adapter.ts";
import { redact } from "./redact.ts";

export const PROVIDERS_FIX = "settings/providers";
export const MODELS_FIX = "settings/models";

/** Carries the classified failure through code that throws. */
export class ProviderHttpError extends Error {
  override readonly name = "ProviderHttpError";
  readonly error: MessageError;

  constructor(error: MessageError) {
    super(error.message);
    this.error = error;
  }
}

const QUOTA = new RegExp(
  [
    "insufficient_quota|usage_limit_reached|usage_not_included|billing_hard_limit",
    "credit balance|payment required",
    "rate_limit_exceeded.*(?:week|plan|subscription)",
    "quota.{0,30}(?:exceeded|exhausted)",
    "(?:weekly|subscription|usage|spending|billing).{0,40}(?:limit|exhausted)",
  ].join("|"),
  "i",
);

const CREDENTIALS_KIND = /authentication|permission|unauthori[sz]ed|invalid.*api.key/i;

const CONTEXT_OVERFLOW = new RegExp(
  [
    "prompt is too long|context[ _]length[ _]exceeded|maximum context length",
    "exceed(?:s|ed)? (?:the )?(?:available )?context",
    "context window|too many tokens|greater than the context length",
    "exceeds? the maximum number of tokens|reduce the length of the messages",
    "tokens? \\+ `?max_(?:new_)?tokens`? must be|exceed(?:s|ed)? model token limit",
    "context length of only|n_keep.*n_ctx|context the overflows",
  ].join("|"),
  "i",
);

const UNREADABLE_OUTPUT = new RegExp(
  [
    "does not match the expected [\\w-]+ format|error parsing tool call",
    "failed to parse (?:the )?(?:tool call|model output|input at pos)",
    "unparsed [\\w-]+ output",
  ].join("|"),
  "i",
);

const BUSY = /overloaded|rate.?limit|server_error|api_error|timeout|unavailable/i;

/**
 * The first rule that fits decides, so a spent allowance counts as one also when it comes with the
 * status of a refused key or of a passing rush.
 * @param status undefined for an error inside a stream
 * @param kind the provider's own type of the error
 */
export function classifyError(
  instance: ProviderAccess,
  status: number | undefined,
  kind: string,
  message: string,
): MessageError {
  const { name } = instance;
  const detail = redact(message, instance);
  const suffix = detail && `: ${detail}`;
  const statusText = status === undefined ? "" : ` (${status})`;
  const told = `${kind} ${message}`;
  const serverFailed = status !== undefined && status >= 500;

  if (status === 402 || QUOTA.test(told)) {
    return {
      code: "provider_quota",
      message: `${name} usage limit reached${suffix}`,
      retryable: false,
    };
  }
  if (status === 401 || status === 403 || CREDENTIALS_KIND.test(kind)) {
    return {
      code: "provider_auth",
      message: `${name} rejected the credentials${statusText}${suffix}`,
      fix: PROVIDERS_FIX,
      retryable: false,
    };
  }
  if (status === 404 || (status === undefined && /not_found/i.test(kind))) {
    if (status === undefined || /model/i.test(told)) {
      return {
        code: "model_not_found",
        message: `Model not found${suffix}`,
        fix: MODELS_FIX,
        retryable: false,
      };
    }
    return {
      code: "provider_error",
      message: `${name} endpoint not found (404) — check the base URL${suffix}`,
      fix: PROVIDERS_FIX,
      retryable: false,
    };
  }
  if (status !== 429 && CONTEXT_OVERFLOW.test(told)) {
    return {
      code: "context_overflow",
      message: `The conversation is too long for this model${suffix}`,
      retryable: false,
    };
  }
  if ((status === undefined || serverFailed) && UNREADABLE_OUTPUT.test(told)) {
    return {
      code: "model_output_invalid",
      message: `The model's reply didn't follow its own format, so ${name} couldn't read it${statusText}${suffix}`,
      retryable: true,
    };
  }
  const passing = status === undefined ? BUSY.test(told) : [408, 409, 425, 429].includes(status);
  if (passing || serverFailed) {
    return {
      code: "provider_busy",
      message: `${name} is busy or unavailable${statusText}${suffix}`,
      retryable: true,
    };
  }
  return {
    code: "provider_error",
    message: `${name} request failed${statusText}${suffix}`,
    // An error without a type inside a stream is mostly a passing failure of the service.
    retryable: status === undefined && (kind === "" || kind === "error"),
  };
}

/** The failure that a response with a failed status tells of. Reads its body. */
export async function httpError(
  response: Response,
  instance: ProviderAccess,
): Promise<MessageError> {
  const body = await beginningOf(response).catch(() => "");
  const { error } = rec(firstOf(parseJson(body)));
  const kind = str(rec(error).type) ?? str(rec(error).code) ?? "";
  const message = extractErrorMessage(body) || response.statusText;
  return withRetryAfter(classifyError(instance, response.status, kind, message), response);
}

/** No service needs as much to say what went wrong. */
const MOST_READ_CHARS = 1_000_000;

async function beginningOf({ body }: Response): Promise<string> {
  const decoder = new TextDecoder();
  let text = "";
  for await (const piece of body ?? []) {
    text += decoder.decode(piece, { stream: true });
    if (text.length > MOST_READ_CHARS) break;
  }
  return text + decoder.decode();
}

/** Some services put their one error into a list. */
export const firstOf = (answer: unknown): unknown => (Array.isArray(answer) ? answer[0] : answer);

/**
 * What an answer tells that came with a good status in place of a reply. It would come again, so
 * nobody asks for it twice, unless its words say that it passes.
 */
export function wholeBodyError(instance: ProviderAccess, body: string): MessageError {
  const { error } = rec(firstOf(parseJson(body)));
  const message = extractErrorMessage(body);
  if (!message) {
    return {
      code: "provider_error",
      message: `${instance.name} answered with a web page instead of a reply — check the base URL`,
      fix: PROVIDERS_FIX,
      retryable: false,
    };
  }
  const kind = str(rec(error).type) ?? str(rec(error).code) ?? "";
  const told = classifyError(instance, undefined, kind, message);
  return { ...told, retryable: told.code === "provider_busy" };
}

const LONGEST_PLAIN_MESSAGE = 300;

/** The sentence in an error's body; empty for a web page. */
export function extractErrorMessage(body: string): string {
  const text = body.trim();
  const json = firstOf(parseJson(text));
  if (isRecord(json)) {
    const { error, message, detail } = json;
    const told = str(error) ?? str(rec(error).message) ?? str(message) ?? str(detail);
    if (told) return told;
    const details = arr(detail).map(detailText).filter(Boolean).join("; ");
    if (details) return details;
  }
  if (text.startsWith("<")) return "";
  return text.length > LONGEST_PLAIN_MESSAGE ? `${text.slice(0, LONGEST_PLAIN_MESSAGE)}…` : text;
}

/** Where in the request something is wrong, and what. */
function detailText(detail: unknown): string {
  const { loc, msg } = rec(detail);
  return [arr(loc).join("."), str(msg)].filter(Boolean).join(": ");
}

export function withRetryAfter(
  error: MessageError,
  response: Pick<Response, "headers">,
): MessageError {
  const wait = error.retryable ? retryAfterMs(response.headers, Date.now()) : undefined;
  return wait === undefined ? error : { ...error, retryAfterMs: wait };
}

/** How long the service asks to wait, which it says in milliseconds, in seconds or as a date. */
export function retryAfterMs(headers: Headers, now: number): number | undefined {
  const exact = headers.get("retry-after-ms")?.trim() ?? "";
  if (/^\d+(?:\.\d+)?$/.test(exact)) return Math.round(Number(exact));
  const value = headers.get("retry-after")?.trim() ?? "";
  if (/^\d+(?:\.\d+)?$/.test(value)) return Math.round(Number(value) * 1000);
  // `Date.parse` also makes dates of texts that are none.
  const date = /^[a-z]+,? .*\d\d:\d\d:\d\d/i.test(value) ? Date.parse(value) : Number.NaN;
  return Number.isNaN(date) ? undefined : Math.max(0, date - now);
}

/** The failure that was thrown on the way to a provider or while its answer came. */
export function exceptionError(failure: unknown, instance: ProviderAccess): MessageError {
  const { name } = instance;
  const host = URL.parse(instance.baseUrl)?.host || instance.baseUrl;
  const message = messageOf(failure);
  const kind = rec(failure).name;
  if (kind === "TimeoutError") {
    return {
      code: "provider_timeout",
      message: `${name} at ${host} took too long to respond`,
      retryable: true,
    };
  }
  if (kind === "NoResponseError") {
    return {
      code: "provider_timeout",
      message: `${name} at ${host} sent nothing for too long (${message.toLowerCase()})`,
      retryable: true,
    };
  }
  // What `fetch` throws when it can't connect or loses the connection.
  if (failure instanceof TypeError) {
    return {
      code: "provider_offline",
      message: `Cannot reach ${name} at ${host}`,
      retryable: true,
    };
  }
  return { code: "provider_error", message: redact(message, instance), retryable: false };
}

export function isAbortError(failure: unknown): boolean {
  const { name } = rec(failure);
  return name === "AbortError" || name === "TimeoutError";
}

export function isConnectionRefused(failure: unknown): boolean {
  const cause = rec(rec(failure).cause);
  // A host with several addresses fails once for each of them.
  const failures: unknown[] = Array.isArray(cause.errors) ? cause.errors : [];
  return [cause, ...failures].some((each) => rec(each).code === "ECONNREFUSED");
}

export function hostPort(baseUrl: string): string {
  const url = URL.parse(baseUrl);
  if (!url) return baseUrl;
  return `${url.hostname}:${url.port || (url.protocol === "https:" ? 443 : 80)}`;
}

export function noAnswerError(baseUrl: string, timeoutMs: number): string {
  const seconds = Math.round(timeoutMs / 1000);
  return `No answer from ${hostPort(baseUrl)} within ${seconds} seconds. Check that the server is running and that this computer can reach it (firewall, address, port).`;
}
