/*
 * Tests the exact wording of the time, usage and web search tools. Each tool gets a clock that
 * stands at `NOW` and, where it needs one, a stubbed source, so ages, waits and reset times come
 * out the same on any day. The calls go through `trialCall`, and the tests read the text of its
 * output. Rows and results give only what matters to them, and defaults fill in the rest.
 */
import { expect, test } from "vitest";
import type { SearchAnswer, SearchResult } from "../../agent/tool-services.ts";
import { SearchUnavailable } from "../../search/search-unavailable.ts";
import type { UsageReport } from "../../usage/usage-report.ts";
import { trialCall } from "../trial-call.ts";
import { createTimeTool } from "./time-tool.ts";
import { createUsageTool } from "./usage-tool.ts";
import { createWebSearchTool } from "./web-search-tool.ts";

/**
 * The 123 milliseconds must vanish from the told time without rounding it up. At this hour Tokyo,
 * nine hours ahead, is already on Tuesday, so the weekday has to follow the time zone too.
 */
const NOW = Date.parse("2026-12-21T17:09:59.123Z");
const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

test.each([
  ["Europe/Berlin", "Monday, 2026-12-21 18:09:59 (Europe/Berlin, UTC+01:00)"],
  ["Europe/London", "Monday, 2026-12-21 17:09:59 (Europe/London, UTC+00:00)"],
  ["Asia/Kolkata", "Monday, 2026-12-21 22:39:59 (Asia/Kolkata, UTC+05:30)"],
  ["Asia/Tokyo", "Tuesday, 2026-12-22 02:09:59 (Asia/Tokyo, UTC+09:00)"],
])("the time in %s", async (timeZone, text) => {
  const tool = createTimeTool({ now: () => NOW, timeZone });
  expect((await trialCall([tool], "Time", {})).text).toBe(`${text}; UTC 2026-12-21T17:09:59Z`);
});

/**
 * `resetsIn` counts minutes from `NOW`, so 90 gives 18:39:59Z; null stands for an unknown reset
 * time. The 49.6 shows that percentages are rounded, here to 50.
 */
const window = (minutes: number | null, resetsIn: number | null) => ({
  minutes,
  usedPercent: 49.6,
  resetsAt: resetsIn === null ? null : NOW + resetsIn * MINUTE,
});
/**
 * Null is told as not priced, 0.004 as less than a cent instead of $0.00, and 12 with two
 * decimals. `unpriced` brings the closing sentence.
 */
const cost = { session: null, today: 0.004, week: 12, unpriced: true };

test.each<[Partial<UsageReport>, string]>([
  [{}, "Plan (Pro): nothing to report."],
  [{ notes: ["Free."] }, "Plan (Pro): Free."],
  [{ windows: [] }, "Plan (Pro): no usage figures yet."],
  [
    { windows: [window(300, 90), window(10_080, 1_500), window(2_880, 2_890)], notes: ["Note."] },
    `Plan (Pro), usage limits as last reported:
- 5-hour: 50% used, resets in 1 h 30 min (2026-12-21T18:39:59Z)
- Weekly: 50% used, resets in 1 d 1 h (2026-12-22T18:09:59Z)
- 2-day: 50% used, resets in 2 d (2026-12-23T17:19:59Z)
Note.`,
  ],
  [
    { windows: [window(45, 0.4), window(null, 0), window(120, null)] },
    `- 45-minute: 50% used, resets in 1 min (2026-12-21T17:10:23Z)
- Usage limit: 50% used, resets in now (2026-12-21T17:09:59Z)
- 2-hour: 50% used`,
  ],
  [
    { cost },
    `Plan (Pro), cost in US dollars: this session not priced, today <$0.01, last 7 days $12.00.
Some requests have no known price and are not counted.`,
  ],
])("the usage %j is told", async (report, text) => {
  const told = { provider: "Plan", plan: "Pro", ...report };
  const tool = createUsageTool({ now: () => NOW, report: async () => told });
  expect((await trialCall([tool], "Usage", {})).text).toContain(text);
});

/**
 * Takes a function, so that a rejection arises only when the tool calls the service.
 */
const search = (answer: () => Promise<SearchAnswer>) => {
  const tool = createWebSearchTool({ now: () => NOW, service: { search: answer } });
  return trialCall([tool], "WebSearch", { query: "bread" });
};
const found = (...results: Partial<SearchResult>[]) =>
  results.map((result) => ({ title: "Bread", url: "https://a.example", snippet: "", ...result }));

test("search results are told with where and when they come from", async () => {
  // Whole days back from `NOW`: 100 of them lead to Sep 12, told as 3 months. The last result's
  // "soon" is no date, so only its source is shown.
  const ago = (days: number) => new Date(NOW - days * DAY).toISOString();
  const results = found(
    { published: ago(0), source: "News", snippet: "Fresh.", extract: "Baked today." },
    { published: ago(1), redirect: true },
    { published: ago(100) },
    { published: "soon", source: "Blog" },
  );
  const { text } = await search(async () => ({
    results,
    engine: "Web",
    cached: true,
    note: "Old.",
  }));
  expect(text).toBe(`Old.

1. Bread
   https://a.example
   Published: Dec 21, 2026 (today) · News
   Fresh.
   Page: Baked today.

2. Bread
   https://a.example  (not fetchable: a Google News redirect)
   Published: Dec 20, 2026 (yesterday)

3. Bread
   https://a.example
   Published: Sep 12, 2026 (3 months ago)

4. Bread
   https://a.example
   Source: Blog

(via Web · 4 results · cached)`);
  // An empty list gives this one sentence, without the closing line about engine and count.
  const none = await search(async () => ({ results: [], engine: "Web", cached: false }));
  expect(none.text).toBe("No results for “bread”.");
});

// A plain error's message is passed on, while `SearchUnavailable` is put into words by its kind.
// The wait is rounded up: 61 seconds become about 2 minutes.
test.each<[Error, string]>([
  [new Error("The query holds a key."), "The query holds a key."],
  [new SearchUnavailable("offline", ""), "this computer can't reach the internet. Tell the person"],
  [new SearchUnavailable("limited", "", NOW + 61_000), "it should clear in about 2 minutes. Tell"],
  [new SearchUnavailable("limited", ""), "limiting requests from this computer. Tell the person"],
])("a search that fails with %s is told", async (error, text) => {
  // The tool has to catch the rejection and turn it into an error output, or this line would
  // throw.
  const output = await search(() => Promise.reject(error));
  expect(output).toMatchObject({ isError: true, text: expect.stringContaining(text) });
});
