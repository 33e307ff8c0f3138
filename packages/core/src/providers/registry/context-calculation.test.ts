/*
 * Checks how a memory budget turns into a context length, and which state and sentence a model
 * gets when it can't be fitted. The models are one fallback model with different weights attached,
 * so the context length it starts with serves as the value that must survive a failed calculation.
 */
import { expect, test } from "vitest";
import { calculated } from "./context-calculation.ts";
import { fallbackModel } from "./fallback-model.ts";

/**
 * Weights are given in units of 10⁹ bytes but budgets in GiB, which is why a budget of 24 reads as
 * 25.8 GB in the sentences below.
 */
const GB = 1e9;
const metadata = {
  trainedContext: 131_072,
  layers: 32,
  kvHeads: 8,
  keyLength: 128,
  valueLength: 128,
};
const ollama = { id: "o", type: "ollama", vramGiB: 24 } as const;
const model = fallbackModel(ollama, "m");
const sized = (modelBytes: number, hostBytes?: number) => ({
  ...model,
  contextEstimate: { modelBytes, metadata, hostBytes },
});

test("a context is fitted into the memory budget", () => {
  expect(calculated(sized(4.92 * GB), { ...ollama, vramGiB: 8 })).toMatchObject({
    contextLength: 23_040,
    calculatedContextLength: 23_040,
    calculation: { state: "calculated" },
  });
  // Of 30 GB, 20 GB stay in system memory, so 10 GB count and the model fits a budget that 30 GB
  // would exceed.
  const { calculation } = calculated(sized(30 * GB, 20 * GB), ollama);
  expect(calculation).toEqual({
    state: "calculated",
    detail:
      "20 GB of its 30 GB is a lookup table the server keeps in system memory, so 10 GB count against the memory budget.",
  });
});

// In the second row 30 − 4.7 leaves 25.3 GB, just under the 25.8 GB budget and still too large.
// The bare model has neither an estimate nor a reason for lacking one, hence "pending".
test.each([
  [
    sized(40.04 * GB),
    ollama,
    "too-large",
    "Its weights are 40 GB, which leaves too little of the 25.8 GB memory budget for a usable context. Raise the budget or pick a smaller model.",
  ],
  [
    sized(30 * GB, 4.7 * GB),
    { ...ollama, modelsAtOnce: 2 },
    "too-large",
    "Its weights are 25.3 GB (without the table kept in system memory), which leaves too little of the 25.8 GB memory budget (shared by 2 models loaded at once) for a usable context. Raise the budget or pick a smaller model.",
  ],
  [sized(GB), { ...ollama, modelsAtOnce: 0.5 }, "unsupported", /^The memory settings of this/],
  [model, ollama, "pending", /^Not worked out yet\./],
  [
    { ...model, contextUnsized: { reason: "architecture", architecture: "rwkv" } as const },
    ollama,
    "unsupported",
    /of the rwkv architecture from its metadata/,
  ],
  [sized(GB), { type: "llamacpp", vramGiB: 24 } as const, "not-applicable", /^Only Ollama models/],
])("a model that can't be fitted says why: %#", (unfit, provider, state, detail) => {
  const result = calculated(unfit, provider);
  expect(result.calculation).toEqual({
    state,
    detail: typeof detail === "string" ? detail : expect.stringMatching(detail),
  });
  // A model that can't be fitted keeps the context length it came with.
  expect(result.contextLength).toBe(model.contextLength);
});

test("without a budget nothing is calculated", () => {
  // No calculation field is added either: the model comes back as it was.
  expect(calculated(sized(GB), { type: "ollama" })).toEqual(sized(GB));
});
