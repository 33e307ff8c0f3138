/*
 * Turns the states of many models into one toast: a tone, a title and a description. A missing
 * budget is answered first, then a list without anything to calculate, and only then are the
 * states counted. The note about unreachable providers is added to the description in each of
 * these cases.
 */
import type { ContextCalculation, ModelInfo } from "@velmora/protocol/models";

export interface CalculationSummary {
  readonly tone: "info" | "success" | "warning";
  readonly title: string;
  readonly description: string;
}

type Calculated = Pick<ModelInfo, "calculation" | "contextUnsized">;

/** What came of working out the contexts of all models. */
export function calculationSummary(
  models: readonly Calculated[],
  hasBudget: boolean,
  unreachable: readonly string[],
): CalculationSummary {
  // Begins with a space because it is appended to a finished sentence; it stays empty when every
  // provider answered.
  const away = unreachable.length
    ? ` ${unreachable.join(", ")} couldn’t be reached; ${unreachable.length > 1 ? "their" : "its"} models keep the last calculation.`
    : "";
  const info = (title: string, text: string): CalculationSummary => ({
    tone: "info",
    title,
    description: text + away,
  });
  if (!hasBudget)
    return info(
      "No memory budget is set",
      "Set a memory budget for a provider (Settings › Admin › Providers) and Velmora calculates the context of its models.",
    );

  const inState = (state: ContextCalculation["state"]) =>
    models.filter(({ calculation }) => calculation?.state === state);
  // Leaves out models without a calculation as well as those that need none, so neither lowers the
  // score.
  const considered = models.filter(
    ({ calculation }) => calculation && calculation.state !== "not-applicable",
  );
  if (considered.length === 0)
    return info(
      "Nothing to calculate",
      inState("not-applicable").length > 0
        ? "Only Ollama models are sized from a memory budget; the other providers set their own context."
        : "This server doesn’t say which models it calculated. Update it, or read the Context column.",
    );

  const calculated = inState("calculated").length;
  // States that no model is in give an empty string, which the filter drops; architecturesOf is
  // empty then too, so no lone bracket remains.
  const problems = [
    phrase(inState("too-large"), "doesn’t fit the memory budget", "don’t fit the memory budget"),
    phrase(inState("unsupported"), "can’t be read") + architecturesOf(inState("unsupported")),
    phrase(inState("unknown-size"), "has no size from the server", "have no size from the server"),
    phrase(inState("pending"), "not worked out yet"),
  ].filter(Boolean);
  const text = problems.length
    ? `${problems.join("; ")}. Hover the note under a model’s context for the reason.`
    : "Each fits the memory budget.";
  // One unreachable provider is enough for a warning, even at 3 of 3, since its models show an
  // earlier result.
  const isComplete = calculated === considered.length && !away;
  return {
    tone: isComplete ? "success" : "warning",
    title: `Calculated ${calculated} of ${considered.length} models`,
    description: text + away,
  };
}

const phrase = ({ length }: readonly Calculated[], one: string, several = one) =>
  length ? `${length} ${length === 1 ? one : several}` : "";

function architecturesOf(models: readonly Calculated[]): string {
  // The set names each architecture once: two "mamba" models and one without a name give "
  // (mamba)".
  const known = new Set(models.map(({ contextUnsized }) => contextUnsized?.architecture));
  known.delete(undefined);
  return known.size ? ` (${[...known].join(", ")})` : "";
}
