import { z } from "zod";

/** The order of every list of limits. */
export const LIMIT_KEYS = [
  "tokensPerDay",
  "tokensPer30Days",
  "costUsdPerDay",
  "costUsdPer30Days",
  "requestsPerHour",
] as const;
export const LimitKey = z.enum(LIMIT_KEYS);
export type LimitKey = z.infer<typeof LimitKey>;

export interface LimitInfo {
  readonly unit: "tokens" | "usd" | "requests";
  readonly period: "day" | "30 days" | "hour";
  readonly label: string;
}

export const LIMIT_INFO: Readonly<Record<LimitKey, LimitInfo>> = {
  tokensPerDay: { unit: "tokens", period: "day", label: "Tokens per day" },
  tokensPer30Days: { unit: "tokens", period: "30 days", label: "Tokens per 30 days" },
  costUsdPerDay: { unit: "usd", period: "day", label: "Cost per day" },
  costUsdPer30Days: { unit: "usd", period: "30 days", label: "Cost per 30 days" },
  requestsPerHour: { unit: "requests", period: "hour", label: "Requests per hour" },
};

/** People are warned from this share of a limit. */
export const LIMIT_WARN_AT = 0.8;

/** The code of the error that refuses a request because a limit is reached. */
export const LIMIT_REACHED = "limit_reached";

const count = z.int().positive();
const dollars = z.number().positive();

/** The limits of everybody. An absent key is no limit. */
export const LimitsSettings = z.object({
  tokensPerDay: count.optional(),
  tokensPer30Days: count.optional(),
  costUsdPerDay: dollars.optional(),
  costUsdPer30Days: dollars.optional(),
  requestsPerHour: count.optional(),
});
export type LimitsSettings = z.infer<typeof LimitsSettings>;

/** One person's own limits. An absent key follows the system's, null is no limit. */
export const UserLimits = z.object({
  exempt: z.boolean().optional(),
  tokensPerDay: count.nullable().optional(),
  tokensPer30Days: count.nullable().optional(),
  costUsdPerDay: dollars.nullable().optional(),
  costUsdPer30Days: dollars.nullable().optional(),
  requestsPerHour: count.nullable().optional(),
});
export type UserLimits = z.infer<typeof UserLimits>;

export interface EffectiveLimits {
  exempt: boolean;
  values: Partial<Record<LimitKey, number>>;
}

/** The limits that hold for one person. */
export function effectiveLimits(
  system: LimitsSettings,
  person: UserLimits | null | undefined,
): EffectiveLimits {
  const values: EffectiveLimits["values"] = {};
  if (person?.exempt) return { exempt: true, values };
  for (const key of LIMIT_KEYS) {
    const own = person?.[key];
    const value = own === undefined ? system[key] : own;
    if (typeof value === "number") values[key] = value;
  }
  return { exempt: false, values };
}

/** Where a person stands against one limit. */
export const LimitStatusRow = z.object({
  key: LimitKey,
  used: z.number(),
  max: z.number(),
  /** When requests pass again; null where that can't be said. */
  resetsAt: z.number().nullable(),
  reached: z.boolean(),
  near: z.boolean(),
  /** The limit isn't the system's. */
  overridden: z.boolean().optional(),
});
export type LimitStatusRow = z.infer<typeof LimitStatusRow>;

export const LimitsStatus = z.object({
  exempt: z.boolean(),
  rows: z.array(LimitStatusRow),
  /** Requests of the last 30 days without a known price: cost limits don't count them. */
  unpriced: z.int().min(0),
});
export type LimitsStatus = z.infer<typeof LimitsStatus>;

/** One person's limits as admins see them. */
export const PersonLimits = z.object({
  id: z.string(),
  username: z.string(),
  name: z.string(),
  disabled: z.boolean(),
  status: LimitsStatus,
  own: UserLimits,
});
export type PersonLimits = z.infer<typeof PersonLimits>;

export const LimitWarning = z.object({
  key: LimitKey,
  used: z.number(),
  max: z.number(),
  resetsAt: z.number().nullable(),
  message: z.string(),
});
export type LimitWarning = z.infer<typeof LimitWarning>;

/** "$1,234.50", "1,200 tokens", "1 request" */
export function formatLimitAmount(key: LimitKey, n: number): string {
  const { unit } = LIMIT_INFO[key];
  const digits = unit === "usd" ? 2 : 0;
  const amount = n.toLocaleString("en-US", {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  });
  if (unit === "usd") return `$${amount}`;
  if (unit === "requests" && n === 1) return `${amount} request`;
  return `${amount} ${unit}`;
}

/** "tokens per day", "cost per 30 days" */
export function limitPhrase(key: LimitKey): string {
  const { unit, period } = LIMIT_INFO[key];
  return `${unit === "usd" ? "cost" : unit} per ${period}`;
}
