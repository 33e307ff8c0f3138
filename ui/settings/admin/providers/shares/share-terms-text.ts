/*
 * Puts a share's usage and end into one line, joined by a dot. Without an end date only the usage
 * remains.
 */
import type { ShareTerms } from "@velmora/protocol/models";
import { formatTokens } from "../../../../client/format-tokens.ts";
import { formatDateTime } from "../../../../client/time-format.ts";

type Terms = Pick<
  ShareTerms,
  "endsAt" | "maxTokens" | "maxCostUsd" | "maxPlanPercent" | "usedTokens" | "usedCostUsd"
>;

/** How much of a share is used, and until when it lasts. */
export function shareTermsText(terms: Terms): string {
  const end = terms.endsAt === null ? undefined : `until ${formatDateTime(terms.endsAt)}`;
  return [usageText(terms), end].filter(Boolean).join(" · ");
}

/**
 * The plan limit is tested first and by its type, so that a missing value counts like null. Then
 * spend goes before tokens; with no limit at all, the bare count of used tokens is shown.
 */
function usageText({ maxPlanPercent, maxCostUsd, maxTokens, usedTokens, usedCostUsd }: Terms) {
  const used = formatTokens(usedTokens);
  if (typeof maxPlanPercent === "number")
    return `${used} tokens used, until the plan is ${maxPlanPercent}% used`;
  if (maxCostUsd !== null) return `${dollars(usedCostUsd)} of ${dollars(maxCostUsd)}`;
  return maxTokens === null
    ? `${used} tokens used`
    : `${used} of ${formatTokens(maxTokens)} tokens`;
}

/** A single request costs less than a cent. */
const dollars = (amount: number) => `$${amount.toFixed(amount < 1 ? 3 : 2)}`;
