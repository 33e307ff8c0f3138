/*
 * Checks the rounding up at its edges: 59,001 ms already reads as 1 minute.
 */
import { expect, test } from "vitest";
import { formatRetryWait } from "./format-retry-wait.ts";

test.each([
  [0, "1 second"],
  [59_000, "59 seconds"],
  [59_001, "1 minute"],
  [61_000, "2 minutes"],
])("%d ms are %s", (wait, text) => {
  expect(formatRetryWait(wait)).toBe(text);
});
