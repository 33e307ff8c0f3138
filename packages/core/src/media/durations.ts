/*
 * Fits a wanted clip length to what a model can make, and holds the small number helpers for it.
 */
import type { VideoDurations } from "@velmora/protocol/images";

/** The nearest length that a model makes, in seconds. */
export function fitSeconds(durations: VideoDurations, wanted: number): number {
  // An empty list has no nearest entry, so the wanted length passes through unchanged.
  if (durations.kind === "list") return nearestOf(durations.seconds, wanted) ?? wanted;
  const { min, max, step } = durations;
  const clamped = clamp(wanted, min, max);
  // Steps count from the minimum, not from zero: with min 5, step 4 and 12 wanted, 7 / 4 rounds to
  // 2 and gives 13. Rounding up can pass the maximum, hence the second clamp.
  const seconds = step ? min + roundToMultiple(clamped - min, step) : clamped;
  return Math.round(clamp(seconds, min, max) * 100) / 100;
}

/** As in "This model makes 4, 6, 8 seconds". */
export function describeDurations(durations: VideoDurations): string {
  if (durations.kind === "list") return `${durations.seconds.join(", ")} seconds`;
  const { min, max, step } = durations;
  return `${min} to ${max} seconds${step ? ` in steps of ${step}` : ""}`;
}

/** Of two equally near ones, the smaller. */
export function nearestOf(numbers: readonly number[], wanted: number): number | undefined {
  const distance = (number: number) => Math.abs(number - wanted);
  // Sorts a copy, so the caller's list keeps its order.
  return numbers.toSorted((a, b) => distance(a) - distance(b) || a - b)[0];
}

export const clamp = (value: number, min: number, max: number) =>
  Math.min(Math.max(value, min), max);

export const roundToMultiple = (value: number, base: number) => Math.round(value / base) * base;
