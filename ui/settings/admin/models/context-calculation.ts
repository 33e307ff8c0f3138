/*
 * Puts the state of one model's context calculation into words: a short label, a longer note
 * behind it, and the sentence a toast shows after a recalculation. The server's own `detail` is
 * used wherever there is one, replacing the stock text for a failed state and following it for a
 * calculated one.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import { formatContextSize } from "../../../client/model-capability-text.ts";

type Calculated = Pick<
  ModelInfo,
  "calculation" | "contextUnsized" | "calculatedContextLength" | "contextLength"
>;

/** Where the fitting of a model's context into its provider's memory stands. */
export function calculationStateLabel({ calculation, contextUnsized }: Calculated): string {
  // "pending" and a missing calculation both end in the default.
  switch (calculation?.state) {
    case "calculated":
      return "Calculated";
    case "too-large":
      return "Doesn’t fit the budget";
    case "unsupported":
      return contextUnsized?.architecture
        ? `${contextUnsized.architecture} not supported`
        : "Metadata unreadable";
    case "unknown-size":
      return "Size unknown";
    case "not-applicable":
      return "Not applicable";
    default:
      return "Not calculated";
  }
}

/** What stands behind that label. */
export function contextCalculationNote({ calculation }: Calculated, context: string): string {
  if (calculation?.state !== "calculated")
    return (
      calculation?.detail ??
      "Not calculated. This server doesn’t say why; update it to see the reason."
    );
  const note = `Effective request context: ${context}. Model overrides take priority over the calculated budget.`;
  return calculation.detail ? `${note} ${calculation.detail}` : note;
}

/** What came of working one model out. */
export function calculateResultText(model: Calculated | undefined, name: string): string {
  // Undefined means that the list was read again and the model was not in it.
  if (!model) return `${name} is no longer listed by its server.`;
  const { calculation, calculatedContextLength, contextLength } = model;
  // A server that reports no calculation still read the model, so the text claims no more than
  // that.
  if (!calculation) return `Read ${name} again from its server.`;
  if (calculation.state !== "calculated")
    return `${name}: ${calculation.detail ?? calculationStateLabel(model)}`;
  // The calculated length wins; the general one stands in when the server sent none.
  const size = formatContextSize(calculatedContextLength ?? contextLength);
  const text = `${name}: ${size} tokens of context fit the memory budget.`;
  return calculation.detail ? `${text} ${calculation.detail}` : text;
}
