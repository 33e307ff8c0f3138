/*
 * Checks how a stored personality is repaired or refused, comparing only the first issue, written
 * as its path and message.
 */
import { expect, test } from "vitest";
import { Personality } from "./personality.ts";

const pirate = { id: "pirate", name: "Pirate", instructions: "Talk like one." };

test("a preset that no longer exists becomes the default", () => {
  // The replacement runs before the pattern check, so an unknown preset never reaches it; a number
  // already fails as a non-string.
  expect(Personality.parse({ selected: "retired" }).selected).toBe("velmora");
  expect(Personality.safeParse({ selected: 1 }).success).toBe(false);
});

test.each([
  ["custom:pirate", [pirate], null],
  ["custom:poet", [pirate], "selected: Choose an existing custom mode."],
  ["custom:", [pirate], "selected: Invalid"],
  ["relaxed", [pirate, pirate], "customModes: Custom mode ids must be unique."],
  ["relaxed", [{ ...pirate, instructions: "  " }], "customModes.0.instructions: Say how"],
  [
    "relaxed",
    Array.from({ length: 21 }, (_, n) => ({ ...pirate, id: `p${n}` })),
    "customModes: Too big",
  ],
])("%s of the person's own modes", (selected, customModes, problem) => {
  // "custom:" keeps its prefix and so escapes the replacement, then fails the pattern for want of
  // an id.
  const issue = Personality.safeParse({ selected, customModes }).error?.issues[0];
  const found = issue ? `${issue.path.join(".")}: ${issue.message}` : null;
  if (problem === null) expect(found).toBeNull();
  else expect(found).toContain(problem);
});
