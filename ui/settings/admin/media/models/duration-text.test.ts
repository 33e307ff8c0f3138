/*
 * Pins the texts for unsorted lists, ranges and single lengths, among them 150 s, which stays in
 * seconds as it isn't a whole number of minutes.
 */
import { expect, test } from "vitest";
import { durationRangeText } from "./duration-text.ts";

test.each([
  [{ kind: "list", seconds: [10, 5] }, "5–10 s"],
  [{ kind: "range", min: 1, max: 600 }, "1 s–10 min"],
  [{ kind: "range", min: 30, max: 150 }, "30 s–150 s"],
  [{ kind: "list", seconds: [8] }, "8 s"],
  [{ kind: "list", seconds: [180] }, "3 min"],
] as const)("%o", (durations, text) => {
  // `as const` makes the lists readonly, so each is copied into a mutable array.
  const copy =
    durations.kind === "list" ? { ...durations, seconds: [...durations.seconds] } : durations;
  expect(durationRangeText(copy)).toBe(text);
});
