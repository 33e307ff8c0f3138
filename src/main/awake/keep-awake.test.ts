/*
 * Checks that KeepAwake takes one hold for all its owners together, by comparing how often hold
 * and release were called after each change.
 */
import { expect, test, vi } from "vitest";
import { trialWindow } from "../trial-window.ts";
import { KeepAwake } from "./keep-awake.ts";

test("the computer stays awake while anybody needs it", () => {
  const release = vi.fn();
  const hold = vi.fn(() => release);
  const awake = new KeepAwake({ hold });
  const [first, second] = [trialWindow(), trialWindow()];
  const changes = () => [hold.mock.calls.length, release.mock.calls.length];

  awake.set(first, ["a"]);
  awake.set(first, ["a", "b"]);
  awake.set(second, ["c"]);
  first.closed();
  expect(changes()).toEqual([1, 0]);
  // The second window was the last owner left, so only now does the count of releases go from 0 to
  // 1.
  second.navigate();
  expect(changes()).toEqual([1, 1]);
  // The page tells it again once it has loaded.
  second.navigate();
  awake.set(second, ["c"]);
  awake.set(second, []);
  expect(changes()).toEqual([2, 2]);
  awake.set("backend", ["room"]);
  awake.stop();
  expect(changes()).toEqual([3, 3]);
});
