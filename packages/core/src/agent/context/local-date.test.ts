import { expect, test } from "vitest";
import { localDate } from "./local-date.ts";

test("the day is the one of the time zone", () => {
  const instant = Date.UTC(2026, 11, 20, 23, 30);
  expect(localDate(instant, "UTC")).toEqual({ iso: "2026-12-20", long: "Sunday, 2026-12-20" });
  expect(localDate(instant, "Europe/Berlin").long).toBe("Monday, 2026-12-21");
});
