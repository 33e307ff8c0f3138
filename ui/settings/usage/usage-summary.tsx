/*
 * Adds up all rows once and tells the result as a headline, with smaller lines below for token
 * kinds, estimated cost and requests without a price.
 */
import type { UsageRow } from "@velmora/protocol/usage";
import { formatUsd } from "../../client/format-usd.ts";
import { usageTotals } from "../../client/usage-totals.ts";
import { countOf } from "./usage-format.ts";
import { tokenKinds, usageHeadline } from "./usage-headline.ts";

interface UsageSummaryProps {
  rows: readonly UsageRow[];
  days: number;
  /**
   * Adds just the hint about entering prices. How many requests lack one is shown to everybody.
   */
  isAdmin: boolean;
}

/** The whole period in a sentence, and what that sentence leaves out. */
export function UsageSummary({ rows, days, isAdmin }: UsageSummaryProps) {
  // The conditions below compare with 0 because React would print a bare 0 as text.
  const totals = usageTotals(rows);
  return (
    <div>
      <p className="font-chat text-[1.25rem]/7 text-balance">{usageHeadline(totals, days)}</p>
      <div className="mt-1.5 text-sm text-muted">
        {totals.requests > 0 && <p>{tokenKinds(totals)}</p>}
        {totals.estimated > 0 && (
          <p>{formatUsd(totals.estimated)} of the cost is an estimate from a price list.</p>
        )}
        {totals.unpriced > 0 && (
          <p>
            {countOf(totals.unpriced, "request")} without a price.
            {isAdmin && " Add prices below to count their cost."}
          </p>
        )}
      </div>
    </div>
  );
}
