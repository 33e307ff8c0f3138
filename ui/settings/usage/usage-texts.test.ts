/*
 * Checks the texts and sums of the usage page from plain rows, without rendering anything. Two
 * base rows, one of text and one of videos, are varied by spreading, so each case states just what
 * differs.
 */
import type { UsageRow } from "@velmora/protocol/usage";
import { expect, test } from "vitest";
import { usageTotals } from "../../client/usage-totals.ts";
import { usageByModel } from "./usage-by-model.ts";
import { formatDuration } from "./usage-format.ts";
import { tokenKinds, usageHeadline } from "./usage-headline.ts";
import { usageByDay, usageShareByMode } from "./usage-modes.ts";

/**
 * 900 input and 100 output make the 1K tokens that the headlines expect. It has no price and no
 * speed.
 */
const row: UsageRow = {
  ...{ day: "2026-03-04", providerId: "local", modelId: "small", mode: "chat" },
  ...{ requests: 1, input: 900, output: 100, cacheRead: 0, cacheWrite: 0, reasoning: 0 },
  ...{ costUsd: null, unpriced: 1, tokensPerSecond: null, timed: 0 },
};
/**
 * Its 2 requests don't appear in the headline, where the videos stand for them. The 64 seconds
 * read as "1 min 4 s".
 */
const clips: UsageRow = {
  ...{ ...row, input: 0, output: 0, requests: 2, unpriced: 0 },
  ...{ costUsd: 0.31, estimatedUsd: 0.31, videos: 2, videoSeconds: 64 },
};

// The first item is both the test's name and the expected headline.
test.each<[string, UsageRow[]]>([
  ["No usage in the last 30 days.", []],
  ["1 request and 1K tokens in the last 30 days.", [row]],
  ["2 videos (1 min 4 s) and about $0.31 in the last 30 days.", [clips]],
  [
    "1 request, 1K tokens, 2 videos (1 min 4 s), and about $0.31 in the last 30 days.",
    [row, clips],
  ],
])("%s", (headline, rows) => {
  expect(usageHeadline(usageTotals(rows), 30)).toBe(headline);
});

test("kinds of tokens and lengths are left out where there is nothing to tell", () => {
  expect(tokenKinds(usageTotals([{ ...row, cacheRead: 1500 }]))).toBe(
    "900 input · 1.5K cache read · 100 output",
  );
  expect([45, 59.6, 90, 3600, 3725].map(formatDuration)).toEqual([
    "45 s",
    "1 min",
    "1 min 30 s",
    "1 h",
    "1 h 2 min",
  ]);
});

test("a model's speed is the average over its timed requests, its cost that of the priced ones", () => {
  // The small model's speed is (30 × 1 + 60 × 3) / 4 = 52.5, and its cost is that of the second
  // row alone.
  const timed = [
    { ...row, tokensPerSecond: 30, timed: 1 },
    { ...row, tokensPerSecond: 60, timed: 3, costUsd: 0.2, unpriced: 0 },
    { ...row, modelId: "large", input: 5000 },
    clips,
  ];
  // The large model leads with 5100 tokens against 2000. The length of the list has to match too,
  // which proves that the videos are left out.
  expect(usageByModel(timed)).toMatchObject([
    { ref: "local/large", cost: null, tokensPerSecond: null },
    { ref: "local/small", cost: 0.2, tokensPerSecond: 52.5, unpriced: 1 },
  ]);
});

test("tasks count as chats, and what no mode is known for as other", () => {
  const rows = ["work", "code", "code", "relay"].map((mode) => ({ ...row, mode }));
  // Months count from 0, so this is noon on 5 March in local time, and two days reach back to the
  // 4th.
  const now = new Date(2026, 2, 5, 12).getTime();
  expect(usageByDay(rows, 2, now)).toEqual([
    { day: "2026-03-04", chat: 1000, code: 2000, other: 1000 },
    { day: "2026-03-05", chat: 0, code: 0, other: 0 },
  ]);
  // Code has half of the tokens. The other two tie at a quarter each and keep their order from
  // usageModes.
  expect(usageShareByMode(rows).map(({ mode }) => mode)).toEqual(["code", "chat", "other"]);
});
