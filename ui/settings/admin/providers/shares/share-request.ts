/*
 * Holds the rules of sharing as plain functions and data, apart from the form that uses them. The
 * provider's type decides whether it can be shared and which limits are offered; the form is
 * checked with isShareComplete, and shareRequest then turns it into the parameters of the call.
 * shareRequest checks nothing itself, so an incomplete form must be stopped before it.
 */
import {
  PLAN_USAGE_TYPES,
  type ProviderType,
  SHAREABLE_PLAN_TYPES,
  SHAREABLE_PROVIDER_TYPES,
} from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { isPrivateHost } from "../../../../client/is-private-host.ts";

/** Only what others couldn't reach themselves, at a service that tells people apart by their keys. */
export const canShareProvider = ({ type, baseUrl }: Pick<ProviderConfig, "type" | "baseUrl">) =>
  SHAREABLE_PROVIDER_TYPES.includes(type) && !isPrivateHost(baseUrl);

export const isPlan = (type: ProviderType) => SHAREABLE_PLAN_TYPES.includes(type);

const hour = 60 * 60 * 1000;

/**
 * Lengths in milliseconds, as durationMs is sent. A null length means that the share has no end of
 * its own.
 */
export const SHARE_DURATIONS = {
  hour: { label: "1 hour", ms: hour },
  day: { label: "1 day", ms: 24 * hour },
  week: { label: "7 days", ms: 7 * 24 * hour },
  month: { label: "30 days", ms: 30 * 24 * hour },
  open: { label: "Until I end it", ms: null },
} as const;

export type ShareDuration = keyof typeof SHARE_DURATIONS;
export type ShareLimit = "none" | "tokens" | "spend" | "plan";

/** A plan's requests have no price, and only some plans tell how much of them is used. */
export function shareLimitOptions(type: ProviderType): { value: ShareLimit; label: string }[] {
  return [
    { value: "none", label: "No limit" },
    { value: "tokens", label: "Tokens" },
    ...(isPlan(type) ? [] : [{ value: "spend" as const, label: "Spend (USD)" }]),
    ...(PLAN_USAGE_TYPES.includes(type)
      ? [{ value: "plan" as const, label: "Share of the plan" }]
      : []),
  ];
}

/** A share as the sharer fills it in. */
export interface ShareForm {
  label: string;
  allModels: boolean;
  /** Ids of models, for a share that doesn't have them all. */
  models: readonly string[];
  duration: ShareDuration;
  limit: ShareLimit;
  amount: string;
  acceptsTerms: boolean;
}

export const emptyShareForm: ShareForm = {
  label: "",
  allModels: true,
  models: [],
  duration: "day",
  limit: "none",
  amount: "",
  acceptsTerms: false,
};

/**
 * Accepts a decimal comma: "2,5" gives 2.5. An empty text gives 0 and letters give NaN, both of
 * which isAmountValid refuses for a limit that needs an amount.
 */
const amountOf = ({ amount }: ShareForm) => Number(amount.replace(",", "."));

export function isAmountValid(form: ShareForm): boolean {
  // Comes first because the amount is not used without a limit, and the empty text would otherwise
  // fail as 0.
  if (form.limit === "none") return true;
  const amount = amountOf(form);
  if (!Number.isFinite(amount) || amount <= 0) return false;
  // Percentages run from 1 to 100 inclusive, so 0.5 and 101 are refused; other limits only have to
  // be above zero.
  return form.limit !== "plan" || (amount >= 1 && amount <= 100);
}

export const isShareComplete = (form: ShareForm, type: ProviderType) =>
  isAmountValid(form) &&
  (form.allModels || form.models.length > 0) &&
  (!isPlan(type) || form.acceptsTerms);

/**
 * At most one of the three maximums is set and the others are null. With the limit "tokens" and
 * the amount "500", maxTokens is 500,000; "2,5" as spend is sent as 2.5. The acceptance of terms
 * is included only for plans.
 */
export function shareRequest(form: ShareForm, { id, type }: Pick<ProviderConfig, "id" | "type">) {
  const { limit } = form;
  const amount = amountOf(form);
  return {
    providerId: id,
    label: form.label.trim(),
    models: form.allModels ? null : [...form.models],
    durationMs: SHARE_DURATIONS[form.duration].ms,
    maxTokens: limit === "tokens" ? Math.round(amount * 1000) : null,
    maxCostUsd: limit === "spend" ? amount : null,
    maxPlanPercent: limit === "plan" ? amount : null,
    ...(isPlan(type) && { acceptPlanTerms: form.acceptsTerms }),
  };
}
