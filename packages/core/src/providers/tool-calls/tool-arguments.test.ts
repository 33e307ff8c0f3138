/*
 * Tests how argument text becomes a tool's input: as strict JSON, as repaired JSON, or as `{}`
 * when blank or beyond repair.
 */
import { expect, test } from "vitest";
import { parseJsonLoose, parseToolInput } from "./tool-arguments.ts";

test.each([
  ["", {}],
  ["   ", {}],
  ['{"path":"a.md"}', { path: "a.md" }],
  ["[1, 2]", [1, 2]],
  ["{path: 'a.md', lines: [1, 2", { path: "a.md", lines: [1, 2] }],
  ["}{", {}],
])("the argument text %j gives %j", (text, input) => expect(parseToolInput(text)).toEqual(input));

// `parseToolInput` hides this failure behind `{}`.
test("unreadable JSON says why", () => {
  expect(parseJsonLoose("}{")).toEqual({ ok: false, error: expect.stringMatching(/\w/) });
});
