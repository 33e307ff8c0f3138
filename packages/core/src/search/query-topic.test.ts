import { expect, test } from "vitest";
import { detectTopic, leansNews } from "./query-topic.ts";

const NOW = Date.parse("2026-06-01T12:00:00Z");

test.each([
  ["latest phone news", "news"],
  ["2025 election", "news"],
  ["2019 election", "general"],
  ["docker compose network error", "dev"],
  ["c++ or c#", "dev"],
  ["what does useEffect do", "dev"],
  ["weather in paris today", "general"],
  ["how to bake bread", "general"],
])("%s is about %s", (query, topic) => {
  expect(detectTopic(query, NOW)).toBe(topic);
});

test("a hint of news is not yet a query for them", () => {
  expect(detectTopic("new phone", NOW)).toBe("general");
  expect(["new phone", "phone", "new docker"].map((query) => leansNews(query, NOW))).toEqual([
    true,
    false,
    false,
  ]);
});
