import type { StepItem } from "../transcript-types.ts";
import { MEMORY_TOOL_NAMES } from "./group-memory-steps.ts";
import { asRecord } from "./tool-call-input.ts";

/** Calls that say more than a row of a list can. */
export const SEPARATE_STEP_TOOLS: ReadonlySet<string> = new Set([
  "ExitPlanMode",
  "Agent",
  ...MEMORY_TOOL_NAMES,
]);

export const isBackgroundBash = (step: StepItem): boolean =>
  step.kind === "tool" &&
  step.call.name === "Bash" &&
  asRecord(step.call.input).run_in_background === true;

/** Whether a step stands below the compact list instead of in it. */
export function isShownInFull(step: StepItem, showsThinking: boolean): boolean {
  if (step.kind !== "tool") return showsThinking;
  return SEPARATE_STEP_TOOLS.has(step.call.name) || isBackgroundBash(step);
}
