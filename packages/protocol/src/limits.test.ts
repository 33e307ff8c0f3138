/*
 * Checks how a person's limits combine with the system's, how amounts and names of limits are
 * worded, and which values the schemas accept.
 */
import { expect, test } from "vitest";
import {
  effectiveLimits,
  formatLimitAmount,
  LIMIT_KEYS,
  LimitsSettings,
  limitPhrase,
  UserLimits,
} from "./limits.ts";

test("a person's own limits go over the system's", () => {
  const system = { tokensPerDay: 1000, costUsdPerDay: 0.5 };
  expect(effectiveLimits(system, null)).toEqual({ exempt: false, values: system });
  // Null lifts the system's token limit, the absent cost limit is inherited, and the request limit
  // is the person's own.
  expect(effectiveLimits(system, { tokensPerDay: null, requestsPerHour: 5000 })).toEqual({
    exempt: false,
    values: { costUsdPerDay: 0.5, requestsPerHour: 5000 },
  });
  // An exemption wins over the person's own numbers too, so no values remain.
  expect(effectiveLimits(system, { exempt: true, tokensPerDay: 5 })).toEqual({
    exempt: true,
    values: {},
  });
});

// Costs round to cents and the other amounts to whole numbers, so 2.5 reads as 3. Only requests
// have a singular.
test.each([
  ["costUsdPerDay", 5, "$5.00"],
  ["costUsdPer30Days", 1234.565, "$1,234.57"],
  ["tokensPer30Days", 1_000_000, "1,000,000 tokens"],
  ["tokensPerDay", 2.5, "3 tokens"],
  ["requestsPerHour", 1, "1 request"],
  ["requestsPerHour", 2, "2 requests"],
] as const)("%s of %d is written %j", (key, n, text) => {
  expect(formatLimitAmount(key, n)).toBe(text);
});

test("each limit has a phrase", () => {
  expect(LIMIT_KEYS.map(limitPhrase)).toEqual([
    "tokens per day",
    "tokens per 30 days",
    "cost per day",
    "cost per 30 days",
    "requests per hour",
  ]);
});

test("limits are above zero, and whole except for costs", () => {
  expect(LimitsSettings.safeParse({ costUsdPerDay: 0.5 }).success).toBe(true);
  // Null passes for a person only, where it means no limit.
  expect(UserLimits.safeParse({ tokensPerDay: null, requestsPerHour: null }).success).toBe(true);
  for (const wrong of [{ tokensPerDay: 0 }, { tokensPerDay: 1.5 }, { costUsdPer30Days: -1 }]) {
    expect(LimitsSettings.safeParse(wrong).success).toBe(false);
    expect(UserLimits.safeParse(wrong).success).toBe(false);
  }
});
