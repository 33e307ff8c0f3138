/*
 * Checks that `setAtPath` copies instead of changing its argument, and that `getAtPath` stops
 * where a path ends early.
 */
import { expect, test } from "vitest";
import { getAtPath, setAtPath } from "./value-path.ts";

test("a change at a path copies what it touches and makes what is missing", () => {
  const before = { a: { b: 1 }, list: [1, 2] };
  expect(setAtPath(before, ["a", "c"], 2)).toEqual({ a: { b: 1, c: 2 }, list: [1, 2] });
  expect(setAtPath(before, ["x", "y"], 2)).toEqual({ ...before, x: { y: 2 } });
  // A text index works too, and the list stays an array.
  expect(setAtPath(before, ["list", "1"], 3)).toEqual({ a: { b: 1 }, list: [1, 3] });
  expect(before).toEqual({ a: { b: 1 }, list: [1, 2] });
  expect(getAtPath(before, ["a", "b"])).toBe(1);
  // Numbers do have `toFixed`, but the walk doesn't enter anything that isn't an object.
  expect(getAtPath(before, ["a", "b", "toFixed"])).toBeUndefined();
});
