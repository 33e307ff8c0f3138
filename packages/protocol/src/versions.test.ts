/*
 * Sorts and compares version texts, then checks the stricter test of what a version is.
 */
import { expect, test } from "vitest";
import { compareVersions, isVersion } from "./versions.ts";

test("versions come in the order of their releases", () => {
  // Numbers compare as numbers, so beta.2 precedes beta.10. "beta-2" is one identifier, compared
  // as text with "beta", and so follows all of "beta.…". "1.10" has 0 in its missing third place.
  const ordered = [
    "1.2.3-1",
    "1.2.3-alpha",
    "1.2.3-beta",
    "1.2.3-beta.2",
    "1.2.3-beta.10",
    "1.2.3-beta.10.1",
    "1.2.3-beta-2",
    "v1.2.3",
    "1.2.10",
    "1.10",
  ];
  expect(ordered.toReversed().sort(compareVersions)).toEqual(ordered);
  expect(ordered.toSorted(compareVersions)).toEqual(ordered);
});

test.each([
  ["v1.2.3", "1.2.3"],
  ["1.2.3+build.5-x", "1.2.3"],
  ["1.2", "1.2.0"],
  ["1.2.3.4", "1.2.3.9"],
])("%s and %s are equal in order", (a, b) => {
  expect(compareVersions(a, b)).toBe(0);
});

test("a version is told from other texts", () => {
  expect(["1.2.3", "1.2.3-beta.1"].every(isVersion)).toBe(true);
  expect(["", "1.2", "1.2.3/..", "../1.2.3", "1.2.3-", "1.2.3\n"].some(isVersion)).toBe(false);
});
