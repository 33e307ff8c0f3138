/*
 * Words the result of a service test as one short message for the form.
 */
import type { DecisionServiceTest } from "@velmora/protocol/decisions";

/** What came of trying a decision service out. */
export function serviceTestText({ ok, models, ms, error }: DecisionServiceTest): string {
  // An empty error text gets the fallback as well, not just a missing one.
  if (!ok) return error || "It didn’t answer.";
  // Only a missing time drops the number: 0 still reads "0 ms", and 12.6 becomes "13 ms".
  const answered = ms === undefined ? "It answered." : `It answered in ${Math.round(ms)} ms.`;
  if (models.length === 0) return `${answered} It lists no models: type the ones to use.`;
  return `${answered} Model${models.length > 1 ? "s" : ""}: ${models.join(", ")}.`;
}
