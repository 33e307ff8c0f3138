/*
 * Runs pairs of a model and an override through applyOverrides and compares only the fields that a
 * row names. Two models that differ in context length, 128,000 and 32,000 tokens, show how the
 * automatic prompt size moves with it.
 */
import type { ModelOverride } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import type { ListedModel } from "../model-adapter.ts";
import { applyOverrides } from "./apply-overrides.ts";
import { fallbackModel } from "./fallback-model.ts";

/**
 * With provider "p" its ref is "p/some-model", the key under which the test files each override.
 */
const listed: ListedModel = {
  ...fallbackModel({ id: "p", type: "openai-compatible" }, "some-model"),
  contextLength: 128_000,
  source: "detected",
};
const small = { ...listed, contextLength: 32_000 };

// Raising the small model to 64,000 tokens turns its size from light to standard, as the size
// follows the overridden context. Where promptTier and promptSize disagree, promptSize decides.
test.each<[ListedModel, ModelOverride, object]>([
  [listed, {}, { source: "detected", hidden: false, favorite: false, order: 1000 }],
  [listed, { hidden: false }, { source: "override", hidden: false }],
  [listed, { manual: true, systemPrompt: "Be brief." }, { source: "detected" }],
  [listed, {}, { promptSize: "standard", tier: "full" }],
  [small, {}, { promptSize: "light", tier: "compact" }],
  [
    small,
    { promptTier: "full" },
    { promptSize: "standard", promptSizeAuto: "light", tier: "full" },
  ],
  [small, { contextLength: 64_000 }, { promptSize: "standard", contextLength: 64_000 }],
  [listed, { promptTier: "full", promptSize: "light" }, { promptSize: "light", tier: "compact" }],
  [
    listed,
    { toolCalling: "none", vision: true, maxOutputTokens: 9, temperature: 0, displayName: "Mine" },
    {
      capabilities: { ...listed.capabilities, tools: "none", vision: true },
      maxOutput: 9,
      temperature: 0,
      displayName: "Mine",
    },
  ],
])("overrides count over what the provider says: %#", (model, override, expected) => {
  expect(applyOverrides(model, { "p/some-model": override })).toMatchObject(expected);
  // Overrides are looked up by ref, so hiding another model leaves this one visible.
  expect(applyOverrides(model, { "p/other": { hidden: true } }).hidden).toBe(false);
});
