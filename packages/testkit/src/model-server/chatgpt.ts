/*
 * Puts the rules of the ChatGPT backend around the shared Responses format: a model list, a
 * stricter request check, and the usage of the plan. The two usage windows are constants that
 * appear both as reply headers and as the JSON of the usage route, so both report the same
 * percentages.
 */
import type { IncomingHttpHeaders } from "node:http";
import type { JsonObject } from "./json.ts";
import { responses } from "./responses.ts";
import { bearerOf, invalid, type Service, type ServiceError } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

/**
 * `resetAfter` is in seconds, counted from the moment the window is rendered.
 */
const WINDOWS = {
  primary: { used: 12, minutes: 300, resetAfter: 3600 },
  secondary: { used: 40, minutes: 10_080, resetAfter: 86_400 },
};

/** The backend of the ChatGPT plans: Responses with fewer fields and with the plan's usage in the headers. */
export function chatgpt({ models }: ServiceOptions): Service {
  return {
    // The type goes out under `code`, and there is no `type` member.
    errorBody: ({ type, message }) => ({ error: { code: type, message } }),
    keyOf: bearerOf,
    routes: {
      "GET /backend-api/codex/models": (exchange) => {
        if (!exchange.log.query.get("client_version"))
          exchange.json({ detail: "client_version: Field required" }, 400);
        else exchange.json({ models: models.map(entryOf) });
      },
      "POST /backend-api/codex/responses": {
        ...responses,
        headers: Object.fromEntries(Object.entries(WINDOWS).flatMap(headersOf)),
        // The backend's own rules come first, and the general check runs only when they pass. The
        // inner `refusal` is the function below, not this property.
        refusal: (body, headers) => refusal(body, headers) ?? responses.refusal(body, headers),
      },
      "GET /backend-api/wham/usage": (exchange) =>
        exchange.json({
          plan_type: "plus",
          rate_limit: {
            primary_window: windowOf(WINDOWS.primary),
            secondary_window: windowOf(WINDOWS.secondary),
          },
        }),
    },
  };
}

type Models = ServiceOptions["models"];

/**
 * The position in the script becomes the priority. `entry` comes last and can override any member;
 * a `thinking` that is no array gives no levels.
 */
function entryOf({ id, name, context, thinking, entry }: Models[number], place: number) {
  return {
    slug: id,
    display_name: name ?? id,
    visibility: "list",
    priority: place,
    context_window: context ?? 272_000,
    supported_reasoning_levels: (Array.isArray(thinking) ? thinking : []).map((effort) => ({
      effort,
    })),
    ...entry,
  };
}

/**
 * `in` catches a field by its presence, so `temperature: 0` is refused too. Empty instructions
 * count as missing.
 */
function refusal(body: JsonObject, headers: IncomingHttpHeaders): ServiceError | undefined {
  if (!headers["chatgpt-account-id"]) return invalid("Missing chatgpt-account-id");
  const extra = ["max_output_tokens", "temperature", "top_p"].find((field) => field in body);
  if (extra) return invalid(`Unsupported parameter: ${extra}`);
  return body.instructions ? undefined : invalid("Instructions are required");
}

type UsageWindow = (typeof WINDOWS)["primary"];

/**
 * Runs once, when the service is built, so the reset time in the headers stays fixed. The first
 * window yields `x-codex-primary-used-percent` with "12".
 */
function headersOf([name, { used, minutes, resetAfter }]: [string, UsageWindow]) {
  return [
    [`x-codex-${name}-used-percent`, String(used)],
    [`x-codex-${name}-window-minutes`, String(minutes)],
    [`x-codex-${name}-reset-at`, String(Math.floor(Date.now() / 1000) + resetAfter)],
  ];
}

/**
 * Runs per request, so the reset time moves along with the clock. 300 minutes become 18000
 * seconds.
 */
function windowOf({ used, minutes, resetAfter }: UsageWindow) {
  return {
    used_percent: used,
    limit_window_seconds: minutes * 60,
    reset_after_seconds: resetAfter,
    reset_at: Math.floor(Date.now() / 1000) + resetAfter,
  };
}
