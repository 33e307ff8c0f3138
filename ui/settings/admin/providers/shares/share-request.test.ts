/*
 * Pins down the rules behind the share form without rendering it: which providers can be shared
 * and with which limits, when a form is complete, and how amounts are converted for the request.
 */
import { expect, test } from "vitest";
import {
  canShareProvider,
  emptyShareForm,
  isShareComplete,
  shareLimitOptions,
  shareRequest,
} from "./share-request.ts";

test("what a share may hold depends on the provider", () => {
  const labels = (type: "copilot" | "chatgpt" | "openai") =>
    shareLimitOptions(type).map(({ label }) => label);
  expect(labels("copilot")).toEqual(["No limit", "Tokens"]);
  expect(labels("chatgpt")).toEqual(["No limit", "Tokens", "Share of the plan"]);
  expect(labels("openai")).toEqual(["No limit", "Tokens", "Spend (USD)"]);
  const compatible = (baseUrl: string) => canShareProvider({ type: "openai-compatible", baseUrl });
  // Same type, different address: a host on a private network rules sharing out, while a public
  // one allows it. Ollama below is refused for its type, even at a public address.
  expect(compatible("http://192.168.1.7:1234/v1")).toBe(false);
  expect(compatible("https://models.example.com/v1")).toBe(true);
  expect(canShareProvider({ type: "ollama", baseUrl: "https://models.example.com" })).toBe(false);
});

test.each([
  ["plan", "50", true],
  ["plan", "0.5", false],
  ["plan", "101", false],
  ["spend", "2,5", true],
  ["tokens", "", false],
  ["none", "", true],
] as const)("a limit by %s of “%s”", (limit, amount, valid) => {
  // Only the amount decides the first check: all models are chosen by default and the terms are
  // accepted. The other two each break one further condition, so they fail even for a valid
  // amount.
  const form = { ...emptyShareForm, limit, amount, acceptsTerms: true };
  expect(isShareComplete(form, "chatgpt")).toBe(valid);
  expect(isShareComplete({ ...form, acceptsTerms: false }, "chatgpt")).toBe(false);
  expect(isShareComplete({ ...form, allModels: false }, "openai")).toBe(false);
});

test("amounts are sent in the units that the backend counts", () => {
  const provider = { id: "ours", type: "openai" } as const;
  const sent = (limit: "tokens" | "spend", amount: string) =>
    shareRequest({ ...emptyShareForm, limit, amount }, provider);
  expect(sent("tokens", "500")).toMatchObject({ maxTokens: 500_000, maxCostUsd: null });
  expect(sent("spend", "2,5")).toMatchObject({ maxTokens: null, maxCostUsd: 2.5 });
});
