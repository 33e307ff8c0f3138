/*
 * Exercises reading, setting, deleting, listing and merging on small literal documents. The tables
 * for setting and deleting copy the document first and compare it afterwards, so a change made in
 * place fails even when the result is right.
 */
import { describe, expect, test } from "vitest";
import { deepMerge, deleteAt, getAt, leafPaths, setAt } from "./json-path.ts";

test("getAt follows own members and indexes only", () => {
  const document = { a: [{ b: 1 }], "0": "zero" };
  expect(getAt(document, ["a", 0, "b"])).toBe(1);
  expect(getAt(document, ["a", "0", "b"])).toBe(1);
  expect(getAt(document, [0])).toBe("zero");
  expect(getAt(document, [])).toBe(document);
  // An index past the end, an array's `length`, a step into a number and an inherited member.
  for (const path of [["a", 1], ["a", "length"], ["a", 0, "b", "c"], ["constructor"]]) {
    expect(getAt(document, path)).toBeUndefined();
  }
});

describe("setAt", () => {
  test.each([
    [{}, ["a", 0, "b"], { a: [{ b: "new" }] }],
    [{ a: { b: 1, c: 2 } }, ["a", "b"], { a: { b: "new", c: 2 } }],
    [{ a: "text" }, ["a", "b"], { a: { b: "new" } }],
    [[1, 2], [3], [1, 2, null, "new"]],
    [[1, 2], ["0"], ["new", 2]],
    [[1, 2], ["x"], [1, 2]],
    [{ a: 1 }, [], "new"],
  ])("%#: %j at %j", (document, path, expected) => {
    const before = structuredClone(document);
    expect(setAt(document, path, "new")).toEqual(expected);
    expect(document).toEqual(before);
  });

  test("doesn't fill billions of places for one element", () => {
    // The gap before the index is checked before it is filled, so this throws without building the
    // array.
    expect(() => setAt({}, ["a", 4_000_000_000], 1)).toThrow(RangeError);
  });

  test("can't reach a prototype", () => {
    setAt({}, ["__proto__", "polluted"], true);
    // `JSON.parse` makes `__proto__` an own member, which an object literal wouldn't, so the merge
    // really meets that key.
    deepMerge({}, JSON.parse('{"__proto__": {"polluted": true}}'));
    expect({}).not.toHaveProperty("polluted");
  });
});

test.each([
  [{ a: { b: 1 }, c: 2 }, ["a", "b"], { c: 2 }],
  [{ a: { b: { c: 1 } } }, ["a", "b", "c"], {}],
  [{ a: [1] }, ["a", 0], { a: [] }],
  [{ a: [{ b: 1 }, 2] }, ["a", 0, "b"], { a: [{}, 2] }],
  [{ a: {} }, ["b", "c"], { a: {} }],
  [[1, 2], [0], [2]],
  [[1, 2], [2], [1, 2]],
  [[1, 2], ["x"], [1, 2]],
  [{ a: 1 }, [], { a: 1 }],
])("deleteAt %#: %j at %j", (document, path, expected) => {
  const before = structuredClone(document);
  expect(deleteAt(document, path)).toEqual(expected);
  expect(document).toEqual(before);
});

test("leafPaths enters objects, not arrays", () => {
  expect(leafPaths({ a: {}, b: [1, { c: 2 }], d: { e: null, f: { g: 0 } } })).toEqual([
    "b",
    "d.e",
    "d.f.g",
  ]);
  // A root array has no key to be named by.
  expect(leafPaths([1, 2])).toEqual([]);
});

test("deepMerge merges objects and replaces everything else", () => {
  const base = { x: [1, 2, 3], y: { a: 1, b: 2 }, z: { a: 1 }, kept: true };
  // Undefined leaves the base's member as it is, while null replaces it.
  const over = { x: [4], y: { b: null, c: 3 }, z: "text", kept: undefined };
  expect(deepMerge(base, over)).toEqual({
    x: [4],
    y: { a: 1, b: null, c: 3 },
    z: "text",
    kept: true,
  });
});
