/*
 * Checks how usage rows are summed and how the last days are picked, with a text row and a picture
 * row as the base.
 */
import type { UsageRow } from "@velmora/protocol/usage";
import { expect, test, vi } from "vitest";
import { lastLocalDays } from "./local-days.ts";
import { usageOfLastDays, usageTotals } from "./usage-totals.ts";

const row: UsageRow = {
  day: "2026-03-30",
  providerId: "local",
  modelId: "small",
  mode: "chat",
  requests: 3,
  input: 10,
  output: 5,
  cacheRead: 2,
  cacheWrite: 1,
  reasoning: 0,
  costUsd: null,
  unpriced: 3,
  tokensPerSecond: null,
  timed: 0,
};
const pictures = { ...row, images: 4, input: 0, output: 0, cacheRead: 0, cacheWrite: 0 };

test("pictures count towards the cost, not towards the requests", () => {
  const priced = { ...pictures, costUsd: 0.3, estimatedUsd: 0.1, unpriced: 1 };
  // Each text row has 10 + 5 + 2 + 1 = 18 tokens, so two give 36. Priced requests count pictures
  // too: 0 + 2 + 3 = 5.
  expect(usageTotals([row, priced, { ...row, costUsd: 1, unpriced: 0 }])).toMatchObject({
    ...{ requests: 6, tokens: 36, unpriced: 3 },
    ...{ images: 4, priced: 5, cost: 1.3, estimated: 0.1 },
  });
});

test("days are those of the calendar, also when the clocks change", () => {
  // Clocks go forward here on 29 March, a day of 23 hours: 24 hours before 00:30 on the 30th is
  // 23:30 on the 28th, which would skip the 29th.
  vi.stubEnv("TZ", "Europe/Berlin");
  try {
    const now = new Date(2026, 2, 30, 0, 30).getTime();
    expect(lastLocalDays(3, now)).toEqual(["2026-03-28", "2026-03-29", "2026-03-30"]);
    const rows = ["2026-03-27", "2026-03-28", "2026-03-30"].map((day) => ({ ...row, day }));
    expect(usageOfLastDays(rows, 3, now).requests).toBe(6);
  } finally {
    vi.unstubAllEnvs();
  }
});
