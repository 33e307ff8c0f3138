/*
 * Checks the order of offered tools and the size of the built-in list.
 */
import { expect, test } from "vitest";
import { BUILTIN_TOOLS, orderTools } from "./builtin-tools.ts";

test("tools come in their fixed order, connectors' tools after them by name", () => {
  const given = ["Time", "mcp__b__x", "Read", "mcp__a__z", "Browser"].map((name) => ({ name }));
  const ordered = orderTools(given).map((tool) => tool.name);
  expect(ordered).toEqual(["Read", "Time", "Browser", "mcp__a__z", "mcp__b__x"]);
  // Sorting must leave the given array as it was.
  expect(given[0]?.name).toBe("Time");
  // The set drops duplicates, so a repeated name fails here.
  expect(new Set(BUILTIN_TOOLS).size).toBe(45);
});
