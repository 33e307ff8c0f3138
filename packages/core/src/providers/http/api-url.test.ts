/*
 * Checks how a path joins a base address with or without a version in it.
 */
import { expect, test } from "vitest";
import { apiUrl, rootUrl } from "./api-url.ts";

// Only a path segment of "v" and a digit counts as a version, so neither the host v1.host nor
// /vault removes the path's /v1.
test.each([
  ["http://gpu:8080", "/v1/models", "http://gpu:8080/v1/models"],
  ["http://gpu:8080/v1/", "/v1/models", "http://gpu:8080/v1/models"],
  ["https://host/api/v4", "/v1/chat/completions", "https://host/api/v4/chat/completions"],
  ["https://host/v1beta", "/v1/models", "https://host/v1beta/models"],
  ["https://host/V2/openai", "/v1/models", "https://host/V2/openai/models"],
  ["https://v1.host/vault", "/v1/models", "https://v1.host/vault/v1/models"],
  ["https://host/v1", "/health", "https://host/v1/health"],
])("%s with %s", (base, path, url) => expect(apiUrl(base, path)).toBe(url));

test("a server's own endpoints stand beside its versioned ones", () => {
  expect(rootUrl("http://gpu:8080/v1/", "/props")).toBe("http://gpu:8080/props");
  // Unlike apiUrl, rootUrl minds the case.
  expect(rootUrl("http://gpu:8080/V1", "/props")).toBe("http://gpu:8080/V1/props");
});
