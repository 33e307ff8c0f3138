/*
 * Answers what a model can be told about its usage, starting from a model ref. The ref leads to a
 * configured provider, and the provider's type decides the kind of report: the windows of a plan
 * for two of them, sums of money for the others. Those sums come from the stored usage of the
 * session and of its owner. Settings are read at each call, so changes to them show at once.
 */
import {
  chatGptPlanLabel,
  PROVIDER_LABELS,
  type ProviderType,
  parseModelRef,
} from "@velmora/protocol/models";
import type { ChatGptStatus } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { sessionUsage } from "../../usage/session-usage.ts";
import type { UsageCost, UsageReport } from "../../usage/usage-report.ts";
import { usageSummary } from "../../usage/usage-summary.ts";
import type { Services } from "../services.ts";

/**
 * Only `status` and `planUsage` are needed of these two, so an object with just that method will
 * do.
 */
interface UsageSourceDeps extends Pick<Services, "settings" | "sessions" | "database"> {
  readonly chatGpt: Pick<Services["chatGpt"], "status">;
  readonly providers: Pick<Services["providers"], "planUsage">;
}

/** What models can be told about their own cost. */
export interface UsageSource {
  /** Whether there is anything to tell about the model's provider. */
  offered(ref: string): boolean;
  report(sessionId: string, ref: string): Promise<UsageReport | null>;
}

/** Their plans or prices are known. */
const REPORTING: ReadonlySet<ProviderType> = new Set([
  "chatgpt",
  "mistral-vibe",
  "anthropic",
  "openai",
  "openai-compatible",
  "mistral",
]);

const WEEK_MINUTES = 7 * 24 * 60;

export function usageSource(services: UsageSourceDeps): UsageSource {
  const providerOf = (ref: string) => {
    // A ref that can't be parsed gives undefined, which matches no provider.
    const id = parseModelRef(ref)?.providerId;
    return services.settings.effective.providers.find((provider) => provider.id === id);
  };
  return {
    offered: (ref) => {
      const provider = providerOf(ref);
      const isReporting = provider !== undefined && REPORTING.has(provider.type);
      // A price for the very model is enough, even if its provider's type isn't among the
      // reporting ones.
      return isReporting || ref in services.settings.effective.pricing;
    },
    report: async (sessionId, ref) => {
      const provider = providerOf(ref);
      return provider ? reportOf(services, provider, sessionId) : null;
    },
  };
}

async function reportOf(
  services: UsageSourceDeps,
  { id, type }: ProviderConfig,
  sessionId: string,
): Promise<UsageReport> {
  const provider = PROVIDER_LABELS[type];
  switch (type) {
    case "chatgpt":
      return { provider, ...chatGptPlan(await services.chatGpt.status()) };
    case "mistral-vibe":
      return { provider, ...(await monthlyPlan(services, id)) };
    // Takes in every type without a plan of its own, also one that is offered only because of a
    // price.
    default:
      return { provider, cost: await costOf(services, sessionId) };
  }
}

function chatGptPlan({ plan, limits }: ChatGptStatus): Partial<UsageReport> {
  // Only the week limits these, whatever else the service counts.
  const isPro = plan?.toLowerCase().startsWith("pro") ?? false;
  // With windows of 300 and 10,080 minutes, "plus" keeps both and "prolite" only the second.
  // Outside the pro plans a window of unknown length (null) stays, but one of 0 minutes goes.
  const windows = [limits?.primary, limits?.secondary]
    .filter((limit) => limit !== undefined)
    .map(({ windowMinutes, ...used }) => ({ minutes: windowMinutes, ...used }))
    .filter(({ minutes }) => (isPro ? minutes === WEEK_MINUTES : minutes === null || minutes > 0));
  return { ...(plan && { plan: chatGptPlanLabel(plan) }), windows };
}

async function monthlyPlan(
  { providers }: UsageSourceDeps,
  providerId: string,
): Promise<Partial<UsageReport>> {
  const usage = await providers.planUsage(providerId);
  // Without figures the report carries a note instead of windows, so the model learns why there
  // are none.
  if (!usage) return { notes: ["Mistral doesn’t report this plan’s allowance to this key."] };
  const { plan, usedPercent, resetsAt, overage } = usage;
  return {
    ...(plan && { plan }),
    windows: [{ name: "Monthly allowance", minutes: null, usedPercent, resetsAt }],
    ...(overage && { notes: [PAY_AS_YOU_GO] }),
  };
}

const PAY_AS_YOU_GO =
  "Pay-as-you-go is on: past the allowance, requests are charged instead of stopped.";

async function costOf(
  { database, sessions }: UsageSourceDeps,
  sessionId: string,
): Promise<UsageCost> {
  // The sums for today and the week cover all sessions of this session's owner, not only the one
  // asked about.
  const userId = (await sessions.getRow(sessionId))?.userId ?? null;
  const timezoneOffset = new Date().getTimezoneOffset();
  const week = await usageSummary(database, { userId, days: 7, timezoneOffset });
  const today = await usageSummary(database, { userId, days: 1, timezoneOffset });
  // A row without a cost adds 0, so the sum can be too low; `unpriced` says when that is so for
  // the week.
  const sum = (rows: typeof week) => rows.reduce((cost, { costUsd }) => cost + (costUsd ?? 0), 0);
  return {
    session: sessionUsage(database, sessionId).costUsd,
    today: sum(today),
    week: sum(week),
    unpriced: week.some(({ unpriced }) => unpriced > 0),
  };
}
