import type { MessageError } from "@velmora/protocol/messages";
import { readJson } from "../../http/read-capped.ts";
import type {
  AdapterDeps,
  HealthResult,
  ProviderAccess,
  ProviderInstance,
} from "../model-adapter.ts";
import {
  classifyError,
  exceptionError,
  hostPort,
  httpError,
  isAbortError,
  isConnectionRefused,
  ProviderHttpError,
} from "../provider-errors.ts";
import { unwell } from "../unwell.ts";

type Fetch = Pick<AdapterDeps, "fetch">;
type HeaderRecord = Readonly<Record<string, string>>;

/** The configured headers may replace the content type, and the sign-in replaces configured ones. */
export function jsonHeaders(
  instance: Pick<ProviderInstance, "headers">,
  auth: HeaderRecord = {},
): Record<string, string> {
  return mergedHeaders({ "content-type": "application/json" }, instance.headers, auth);
}

/** A later part replaces what an earlier one says. */
export function mergedHeaders(...parts: readonly HeaderRecord[]): Record<string, string> {
  const headers: Record<string, string> = {};
  for (const part of parts) {
    // Names that differ only in case would be sent as one header with both values.
    for (const [name, value] of Object.entries(part)) headers[name.toLowerCase()] = value;
  }
  return headers;
}

export function bearer(instance: Pick<ProviderInstance, "apiKey">): Record<string, string> {
  return instance.apiKey ? { authorization: `Bearer ${instance.apiKey}` } : {};
}

export type StreamedPost =
  | { readonly ok: true; readonly body: ReadableStream<Uint8Array> }
  | { readonly ok: false; readonly error: MessageError; readonly status: number };

/** Throws only when the exchange itself fails: no connection, or a cancellation. */
export async function postStream(
  deps: Fetch,
  instance: ProviderAccess,
  url: string,
  headers: HeaderRecord,
  body: object,
  signal: AbortSignal,
): Promise<StreamedPost> {
  const response = await deps.fetch(url, {
    method: "POST",
    headers,
    body: JSON.stringify(body),
    signal,
  });
  const { status } = response;
  if (!response.ok) return { ok: false, error: await httpError(response, instance), status };
  if (response.body) return { ok: true, body: response.body };
  const error = classifyError(instance, undefined, "", "empty response body");
  return { ok: false, error, status };
}

export interface JsonRequest {
  readonly method?: string;
  readonly headers: HeaderRecord;
  readonly body?: object;
  readonly signal?: AbortSignal;
}

/** The parsed answer. Throws a `ProviderHttpError` for a failed status. */
export async function requestJson(
  deps: Fetch,
  instance: ProviderAccess,
  url: string,
  { method = "GET", headers, body, signal }: JsonRequest,
): Promise<unknown> {
  const response = await deps.fetch(url, {
    method,
    headers,
    ...(body && { body: JSON.stringify(body) }),
    ...(signal && { signal }),
  });
  if (!response.ok) throw new ProviderHttpError(await httpError(response, instance));
  return readJson(response);
}

/** Reads more from a health answer than its status; undefined leaves the judgement to the status. */
export type InterpretHealth = (
  response: Response,
  latencyMs: number,
) => HealthResult | undefined | Promise<HealthResult | undefined>;

/** A server that can't be reached is an answer; only a cancellation is thrown. */
export async function probe(
  deps: Fetch,
  instance: ProviderAccess,
  url: string,
  headers: HeaderRecord,
  signal?: AbortSignal,
  interpret?: InterpretHealth,
): Promise<HealthResult> {
  const start = performance.now();
  let response: Response;
  try {
    response = await deps.fetch(url, { headers, ...(signal && { signal }) });
  } catch (failure) {
    if (signal?.aborted || isAbortError(failure)) throw failure;
    const error = isConnectionRefused(failure)
      ? `Nothing is listening at ${hostPort(instance.baseUrl)}.`
      : exceptionError(failure, instance).message;
    return unwell(error);
  }
  const latencyMs = Math.round(performance.now() - start);
  const told = await interpret?.(response, latencyMs);
  if (told) return told;
  if (!response.ok) {
    const { message } = await httpError(response, instance);
    return { ok: false, latencyMs, warnings: [], error: message };
  }
  // An unread body would keep the connection.
  if (!response.bodyUsed) await response.body?.cancel();
  return { ok: true, latencyMs, warnings: [] };
}
