import { ULTRACODE_LEVEL } from "@velmora/protocol/effort";
import type { Effort } from "@velmora/protocol/models";

export const BASIC_EFFORTS = ["low", "medium", "high"] as const satisfies readonly Effort[];
export const OPENAI_EFFORTS = [...BASIC_EFFORTS, "xhigh"] as const satisfies readonly Effort[];
export const ALL_EFFORTS = [...OPENAI_EFFORTS, "max"] as const satisfies readonly Effort[];

/** The level that providers know for an effort. */
export function providerEffort(effort: Effort): Exclude<Effort, "ultracode"> {
  return effort === "ultracode" ? ULTRACODE_LEVEL : effort;
}

/** For services that know only three levels. */
export function basicEffort(effort: Effort): (typeof BASIC_EFFORTS)[number] {
  return effort === "low" || effort === "medium" ? effort : "high";
}

/**
 * The nearest level that the model takes at or below the wanted one, else its lowest.
 * @param supported as the provider names them; nothing known means any level
 * @param order the provider's levels from the lowest up
 */
export function clampEffort<Level extends Effort>(
  effort: Level,
  supported: readonly string[] | undefined,
  order: readonly Level[],
): Level {
  if (!supported?.length || supported.includes(effort)) return effort;
  const offered = order.filter((level) => supported.includes(level));
  const wanted = order.indexOf(effort);
  return offered.findLast((level) => order.indexOf(level) <= wanted) ?? offered[0] ?? effort;
}
