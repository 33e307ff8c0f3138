/*
 * Checks the computer-use schemas at their edges: the defaults that an empty object gets, and
 * values at or just past a limit.
 */
import { expect, test } from "vitest";
import { ComputerActionItem, ComputerSettings } from "./computer.ts";

test("computer use is off until the person turns it on", () => {
  expect(ComputerSettings.parse({})).toEqual({
    enabled: false,
    mode: "background",
    unhideOnFinish: true,
    moveAway: true,
    denied: [],
    always: {},
  });
});

test("grants are kept per backend, within bounds", () => {
  const grant = { app: { id: "org.example.notes", name: "Notes" }, tier: "click" };
  const passes = (key: string, count: number) =>
    ComputerSettings.safeParse({ always: { [key]: Array(count).fill(grant) } }).success;
  // Key length and number of grants are both at their maximum here; the next two checks each
  // exceed one by one.
  expect(passes("k".repeat(2048), 500)).toBe(true);
  expect(passes("k".repeat(2049), 1)).toBe(false);
  expect(passes("local", 501)).toBe(false);
});

test.each([
  [{ coordinate: [0, 20_000] }, true],
  [{ coordinate: [0, 20_001] }, false],
  [{ coordinate: [0.5, 1] }, false],
  [{ region: [0, 0, 90_000, 90_000] }, true],
  [{ duration: 10 }, true],
  [{ duration: 10.5 }, false],
  [{ amount: 0 }, false],
  [{ element: 0 }, false],
  [{ action: "reboot" }, false],
])("an action with %j passes: %j", (fields, passes) => {
  // The row's fields are spread last, so "reboot" replaces "zoom". Region corners have no upper
  // limit, unlike coordinates.
  expect(ComputerActionItem.safeParse({ action: "zoom", ...fields }).success).toBe(passes);
});
