/*
 * Checks that titles are trimmed, that the page's HTML keeps its outer blanks, and that blank
 * pages, overlong titles and unknown keys are refused.
 */
import { expect, test } from "vitest";
import { InlineVisual } from "./inline-visual.ts";

const visual = { title: "Tides", html: " <p>High</p> ", description: "Why tides come twice a day" };

test("an inline visual has its texts trimmed, but not its page", () => {
  // 140 characters, which pass the limit of 120 only because trimming comes first.
  const title = `${" ".repeat(10)}${"x".repeat(120)}${" ".repeat(10)}`;
  expect(InlineVisual.parse({ ...visual, title })).toEqual({ ...visual, title: title.trim() });
});

test.each([{ html: " \n " }, { title: "x".repeat(121) }, { script: "" }])(
  "an inline visual with %j is refused",
  (fault) => {
    expect(InlineVisual.safeParse({ ...visual, ...fault }).success).toBe(false);
  },
);
