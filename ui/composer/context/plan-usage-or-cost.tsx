/*
 * Picks between a plan's limits, for providers that have plan usage, and the summary of recent
 * use, which gets a session cost only for the providers listed below.
 */
import { hasPlanUsage, type ProviderType } from "../../client/plan-usage.ts";
import { PlanUsageLimits } from "./plan-usage-limits.tsx";
import { UsageSummary } from "./usage-summary.tsx";

/**
 * Null is in the element type so that `includes` accepts a missing provider; it isn't listed, so
 * it gets no cost.
 */
const pricedPerToken: readonly (ProviderType | null)[] = [
  "anthropic",
  "openai",
  "openai-compatible",
  "mistral",
];

export interface PlanUsageOrCostProps {
  provider: ProviderType | null;
  providerId: string | null | undefined;
  sessionCost: number | null;
  onOpenUsage: () => void;
}

/** What the person pays with: a plan's allowance, or money. */
export function PlanUsageOrCost({ provider, sessionCost, ...rest }: PlanUsageOrCostProps) {
  if (provider && hasPlanUsage(provider)) return <PlanUsageLimits provider={provider} {...rest} />;
  const cost = pricedPerToken.includes(provider) ? { session: sessionCost } : null;
  return <UsageSummary cost={cost} onOpenUsage={rest.onOpenUsage} />;
}
