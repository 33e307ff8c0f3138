import type { UsageRow } from "@velmora/protocol/usage";
import { lastLocalDays } from "../../client/local-days.ts";
import { usageTokens } from "../../client/usage-totals.ts";

/** What tokens were used for, in the order in which the chart stacks them. */
export const usageModes = ["chat", "code", "other"] as const;
export type UsageMode = (typeof usageModes)[number];

export const usageModeLabels: Readonly<Record<UsageMode, string>> = {
  chat: "Chat",
  code: "Code",
  other: "Other",
};

/** The text colour that bars and dots fill themselves with. */
export const usageModeColors: Readonly<Record<UsageMode, string>> = {
  chat: "text-[#2a78d6] dark:text-[#3987e5]",
  code: "text-[#1baf7a] dark:text-[#199e70]",
  other: "text-[#898781]",
};

function usageModeOf({ mode }: UsageRow): UsageMode {
  // Tasks live among the chats.
  if (mode === "work") return "chat";
  return usageModes.find((known) => known === mode) ?? "other";
}

export type UsageDay = { readonly day: string } & Record<UsageMode, number>;

/** The tokens of each of the last so many days, oldest first; days without any are there too. */
export function usageByDay(rows: readonly UsageRow[], count: number, now = Date.now()): UsageDay[] {
  const days = new Map(
    lastLocalDays(count, now).map((day): [string, UsageDay] => [
      day,
      { day, chat: 0, code: 0, other: 0 },
    ]),
  );
  for (const row of rows) {
    const day = days.get(row.day);
    if (day) day[usageModeOf(row)] += usageTokens(row);
  }
  return [...days.values()];
}

export interface UsageShare {
  readonly mode: UsageMode;
  /** From 0 to 1. */
  readonly share: number;
}

/** Largest first, without modes that used nothing. */
export function usageShareByMode(rows: readonly UsageRow[]): UsageShare[] {
  const tokens = { chat: 0, code: 0, other: 0 };
  for (const row of rows) tokens[usageModeOf(row)] += usageTokens(row);
  const total = tokens.chat + tokens.code + tokens.other;
  return usageModes
    .filter((mode) => tokens[mode] > 0)
    .map((mode) => ({ mode, share: tokens[mode] / total }))
    .sort((a, b) => b.share - a.share);
}
