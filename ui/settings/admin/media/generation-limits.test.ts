/*
 * Runs both parsers on the same text, so each row shows where counts and dollars differ: "0.5" is
 * refused as a count but is 0.5 as dollars.
 */
import { expect, test } from "vitest";
import { parseCount, parsePositiveNumber } from "./generation-limits.ts";

test.each([
  ["1", 1, 1],
  ["100", 100, 100],
  ["101", undefined, 101],
  ["0", undefined, undefined],
  ["0.5", undefined, 0.5],
  [".5", undefined, 0.5],
  ["5.", undefined, 5],
  ["1,5", undefined, undefined],
  ["1e1", undefined, undefined],
  ["-3", undefined, undefined],
  [".", undefined, undefined],
])("“%s” as a count up to 100, and as dollars", (text, count, dollars) => {
  expect([parseCount(text, 100), parsePositiveNumber(text)]).toEqual([count, dollars]);
});
