/*
 * Checks the path from stored overrides to form text and back, and which field a bad value is
 * blamed on.
 */
import { expect, test } from "vitest";
import { tunedOverride, tuningErrors, tuningFormFromOverrides } from "./tuning-form.ts";

test("what is emptied goes, and the rest of its group stays", () => {
  const form = tuningFormFromOverrides({
    displayName: "Painter",
    tuning: { steps: 20, guidance: 7 },
    video: { resolution: "720p" },
  });
  // Spaces count as emptied because text is trimmed. The video group held only the resolution, so
  // it goes as a whole.
  expect(tunedOverride({ ...form, displayName: " ", steps: "", resolution: "auto" })).toEqual({
    tuning: { guidance: 7 },
  });
});

test.each([
  ["steps", "2.5"],
  ["steps", "0"],
  ["guidance", "51"],
  ["seconds", "0.5"],
  ["seconds", "601"],
  ["fps", "many"],
  ["soundSeconds", "0.2"],
] as const)("%s can't be %s", (field, text) => {
  const form = { ...tuningFormFromOverrides({}), [field]: text };
  // Exactly one key, so no neighbouring field is blamed too.
  expect(Object.keys(tuningErrors(tunedOverride(form)))).toEqual([field]);
});

test("the ends of each range are fine", () => {
  const form = { ...tuningFormFromOverrides({}), guidance: "50", seconds: "600", steps: "1" };
  expect(tuningErrors(tunedOverride(form))).toEqual({});
});
