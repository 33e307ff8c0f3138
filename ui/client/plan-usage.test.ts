/*
 * Checks which of a plan's usage windows are shown, and how their names and reset times read. The
 * current time is passed in as a fixed value, so the results don't depend on when the tests run.
 */
import { expect, test } from "vitest";
import { chatGptWindows, planWindowLabel } from "./plan-usage.ts";
import { resetText } from "./reset-text.ts";

test("a plan's windows are those that can hold the person back", () => {
  const limit = (windowMinutes: number | null) => ({ usedPercent: 5, windowMinutes, resetsAt: 1 });
  const namesOf = (plan: string, primary: number | null, secondary: number | null) =>
    chatGptWindows({
      available: true,
      signedIn: true,
      signingIn: false,
      plan,
      limits: { primary: limit(primary), secondary: limit(secondary) },
    }).map(({ name }) => name);
  expect(namesOf("plus", 300, 10_080)).toEqual(["5-hour limit", "Weekly limit"]);
  // The plan's name is compared in lower case and by its beginning, so "ProLite" loses the
  // 300-minute window and keeps the weekly one.
  expect(namesOf("ProLite", 300, 10_080)).toEqual(["Weekly limit"]);
  // A window of 0 minutes is dropped, while an unknown length stays under a general name.
  expect(namesOf("plus", 0, null)).toEqual(["Usage limit"]);
  // 2880 is twice 1440, so whole days; 90 isn't a whole number of hours and stays in minutes.
  expect([2880, 90].map(planWindowLabel)).toEqual(["2-day limit", "90-minute limit"]);
});

test("a reset is told as the time left, or as the clock's time when it is far or asked for", () => {
  const now = new Date(2026, 5, 1, 9, 0).getTime();
  const at = (minutes: number, exact = false) => resetText(now + minutes * 60_000, now, exact);
  expect(resetText(null, now)).toBe("");
  expect([-1, 0.3, 90, 120].map((minutes) => at(minutes))).toEqual([
    "Resets soon",
    "Resets in 1 min",
    "Resets in 1 hr 30 min",
    "Resets in 2 hr",
  ]);
  expect(at(90, true)).toMatch(/^Resets 10:30/);
  expect(at(30 * 60)).toMatch(/^Resets Tue/);
  // Thirty hours ahead the day is named either way, so `exact` changes nothing.
  expect(at(30 * 60, true)).toBe(at(30 * 60));
});
