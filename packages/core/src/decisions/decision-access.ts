import type { HttpFetch } from "../http/follow-redirects.ts";
import { readJson } from "../http/read-capped.ts";
import { bearer, jsonHeaders } from "../providers/http/provider-request.ts";

/** What an owner of decision models wants to see. */
export interface DecisionAccess {
  readonly apiKey?: string | undefined;
  readonly headers: Readonly<Record<string, string>>;
}

export const accessHeaders = (access: DecisionAccess) => jsonHeaders(access, bearer(access));

/** Asks a server for JSON, with a POST when there is a body. Fails for a failed status. */
export type GetJson = (url: string, body?: object) => Promise<unknown>;

export function jsonReader(fetch: HttpFetch, access: DecisionAccess, signal: AbortSignal): GetJson {
  return async (url, body) => {
    const response = await fetch(url, {
      method: body ? "POST" : "GET",
      headers: accessHeaders(access),
      ...(body && { body: JSON.stringify(body) }),
      signal,
    });
    if (response.ok) return readJson(response);
    // An unread body would keep the connection.
    await response.body?.cancel();
    throw new Error(`${url} answered ${response.status}`);
  };
}
