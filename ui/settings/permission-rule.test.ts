/*
 * Checks which permission rules and directories the validators accept, and which message a
 * rejected rule gets.
 */
import { expect, test } from "vitest";
import { validateDirectory, validatePermissionRule } from "./permission-rule.ts";

// The second value is a pattern for the expected message, or undefined for a rule that must be
// accepted.
test.each([
  ["Bash(npm test *)", undefined],
  ["Bash (echo (a) b)", undefined],
  ["mcp__files__read", undefined],
  ["mcp__github__*", undefined],
  ["WebFetch", undefined],
  ["WebFetch(domain:example.org)", undefined],
  ["WebFetch(example.org)", /name a domain/],
  ["bash(ls)", /capital letter/],
  ["Bash(ls", /Write a rule as/],
  ["Read*", /Write a rule as/],
])("the rule %j", (rule, problem) => {
  if (problem) expect(validatePermissionRule(rule)).toMatch(problem);
  else expect(validatePermissionRule(rule)).toBeUndefined();
});

test("a further directory is named by its whole path", () => {
  // The first four are absolute, including a network share; "shared/data" and "C:x" are relative
  // and must be rejected.
  const paths = ["/srv/shared", "C:\\Shared", "D:/data", "\\\\server\\share", "shared/data", "C:x"];
  expect(paths.filter((path) => !validateDirectory(path))).toEqual(paths.slice(0, 4));
});
