/*
 * Turns an effort level into the words shown for it: label, warning, help text and whether it
 * stands out. A model's own `effortStops` come first, and the tables here fill in when a stop has
 * no label or help. `effortHelp` falls back to `effortHelpText`, which asks the protocol's
 * `effortGuidance` whether the level has to be requested in words, then picks a sentence by the
 * model's kind of reasoning.
 */
import { effortGuidance, type Guidance, nativeEfforts } from "@velmora/protocol/effort";
import type { Effort, ModelInfo } from "@velmora/protocol/models";
import type { Mode } from "@velmora/protocol/settings";

const effortLabels: Readonly<Record<Effort, string>> = {
  low: "Low",
  medium: "Medium",
  high: "High",
  xhigh: "Extra",
  max: "Max",
  ultracode: "Ultracode",
};

const effortDescriptions: Readonly<Record<Effort, string>> = {
  low: "Fastest replies, fewest tool calls. Quick questions and small, well-defined edits.",
  medium: "Balanced depth and speed for everyday work with a clear scope.",
  high: "More thinking and checking. Bug fixes and changes where edge cases matter.",
  xhigh: "Deep reasoning for long, multi-step work. Slower and uses more tokens.",
  max: "Everything the model has, for the hardest problems. Can be slow and costly.",
  ultracode:
    "Plans each task, investigates in parallel with sub-agents and has others check the results, within a per-request budget. Much slower, far more tokens.",
};

/**
 * Each phrase has to read on after "asked to", since it is set into the middle of a sentence.
 */
const rigorInstructions: Readonly<Record<Guidance, string>> = {
  brief: "answer directly and keep it short",
  careful: "think the problem through and check its result before answering",
  thorough: "work step by step, try more than one approach and check each claim",
  exhaustive: "apply the most rigor it can and verify everything it can, then re-check its answer",
};

const EFFORT_WARNINGS: Readonly<Partial<Record<Effort, string>>> = {
  max: "Max Usage, consumes 3.5X more Tokens",
  ultracode: "Ultracode Usage, consumes far more Tokens and takes much longer",
};

type MaybeModel = ModelInfo | undefined;

/**
 * Undefined without a model, without stops, or when no stop is for this level.
 */
const stopOf = (model: MaybeModel, level: Effort) =>
  model?.effortStops?.find(({ effort }) => effort === level);

export const effortLabel = (model: MaybeModel, level: Effort) =>
  stopOf(model, level)?.label ?? effortLabels[level];

/**
 * A model with stops speaks for itself: a stop without a warning shows none, even for `max`. The
 * table serves models that have no `effortStops`.
 */
export const effortWarning = (model: MaybeModel, level: Effort) =>
  model?.effortStops ? stopOf(model, level)?.warning : EFFORT_WARNINGS[level];

export const effortHelp = (model: MaybeModel, level: Effort, mode: Mode) =>
  stopOf(model, level)?.help ?? effortHelpText(level, model, mode);

/** What a level does with this very model: some can only be asked for it in words. */
export function effortHelpText(level: Effort, model: MaybeModel, mode: Mode = "chat"): string {
  if (level === "ultracode") {
    const below = effortHelpText("xhigh", model, mode);
    // The xhigh text equals its plain description when that level needs no words. Otherwise the
    // sentence about what really happens at xhigh is added after the Ultracode one.
    return below === effortDescriptions.xhigh
      ? effortDescriptions.ultracode
      : `${effortDescriptions.ultracode} ${below}`;
  }
  const guidance = effortGuidance(level, model, mode);
  const instruction = guidance && rigorInstructions[guidance];
  const request = instruction
    ? `The model is asked to ${instruction}.`
    : "The model answers as it usually does.";
  const reasoning = model?.capabilities.reasoning;
  if (reasoning === "toggle") {
    const isAlwaysOn = level === "xhigh" || level === "max";
    return `${
      isAlwaysOn
        ? "Thinking is always on at this level."
        : "Thinking is controlled separately and is recommended."
    } ${request}`;
  }
  if (reasoning === "none") return request;
  // No instruction means the level needs no extra wording, so its plain description holds.
  if (!instruction) return effortDescriptions[level];

  const native = nativeEfforts(model);
  // Relies on the native levels being listed from lowest to highest. With `medium` and `high`,
  // asking for `max` gives "High is the highest setting the model has", and `low` names Medium as
  // the lowest.
  const [lowest, highest] = [native[0], native.at(-1)];
  if (level === "low" || !highest)
    return `${effortLabels[lowest ?? "low"]} is the lowest setting the model has, so it is also asked to ${instruction}.`;
  return `${effortLabels[highest]} is the highest setting the model has: it runs there and is asked to ${instruction}.`;
}

/** The last level, where it stands out: Ultracode, or one that its model marks. */
export function featuredEffort(model: MaybeModel, levels: readonly Effort[]): Effort | undefined {
  const last = levels.at(-1);
  const stops = model?.effortStops;
  // Stops and levels are matched by count alone before the last stop's mark is applied to the last
  // level. Four stops against three offered levels feature nothing, unless the last level is
  // Ultracode.
  const isFeatured =
    last === "ultracode" || (stops?.length === levels.length && stops.at(-1)?.featured);
  return isFeatured ? last : undefined;
}
