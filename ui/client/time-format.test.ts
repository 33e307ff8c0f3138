/*
 * Checks the edges of date headings, relative times and greetings against a fixed local time, so
 * that the outcome doesn't hang on the real clock. Wording that varies with the language is built
 * with Intl here too.
 */
import { expect, test } from "vitest";
import { dateBucket, formatRelativeTime, greeting } from "./time-format.ts";

const now = new Date(2026, 4, 20, 15).getTime();
const midnight = new Date(2026, 4, 20).getTime();
const day = 86_400_000;

// As people's own language has it.
const formatDay = (time: number) =>
  new Date(time).toLocaleDateString(undefined, { month: "short", day: "numeric" });
const relative = new Intl.RelativeTimeFormat(undefined, { numeric: "auto" });

test.each([
  [midnight, "Today"],
  [midnight - 1, "Yesterday"],
  [midnight - 6 * day, formatDay(midnight - 6 * day)],
  [midnight - 6 * day - 1, "Previous 30 days"],
  [midnight - 30 * day - 1, "Older"],
])("the time %d stands under %s", (time, heading) => {
  expect(dateBucket(time, now)).toBe(heading);
});

// Units are chosen before rounding: 86,340 seconds is still under the 86,400 limit for hours, and
// 23.98 rounds to 24 hours, not 1 day. Math.round takes halves upwards, so 36 hours, or -1.5 days,
// gives -1.
test.each([
  [45, -1, "minute"],
  [86_340, -24, "hour"],
  [36 * 3_600, -1, "day"],
  [60 * 3_600, -2, "day"],
  [400 * 86_400, -1, "year"],
  [-7_200, 2, "hour"],
] as const)("%d seconds ago is %d %s", (seconds, value, unit) => {
  expect(formatRelativeTime(now - seconds * 1000, now)).toBe(relative.format(value, unit));
  expect(formatRelativeTime(now - 44_000, now)).toBe("just now");
});

test.each([
  [4, "Ada", "Hello, night owl"],
  [5, "", "Good morning"],
  [12, "Ada", "Afternoon, Ada"],
  [18, "", "Good evening"],
])("at %d the greeting of %j is %s", (hour, name, text) => {
  expect(greeting(name, new Date(2026, 4, 20, hour))).toBe(text);
});
