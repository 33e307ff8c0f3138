/*
 * Tells whether a tool runs or thinking goes on; other steps never count.
 */
import type { StepItem } from "../transcript-types.ts";

export function isStepRunning(step: StepItem): boolean {
  if (step.kind === "tool") return step.running;
  return step.kind === "thinking" && step.active;
}
