import { expect, test } from "vitest";
import type { ProviderInstance } from "./model-adapter.ts";
import { classifyError, exceptionError, httpError, noAnswerError } from "./provider-errors.ts";

const instance: ProviderInstance = {
  id: "acme",
  type: "openai-compatible",
  name: "Acme",
  baseUrl: "https://api.acme.test:8443/v1",
  apiKey: "sk-0123456789",
  headers: { "x-short": "v1", authorization: "Bearer other-secret" },
};

test.each([
  [429, "", "Current quota was exceeded", "provider_quota", "Acme usage limit reached: Current"],
  [401, "insufficient_quota", "", "provider_quota", "Acme usage limit reached"],
  [429, "rate_limit_exceeded", "for your plan", "provider_quota", "Acme usage limit reached"],
  [403, "", "", "provider_auth", "Acme rejected the credentials (403)"],
  [400, "invalid_api_key", "", "provider_auth", "Acme rejected the credentials (400)"],
  [404, "", "no model named x", "model_not_found", "Model not found: no model named x"],
  [undefined, "not_found", "", "model_not_found", "Model not found"],
  [404, "", "", "provider_error", "Acme endpoint not found (404) — check the base URL"],
  [400, "", "prompt is too long: 9", "context_overflow", "The conversation is too long for this"],
  [400, "", "exceeds the available context size", "context_overflow", "The conversation is too"],
  [400, "", "Your request exceeded model token limit: 9", "context_overflow", "The conversation"],
  [400, "", "loaded with context length of only 4096 tokens", "context_overflow", "The conver"],
  [422, "", "`inputs` tokens + `max_new_tokens` must be <= 9", "context_overflow", "The conversa"],
  [400, "", "n_keep: 5000 >= n_ctx: 4096", "context_overflow", "The conversation is too long"],
  [429, "", "beyond the context window", "provider_busy", "Acme is busy or unavailable (429)"],
  [500, "", "Failed to parse input at pos 3", "model_output_invalid", "The model's reply didn't"],
  [400, "", "Failed to parse input at pos 3", "provider_error", "Acme request failed (400)"],
  [503, "", "", "provider_busy", "Acme is busy or unavailable (503)"],
  [undefined, "overloaded_error", "", "provider_busy", "Acme is busy or unavailable"],
  [undefined, "error", "odd", "provider_error", "Acme request failed: odd"],
  [undefined, "invalid_request", "odd", "provider_error", "Acme request failed: odd"],
])("status %s, kind %j, message %j is %s", (status, kind, message, code, told) => {
  const error = classifyError(instance, status, kind, message);
  expect(error).toMatchObject({ code, message: expect.stringContaining(told) });
  const passing = ["provider_busy", "model_output_invalid"].includes(code) || kind === "error";
  expect(error.retryable).toBe(passing);
});

test("no secret of the provider gets into a message, also without its scheme", () => {
  const { message } = classifyError(
    instance,
    400,
    "",
    "key sk-0123456789 or other-secret, Bearer other-secret, v1",
  );
  expect(message).toBe("Acme request failed (400): key *** or ***, ***, v1");
  expect(exceptionError(new Error("bad sk-0123456789"), instance).message).toBe("bad ***");
});

test("a failed response is read from whatever body it has", async () => {
  const read = (body: string, init: ResponseInit) => httpError(new Response(body, init), instance);
  const waits = { "retry-after": "7" };
  expect(await read('{"error":"asleep"}', { status: 503, headers: waits })).toEqual({
    code: "provider_busy",
    message: "Acme is busy or unavailable (503): asleep",
    retryable: true,
    retryAfterMs: 7000,
  });
  expect(await read("", { status: 401, headers: waits })).not.toHaveProperty("retryAfterMs");
  const past = { "retry-after": "Wed, 21 Oct 2015 07:28:00 GMT" };
  expect(await read("", { status: 429, headers: past })).toMatchObject({ retryAfterMs: 0 });
  const odd = { "retry-after": "try 5" };
  expect(await read("", { status: 429, headers: odd })).not.toHaveProperty("retryAfterMs");

  const exact = { "retry-after-ms": "1500", "retry-after": "2" };
  const listed = '[{"error":{"code":503,"message":"asleep"}}]';
  expect(await read(listed, { status: 503, headers: exact })).toMatchObject({
    message: "Acme is busy or unavailable (503): asleep",
    retryAfterMs: 1500,
  });

  const nested = '{"error":{"type":"authentication_error","message":"who?"}}';
  expect(await read(nested, { status: 400 })).toMatchObject({ code: "provider_auth" });
  const page = await read("<html>Bad Gateway</html>", { status: 502, statusText: "Bad Gateway" });
  expect(page.message).toBe("Acme is busy or unavailable (502): Bad Gateway");
  const long = await read("x".repeat(500), { status: 400 });
  expect(long.message).toBe(`Acme request failed (400): ${"x".repeat(300)}…`);
});

test("a thrown failure tells which server was silent or away", () => {
  const at = "Acme at api.acme.test:8443";
  const silent = Object.assign(new Error("No response for 15 minutes"), {
    name: "NoResponseError",
  });
  expect([
    exceptionError(new DOMException("late", "TimeoutError"), instance),
    exceptionError(silent, instance),
    exceptionError(new TypeError("fetch failed"), instance),
  ]).toEqual([
    { code: "provider_timeout", message: `${at} took too long to respond`, retryable: true },
    {
      code: "provider_timeout",
      message: `${at} sent nothing for too long (no response for 15 minutes)`,
      retryable: true,
    },
    { code: "provider_offline", message: `Cannot reach ${at}`, retryable: true },
  ]);
  expect(noAnswerError("http://gpu/v1", 6_000)).toMatch(
    /^No answer from gpu:80 within 6 seconds\./,
  );
});
