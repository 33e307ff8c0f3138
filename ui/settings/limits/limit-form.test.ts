/*
 * Checks both directions of the limit form: how typed text becomes an amount, and how stored
 * limits become form entries and come back. The first test feeds `parseLimitAmount` one table of
 * texts for each key, where null stands for a refused text. The second sends one person's limits
 * through `limitFormFromOwn` and `limitsFromForm`, then spoils two entries to see which is
 * reported.
 */
import type { LimitKey, UserLimits } from "@velmora/protocol/limits";
import { expect, test } from "vitest";
import { limitFormFromOwn, limitsFromForm } from "./limit-form.ts";
import { parseLimitAmount } from "./parse-limit-amount.ts";

// The unit decides what is accepted. Tokens come out whole, so "1.6" gives 2 and "0.4" is refused,
// whereas dollars keep their fraction and refuse "5k". A comma only groups thousands: "1,200" is
// 1200, but "1,5" and "1,2000" are refused instead of being read as decimals.
test.each<[LimitKey, Record<string, number | null>]>([
  [
    "tokensPerDay",
    {
      ...{
        " 500k ": 500_000,
        "2M": 2_000_000,
        "1.5k": 1500,
        "1,200": 1200,
        "1 000_000": 1_000_000,
      },
      ...{ "1.6": 2, "0.4": null, "1,5": null, "1,2000": null, "1e3": null, "-1": null, "": null },
    },
  ],
  [
    "costUsdPerDay",
    {
      ...{ "$0.50": 0.5, ".5": 0.5, "5.": 5, "$1,200.75": 1200.75 },
      ...{ "0,50": null, "0,500": null, "5k": null, "5$": null, "0": null },
    },
  ],
  ["requestsPerHour", { "3k": 3000, "1": 1 }],
])("amounts for %s", (key, amounts) => {
  // Rebuilds an object with the same texts as keys, so that one failing run shows every wrong
  // amount of the table at once.
  const read = Object.keys(amounts).map((text) => [text, parseLimitAmount(key, text)]);
  expect(Object.fromEntries(read)).toEqual(amounts);
});

test("a person's choices outlast their exemption, and the first wrong amount is named", () => {
  // Covers the three kinds of value: a number, null for no limit, and the absent keys, which
  // follow the limit for everyone.
  const own: UserLimits = { exempt: true, tokensPerDay: 500, requestsPerHour: null };
  const form = limitFormFromOwn(own);
  expect(limitsFromForm(form)).toEqual({ limits: own });
  const wrong = { choice: "custom", amount: "much" } as const;
  // Both entries are wrong, yet one problem is expected: `limitsFromForm` walks `LIMIT_KEYS` and
  // stops at the first bad amount.
  const entries = { ...form.entries, costUsdPerDay: wrong, requestsPerHour: wrong };
  expect(limitsFromForm({ ...form, entries })).toEqual({ problem: "costUsdPerDay" });
});
