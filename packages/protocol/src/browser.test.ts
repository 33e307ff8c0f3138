/*
 * Checks from which version on sessions count as supported; pieces compare as numbers, so 0.10
 * exceeds 0.2.
 */
import { expect, test } from "vitest";
import { browserFeatures } from "./browser.ts";

test.each([
  [undefined, false],
  [null, false],
  ["", false],
  ["0.1.9", false],
  ["0.2", true],
  ["0.2.0-beta", true],
  ["0.10", true],
  ["1", true],
])("the extension %j keeps sessions: %j", (version, sessions) => {
  expect(browserFeatures(version)).toEqual({ sessions });
});
