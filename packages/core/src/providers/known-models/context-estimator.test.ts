/*
 * Checks the context estimate by changing one base case, a model of 4.92 GB on 8 GiB, a little at
 * a time. The expected token counts are worked out from the estimator's reserve, weight overhead
 * and rounding, so a change to any of those constants moves them.
 */
import { expect, test } from "vitest";
import { budgetBytes, type ContextInputs, estimateContextResult } from "./context-estimator.ts";

/**
 * One token takes 32 * 8 * (128 + 128) * 2 = 131072 bytes.
 */
const metadata = {
  trainedContext: 131072,
  layers: 32,
  kvHeads: 8,
  keyLength: 128,
  valueLength: 128,
};
/**
 * 8 GiB less the reserve of 0.5 GiB and 1.02 times the weights leaves 3,034,663,680 bytes: 23152
 * tokens, rounded down to 23040, a multiple of 256.
 */
const inputs: ContextInputs = { vramGiB: 8, modelBytes: 4_920_000_000, metadata };
/**
 * As much as 8192 tokens take: 23152 - 8192 = 14960, rounded down to 14848.
 */
const state = 1024 ** 3;

test.each<[string, Partial<ContextInputs>, object]>([
  ["what is left holds the context", {}, { tokens: 23040 }],
  ["never more than the model was trained for", { vramGiB: 24 }, { tokens: 131072 }],
  ["every request needs its own", { parallelRequests: 2 }, { tokens: 11520 }],
  ["every model needs its own", { vramGiB: 16, modelsAtOnce: 2 }, { tokens: 23808 }],
  ["weights in system memory don't count", { hostBytes: 920_000_000 }, { tokens: 30208 }],
  [
    "a window has its place whatever the length",
    { metadata: { ...metadata, window: { size: 4096, kvBytesPerToken: 131072 } } },
    { tokens: 17920 },
  ],
  ["a state too", { metadata: { ...metadata, stateBytes: state } }, { tokens: 14848 }],
  [
    "layers that differ are counted together",
    { metadata: { ...metadata, kvBytesPerToken: 65536 } },
    { tokens: 46080 },
  ],
  ["too large", { vramGiB: 4 }, { reason: "fit", availableBytes: 0 }],
  ["no budget", { vramGiB: undefined }, { reason: "budget" }],
  ["no size", { modelBytes: 0 }, { reason: "size" }],
  ["no metadata", { metadata: undefined }, { reason: "metadata" }],
  ["no models", { modelsAtOnce: 0 }, { reason: "invalid" }],
  ["half a request", { parallelRequests: 1.5 }, { reason: "invalid" }],
])("%s", (_, changes, result) => {
  // An undefined in the changes overwrites the base value, which is how the cases without a budget
  // or metadata work.
  expect(estimateContextResult({ ...inputs, ...changes })).toEqual(result);
});

test("a part as large as the whole is no part", () => {
  expect([budgetBytes(9, 4), budgetBytes(9, 9), budgetBytes(9)]).toEqual([5, 9, 9]);
});
