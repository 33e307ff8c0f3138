/*
 * Asks Mistral's budget and subscription endpoints at the same time and folds both answers into
 * one `PlanUsage`. The used percentage decides whether there is a result at all; the plan's name
 * and the overage are extras that stay out when their answer lacks them.
 */
import type { PlanUsage } from "@velmora/protocol/models";
import { num, rec, str } from "../../loose-values.ts";
import { apiUrl } from "../http/api-url.ts";
import { bearer, jsonHeaders, requestJson } from "../http/provider-request.ts";
import type { AdapterDeps, ProviderInstance } from "../model-adapter.ts";

/** How much of a Mistral Vibe subscription's allowance is used; null when the service doesn't tell. */
export async function vibeBudget(
  instance: ProviderInstance,
  deps: Pick<AdapterDeps, "fetch">,
  signal: AbortSignal,
): Promise<PlanUsage | null> {
  const headers = jsonHeaders(instance, bearer(instance));
  // Swallows the failure of one request, so that `Promise.all` doesn't reject and the other answer
  // still counts.
  const ask = async (path: string) => {
    const url = apiUrl(instance.baseUrl, path);
    return rec(await requestJson(deps, instance, url, { headers, signal }).catch(() => null));
  };
  const [budget, subscription] = await Promise.all([
    ask("/v1/billing/budget"),
    ask("/v1/billing/subscription"),
  ]);
  const { usage_percentage, reset_at } = rec(budget.vibe_budget);
  const used = num(usage_percentage);
  if (used === undefined) return null;
  const resetsAt = Date.parse(str(reset_at) ?? "");
  const plan = str(subscription.plan_name);
  const overage = budget.payg_enabled === true || subscription.vibe_payg_enabled === true;
  // Only the lower end is bounded: -3 becomes 0, but 120 stays 120.
  return {
    usedPercent: Math.max(0, used),
    resetsAt: Number.isNaN(resetsAt) ? null : resetsAt,
    ...(plan && { plan }),
    ...(overage && { overage }),
  };
}
