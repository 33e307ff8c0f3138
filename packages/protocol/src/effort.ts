/**
 * How hard a model works. A session stores one level, whatever its model can take: from it follow
 * what the effort control shows, what a request carries, and what only the prompt can ask for.
 */
import { Effort, type ModelInfo, type ReasoningSupport } from "./models.ts";
import type { Mode } from "./settings.ts";

/** From the lowest up. */
export const ORDER: readonly Effort[] = Effort.options;
export const LEVELS: readonly Effort[] = ORDER.filter((level) => level !== "ultracode");

/** Stands in for Ultracode where Ultracode itself can't be used. */
export const ULTRACODE_LEVEL = "xhigh" satisfies Effort;
/** The most sub-agents that one request may start in an Ultracode turn. */
export const ULTRACODE_MAX_SUBAGENTS = 24;

export type Guidance = "brief" | "careful" | "thorough" | "exhaustive";

/** The word that names the prompt's note for a level which the model can't be sent. */
export const GUIDANCE: Readonly<Partial<Record<Effort, Guidance>>> = {
  low: "brief",
  high: "careful",
  xhigh: "thorough",
  max: "exhaustive",
};

/** What the ladder reads of a `ModelInfo`. */
export type EffortModel = Pick<ModelInfo, "effortLevels" | "recommendedEffort" | "effortStops"> & {
  capabilities: { reasoning: ReasoningSupport };
};
type MaybeModel = EffortModel | null | undefined;

/** Both are on unless they are false. */
export interface EffortOptions {
  ultracode?: boolean | undefined;
  /** The session's thinking switch. */
  thinking?: boolean | undefined;
}

/** The level that a session keeps. */
export function sessionEffort(level: Effort | null, mode: Mode): Effort | null {
  return level === "ultracode" && mode !== "code" ? "max" : level;
}

/** What the effort control offers. */
export function effortChoices(model: MaybeModel, mode: Mode, options?: EffortOptions): Effort[] {
  const levels = modelEfforts(model);
  return offersUltracode(model, mode, options) ? [...levels, "ultracode"] : levels;
}

/** Where the effort control starts. */
export function recommendedEffort(model: MaybeModel, mode: Mode): Effort | null {
  const native = nativeEfforts(model);
  const wanted = model?.recommendedEffort?.[mode] ?? "medium";
  return clamp(wanted, native.length > 0 ? native : modelEfforts(model));
}

/** The level that the effort control shows for a stored one. */
export function shownEffort(
  stored: Effort | null,
  model: MaybeModel,
  mode: Mode,
  options?: EffortOptions,
): Effort | null {
  if (!model) return null;
  if (!stored) return recommendedEffort(model, mode);
  const choices = effortChoices(model, mode, options);
  if (stored === "ultracode" && !choices.includes(stored)) {
    return clamp(mode === "code" ? ULTRACODE_LEVEL : "max", choices);
  }
  return clamp(stored, choices);
}

/** The effort that a model request carries. Providers are sent `ULTRACODE_LEVEL` for Ultracode. */
export function effectiveEffort(
  stored: Effort | null,
  model: MaybeModel,
  mode: Mode,
  options?: EffortOptions,
): Effort | null {
  const shown = shownEffort(stored, model, mode, options);
  if (!shown || !model) return null;
  if (model.capabilities.reasoning === "toggle") {
    // Any level only switches thinking on here, and the high ones do so whatever the switch says.
    const thinks = options?.thinking !== false || rank(shown) >= rank("xhigh");
    return thinks ? "high" : null;
  }
  const native = nativeEfforts(model);
  if (native.length === 0) return null;
  return clamp(shown, offersUltracode(model, mode, options) ? [...native, "ultracode"] : native);
}

/** The word for the prompt where the model can't be sent the level itself. */
export function effortGuidance(
  stored: Effort | null,
  model: MaybeModel,
  mode: Mode,
  options?: EffortOptions,
): Guidance | null {
  const shown = shownEffort(stored, model, mode, options);
  const level = shown === "ultracode" ? ULTRACODE_LEVEL : shown;
  if (!level) return null;
  // Models think less at a low level, but don't write less.
  if (level === "low") return "brief";
  const native = nativeEfforts(model);
  const highest = native.at(-1) ?? null;
  if (native.includes(level) || rank(level) < rank(highest)) return null;
  return GUIDANCE[level] ?? null;
}

export function offersUltracode(model: MaybeModel, mode: Mode, options?: EffortOptions): boolean {
  return (
    options?.ultracode !== false && mode === "code" && !!model && fixedStops(model).length === 0
  );
}

/** The levels that the model takes itself. */
export function nativeEfforts(model: MaybeModel): Effort[] {
  const stops = fixedStops(model);
  if (stops.length > 0) return stops;
  const reasoning = model?.capabilities.reasoning;
  if (reasoning !== "effort" && reasoning !== "budget") return [];
  const named = LEVELS.filter((level) => model?.effortLevels?.includes(level));
  if (named.length > 0) return named;
  return reasoning === "budget" ? [...LEVELS] : ["low", "medium", "high"];
}

/** The control's scale: also of a model without levels, whose prompt then asks for the effort. */
export function modelEfforts(model: MaybeModel): Effort[] {
  if (!model) return [];
  const stops = fixedStops(model);
  return stops.length > 0 ? stops : [...LEVELS];
}

/** The highest level of the list that isn't above the wanted one, else its first. */
export function clamp(level: Effort | null, list: readonly Effort[]): Effort | null {
  return list.findLast((offered) => rank(offered) <= rank(level)) ?? list[0] ?? null;
}

function fixedStops(model: MaybeModel): Effort[] {
  return model?.effortStops?.map((stop) => stop.effort) ?? [];
}

function rank(level: Effort | null): number {
  return level === null ? -1 : ORDER.indexOf(level);
}
