/*
 * Checks the two texts shown for a limit, the usage and the note, against a fixed current time.
 * Each case gives only the fields that differ from a shared base row, and the expected texts
 * double as the name of the test.
 */
import type { LimitStatusRow } from "@velmora/protocol/limits";
import { expect, test } from "vitest";
import { formatTime } from "../../client/time-format.ts";
import { formatLimitUsage, limitNote } from "./limit-texts.ts";

const now = Date.UTC(2026, 2, 4, 12);
/**
 * One hour ahead, so less than a day away: the note then names a clock time without a date.
 */
const soon = now + 3_600_000;
/**
 * Built with the same `formatTime` that the note uses, so the expectation holds however the clock
 * is written on the machine running the test.
 */
const at = `at ${formatTime(soon)}`;
const row = { used: 50, max: 100, resetsAt: null, reached: false, near: false };

// The cases also fix which note wins. A row both near and reached reads as reached, and a daily
// row that is near shows its percentage in place of the "(00:00 UTC)" ending.
test.each<[string, string, Partial<LimitStatusRow> & Pick<LimitStatusRow, "key">]>([
  ["50 of 100 tokens", `Resets ${at} (00:00 UTC).`, { key: "tokensPerDay", resetsAt: soon }],
  ["$50.00 of $100.00", "Counts today and the 29 days before it.", { key: "costUsdPer30Days" }],
  ["0 of 1 request", "Counts the last 60 minutes.", { key: "requestsPerHour", used: 0, max: 1 }],
  [
    ...([
      "120 of 100 requests",
      "Limit reached. It lifts when your running requests finish.",
    ] as const),
    { key: "requestsPerHour", used: 120, near: true, reached: true },
  ],
  [
    ...(["85K of 100K tokens", `85% used. Resets ${at}.`] as const),
    { key: "tokensPerDay", used: 85_000, max: 100_000, near: true, resetsAt: soon },
  ],
])("%s: %s", (usage, note, given) => {
  const status = { ...row, ...given };
  expect([formatLimitUsage(status), limitNote(status, now)]).toEqual([usage, note]);
});
