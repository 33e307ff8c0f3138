/*
 * Checks which connector descriptions are shortened, and how far.
 */
import { expect, test } from "vitest";
import { echoTool } from "../turn/scripted-turn.ts";
import { compactConnector } from "./compact-connector.ts";

// The third row ends at 200 characters: 199 kept and the ellipsis.
test.each([
  ["mcp__a__b", " Lists v1.2 files. Use it often. ", "Lists v1.2 files."],
  ["mcp__a__b", "No full stop", "No full stop"],
  ["mcp__a__b", `${"x".repeat(300)}.`, `${"x".repeat(199)}…`],
  ["Read", "Reads a file. Use it often.", "Reads a file. Use it often."],
])("%s: %s", (name, description, compact) => {
  const tool = { ...echoTool, name, description };
  expect(compactConnector(tool, "compact").description).toBe(compact);
  // `toBe` demands the very same object, not an equal copy.
  expect(compactConnector(tool, "full")).toBe(tool);
});
