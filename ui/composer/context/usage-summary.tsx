/*
 * Shows tokens, and money where something was priced, for today and for the last seven days. A
 * single query supplies both lines, since today's figures are cut out of the same rows. The
 * caller's `cost` decides the title and whether a session line comes first.
 */
import type { UsageRow } from "@velmora/protocol/usage";
import { describeError } from "../../client/describe-error.ts";
import { formatTokens } from "../../client/format-tokens.ts";
import { formatUsd } from "../../client/format-usd.ts";
import { useUsage } from "../../client/usage-queries.ts";
import { type UsageTotals, usageOfLastDays, usageTotals } from "../../client/usage-totals.ts";
import { FigureList } from "./figure-list.tsx";
import { UsageSection } from "./usage-section.tsx";

export interface UsageSummaryProps {
  onOpenUsage: () => void;
  /** For models that are paid by the token. */
  cost: { readonly session: number | null } | null;
}

/** What the person used lately. */
export function UsageSummary({ onOpenUsage, cost }: UsageSummaryProps) {
  const { data: rows, error } = useUsage(7);
  // Rows win over an error: if both are present the figures stay, and the alert appears only when
  // there is nothing else to show.
  return (
    <UsageSection title={cost ? "Cost" : "Your usage"} onOpenUsage={onOpenUsage}>
      {rows && <FigureList figures={figuresOf(rows, cost)} />}
      {!rows && error && (
        <p role="alert" className="text-danger-text text-sm">
          {describeError(error).message}
        </p>
      )}
      {!rows && !error && <p className="text-muted text-sm">Loading…</p>}
    </UsageSection>
  );
}

/**
 * Spreading a null `cost` adds nothing, so the session line is missing altogether, while a null
 * `session` inside it reads "Not priced". The order of the keys is the order on screen.
 */
function figuresOf(rows: readonly UsageRow[], cost: UsageSummaryProps["cost"]) {
  return {
    ...(cost && {
      "This session": cost.session === null ? "Not priced" : formatUsd(cost.session),
    }),
    Today: usageLine(usageOfLastDays(rows, 1)),
    "Last 7 days": usageLine(usageTotals(rows)),
  };
}

const usageLine = ({ tokens, cost, priced }: UsageTotals) =>
  `${formatTokens(tokens)} tokens${priced > 0 ? ` · ${formatUsd(cost)}` : ""}`;
