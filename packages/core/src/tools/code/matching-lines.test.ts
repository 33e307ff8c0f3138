/*
 * Checks the joined matches, and that a slow expression gives undefined.
 */
import { expect, test } from "vitest";
import { matchingLines } from "./matching-lines.ts";

test("an expression that would take years is given up", async () => {
  const text = `one\n${"a".repeat(60)}b\nnone`;
  expect(await matchingLines(text, "one$")).toBe("one\nnone");
  // The a's can be split in exponentially many ways, and the b defeats each.
  expect(await matchingLines(text, "^(a|aa)+$", 400)).toBeUndefined();
});
