/*
 * Turns counted usage into a status row for each limit that is set; unset ones get no row.
 * `usageOf` picks the count by the limit's period: requests for the hour, cost or tokens for today
 * or the 30-day window.
 */
import {
  type EffectiveLimits,
  LIMIT_INFO,
  LIMIT_KEYS,
  LIMIT_WARN_AT,
  type LimitKey,
  type LimitStatusRow,
  type LimitsSettings,
} from "@velmora/protocol/limits";
import { DAY_MS, HOUR_MS } from "../durations.ts";
import { type DayUsage, dayStart, type UsageCounter, WINDOW_DAYS } from "./usage-counter.ts";

/** Where a person stands against each limit that applies to them. */
export function limitRows(
  counter: UsageCounter,
  limits: EffectiveLimits["values"],
  system: LimitsSettings,
  now: number,
): LimitStatusRow[] {
  return LIMIT_KEYS.flatMap((key) => {
    const max = limits[key];
    if (max === undefined) return [];
    const { used, resetsAt } = usageOf(key, max, counter, now);
    const row = {
      key,
      used,
      max,
      resetsAt,
      reached: used >= max,
      near: used >= max * LIMIT_WARN_AT,
    };
    // Marks a limit whose value differs from the system's setting.
    return [max === system[key] ? row : { ...row, overridden: true }];
  });
}

interface LimitUsage {
  readonly used: number;
  readonly resetsAt: number | null;
}

function usageOf(key: LimitKey, max: number, counter: UsageCounter, now: number): LimitUsage {
  const { unit, period } = LIMIT_INFO[key];
  if (period === "hour") return hourUsage(counter, max, now);
  const amountOf = (usage: DayUsage) => (unit === "usd" ? usage.cost : usage.tokens);
  const days = counter.days(now);
  if (period === "30 days") return windowUsage(days, amountOf, max);
  const today = days.find(({ day }) => day === dayStart(now));
  // A day without usage counts as 0, and the reset is the next day's start even if the limit isn't
  // reached.
  return { used: today ? amountOf(today) : 0, resetsAt: dayStart(now) + DAY_MS };
}

/**
 * Needs the recent times oldest first. With a limit of 10, 8 recent and 4 under way, `used` is 12
 * and index 2 frees it: once three have aged out, 9 remain.
 */
function hourUsage(counter: UsageCounter, max: number, now: number): LimitUsage {
  const recent = counter.recent(now);
  const used = recent.length + counter.underWay;
  // The request with whose end of the hour the count falls below the limit. There is none when only
  // requests under way hold it.
  const freeing = used < max ? undefined : recent[used - max];
  return { used, resetsAt: freeing === undefined ? null : freeing + HOUR_MS };
}

function windowUsage(
  days: readonly DayUsage[],
  amountOf: (usage: DayUsage) => number,
  max: number,
): LimitUsage {
  const used = days.reduce((sum, usage) => sum + amountOf(usage), 0);
  if (used < max) return { used, resetsAt: null };
  let left = used;
  // Takes days away from the oldest on. With amounts 5, 3 and 4 and a limit of 6, 12 falls to 7,
  // then 4, so the second day's exit from the window is the reset.
  const freeing = days.find((usage) => {
    left -= amountOf(usage);
    return left < max;
  });
  return { used, resetsAt: freeing ? freeing.day + WINDOW_DAYS * DAY_MS : null };
}
