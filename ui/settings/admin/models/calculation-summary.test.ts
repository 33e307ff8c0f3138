/*
 * Checks the toast's wording and tone for a mixed result, a full success, nothing to calculate and
 * no budget.
 */
import type { ContextCalculation } from "@velmora/protocol/models";
import { expect, test } from "vitest";
import { calculationSummary } from "./calculation-summary.ts";

/**
 * Each model gets a `contextUnsized`, but the summary reads its architecture only for the state
 * "unsupported".
 */
const model = (state: ContextCalculation["state"], architecture?: string) => ({
  calculation: { state },
  contextUnsized: { reason: "architecture", architecture } as const,
});

test("the summary counts what doesn't fit, and names who couldn't be asked", () => {
  // Of these five the "not-applicable" one is left out, hence "1 of 4" below.
  const models = [
    model("calculated"),
    model("too-large"),
    model("too-large"),
    model("unsupported", "mamba"),
    model("not-applicable"),
  ];
  expect(calculationSummary(models, true, ["Attic", "Cellar"])).toEqual({
    tone: "warning",
    title: "Calculated 1 of 4 models",
    description:
      "2 don’t fit the memory budget; 1 can’t be read (mamba). Hover the note under a model’s context for the reason. Attic, Cellar couldn’t be reached; their models keep the last calculation.",
  });
  expect(calculationSummary([model("calculated")], true, [])).toEqual({
    tone: "success",
    title: "Calculated 1 of 1 models",
    description: "Each fits the memory budget.",
  });
  expect(calculationSummary([model("not-applicable")], true, []).title).toBe(
    "Nothing to calculate",
  );
  // The missing budget decides, even though one of these models is calculated.
  expect(calculationSummary(models, false, []).title).toBe("No memory budget is set");
});
