import { LIMIT_KEYS, type LimitKey, type UserLimits } from "@velmora/protocol/limits";
import { parseLimitAmount } from "./parse-limit-amount.ts";

/** Follows the limit for everyone, has one of its own, or has none. */
export type LimitChoice = "inherit" | "custom" | "off";

export interface LimitEntry {
  readonly choice: LimitChoice;
  /** As typed. */
  readonly amount: string;
}

export interface LimitForm {
  readonly exempt: boolean;
  readonly entries: Readonly<Record<LimitKey, LimitEntry>>;
}

export function limitFormFromOwn(own: UserLimits): LimitForm {
  const entry = (value: number | null | undefined): LimitEntry => {
    if (value === undefined) return { choice: "inherit", amount: "" };
    if (value === null) return { choice: "off", amount: "" };
    return { choice: "custom", amount: String(value) };
  };
  const entries = Object.fromEntries(LIMIT_KEYS.map((key) => [key, entry(own[key])]));
  return { exempt: own.exempt === true, entries: entries as LimitForm["entries"] };
}

export const isValidEntry = (key: LimitKey, { choice, amount }: LimitEntry) =>
  choice !== "custom" || parseLimitAmount(key, amount) !== null;

/**
 * What to store, or the first limit whose amount is none. The choices are kept for those without
 * limits too, so that they hold again afterwards.
 */
export function limitsFromForm({
  exempt,
  entries,
}: LimitForm): { limits: UserLimits } | { problem: LimitKey } {
  const limits: UserLimits = exempt ? { exempt } : {};
  for (const key of LIMIT_KEYS) {
    if (!isValidEntry(key, entries[key])) return { problem: key };
    const { choice, amount } = entries[key];
    if (choice !== "inherit") limits[key] = choice === "off" ? null : parseLimitAmount(key, amount);
  }
  return { limits };
}
