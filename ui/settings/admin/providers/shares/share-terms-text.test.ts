/*
 * Checks the wording for each kind of limit, and how numbers are rounded in it.
 */
import { expect, test } from "vitest";
import { shareTermsText } from "./share-terms-text.ts";

/**
 * Leaves maxPlanPercent out altogether, which must read the same as having no plan limit.
 */
const unlimited = {
  endsAt: null,
  maxTokens: null,
  maxCostUsd: null,
  usedTokens: 1500,
  usedCostUsd: 0,
};

test.each([
  [{}, "1.5k tokens used"],
  [{ maxTokens: 500_000 }, "1.5k of 500k tokens"],
  [{ maxCostUsd: 5, usedCostUsd: 0.0421 }, "$0.042 of $5.00"],
  [{ maxPlanPercent: 50, usedTokens: 999_950 }, "1000k tokens used, until the plan is 50% used"],
  [{ usedTokens: 1_150 }, "1.2k tokens used"],
])("a share with %o", (terms, text) => {
  expect(shareTermsText({ ...unlimited, ...terms })).toBe(text);
});
