/*
 * Checks how a model's developer is told from its id, and how the provider is worded.
 */
import { expect, test } from "vitest";
import { modelDeveloper, modelFacts } from "./model-facts.ts";

// The distilled model carries two names and the earlier pattern wins; `ollama` doesn't count as
// `llama`, which must follow the start or a separator.
test.each([
  ["meta-llama/Llama-3.1-8B", "Meta"],
  ["deepseek-r1-distill-llama-70b", "DeepSeek"],
  ["qwq-32b", "Alibaba Cloud (Qwen team)"],
  ["o3-mini", "OpenAI"],
  ["ollama-thing", null],
])("who made %s: %s", (modelId, developer) => {
  expect(modelDeveloper(modelId)).toBe(developer);
});

test("a model is served through its provider's name and kind", () => {
  const model = { ref: "p/x", providerId: "p", modelId: "x", displayName: "X" };
  const servedBy = (name?: string) =>
    modelFacts(model, name ? { type: "openai", name } : null).servedBy;
  expect([servedBy("Work"), servedBy("OpenAI"), servedBy()]).toEqual([
    "Work (OpenAI)",
    "OpenAI",
    "p",
  ]);
  // The id `x` matches no pattern, so the provider's type decides.
  expect(modelFacts(model, { type: "openai", name: "Work" }).developer).toBe("OpenAI");
});
