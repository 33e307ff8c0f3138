/*
 * Checks how model ids find their catalog entry, prompt tier and effort level, and how a listed
 * model is put together. The catalog cases use the real tables, so adding a newer model to a
 * family can change what they expect.
 */
import { expect, test } from "vitest";
import { listedModel } from "./listed-model.ts";
import { anthropicCatalog, anthropicRecommendedEffort, openaiCatalog } from "./model-catalog.ts";
import { promptSizeFor, tierFor } from "./prompt-tier.ts";
import { ALL_EFFORTS, clampEffort, providerEffort } from "./provider-efforts.ts";

test("dated ids find their model, and an older model isn't taken for a newer one", () => {
  expect(anthropicCatalog("claude-sonnet-4-5-20250929")?.displayName).toBe("Claude Sonnet 4.5");
  expect(openaiCatalog("gpt-5-mini-2025-08-07")?.displayName).toBe("GPT-5 mini");
  // Its catalog keys go on to "claude-opus-5-6", which this id doesn't begin with, and 5 is older
  // than 5.6, so no sibling stands in. The recommendations do have a key for it.
  expect(anthropicCatalog("claude-opus-5")).toBeUndefined();
  expect(anthropicRecommendedEffort("claude-opus-5")?.chat).toBe("high");
  // A plain lookup would find the constructor that every object inherits.
  expect(openaiCatalog("constructor")).toBeUndefined();
});

test("a model newer than all of its family is like the newest, and an older one stays unknown", () => {
  const named = (displayName: string, entry: object | undefined) => ({ ...entry, displayName });
  // Version 6.10 counts as 6010 and 6.2 as 6002, so it is the newer one; read as decimals, it
  // would be the older. The date isn't part of the family.
  expect(openaiCatalog("gpt-6.10-sol-2027-02-01")).toEqual(
    named("gpt-6.10-sol-2027-02-01", openaiCatalog("gpt-6.2-sol")),
  );
  expect(anthropicCatalog("claude-opus-6")?.contextLength).toBe(1_000_000);
  expect(anthropicRecommendedEffort("claude-fable-6-1")?.code).toBe("high");
  // In turn: older than the newest without a name, a family without entries, and two ids without a
  // version after "gpt-".
  for (const id of ["gpt-5.3", "gpt-7-nova", "gpt-oss-20b", "gpt-next"]) {
    expect(openaiCatalog(id)).toBeUndefined();
  }
});

// The maker's path is cut off, so "claude-like/" doesn't make a Claude, and "minimax" isn't small,
// since "mini" has to stand between separators. The window matters only for the compact tier.
test.each([
  ["qwen3:235b-a22b", 131_072, "full", "standard"],
  ["qwen3.5-coder-480b", 32_768, "full", "standard"],
  ["z-ai/glm-4.6", 32_768, "full", "standard"],
  ["z-ai/glm-4.5-air", 131_072, "compact", "light"],
  ["claude-like/llama-3", 131_072, "compact", "standard"],
  ["llama-3", 32_768, "compact", "light"],
  ["phi-4-mini", 131_072, "compact", "light"],
  ["minimax-m1", 131_072, "compact", "standard"],
])("%s with a window of %i gets the %s, %s prompt", (modelId, window, tier, size) => {
  expect(tierFor("ollama", modelId)).toBe(tier);
  expect(promptSizeFor(modelId, tierFor("ollama", modelId), window)).toBe(size);
});

test("an effort becomes a level that the model takes", () => {
  const clamped = (effort: "low" | "xhigh" | "max", levels?: string[]) =>
    clampEffort(effort, levels, ALL_EFFORTS);
  expect(clamped("max", ["low", "medium", "high"])).toBe("high");
  // Nothing is at or below "low", so the lowest level on offer is taken, whatever the order of the
  // list.
  expect(clamped("low", ["high", "medium"])).toBe("medium");
  expect(clamped("xhigh")).toBe("xhigh");
  // None of the listed levels is in the known order, so the wanted one passes unchanged.
  expect(clamped("xhigh", ["turbo"])).toBe("xhigh");
  expect(providerEffort("ultracode")).toBe("xhigh");
});

test("a listed model leaves out an empty list of levels", () => {
  // Fails the test here if the entry is gone, which also rules out undefined for the type.
  const { capabilities } = openaiCatalog("gpt-4o") ?? expect.fail();
  const known = { displayName: "L", contextLength: 1, maxOutput: 1, source: "detected" } as const;
  expect(
    listedModel({ id: "gpu", type: "ollama" }, "org/l:8b", {
      ...known,
      capabilities,
      effortLevels: [],
    }),
  ).toEqual({
    ...known,
    capabilities,
    ref: "gpu/org/l:8b",
    providerId: "gpu",
    modelId: "org/l:8b",
    tier: "compact",
  });
});
