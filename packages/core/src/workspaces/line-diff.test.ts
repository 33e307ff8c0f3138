/*
 * Checks the edit scripts and the git-style text made from two versions of a file. The helpers
 * turn words into lines and steps into strings such as "-A", so a whole script reads as one list.
 */
import { expect, test } from "vitest";
import { lineChanges, unifiedDiff } from "./line-diff.ts";

const text = (...lines: string[]) => lines.map((line) => `${line}\n`).join("");
const script = (before: string, after: string) =>
  lineChanges(before, after).map(({ kind, text }) => kind + text);

test.each([
  [
    "the shortest script",
    "ABCABBA",
    "CBABAC",
    ["-A", "-B", " C", "+B", " A", " B", "-B", " A", "+C"],
  ],
  ["removals before additions", "ABC", "AXC", [" A", "-B", "+X", " C"]],
])("lineChanges gives %s", (_, before, after, expected) => {
  expect(script(text(...before), text(...after))).toEqual(expected);
});

test("a last line without a line feed differs from the same line with one", () => {
  expect(script("a", "a\n")).toEqual(["-a", "+a"]);
  expect(unifiedDiff("f", "x", "x\n")).toContain(
    "@@ -1,1 +1,1 @@\n-x\n\\ No newline at end of file\n+x\n",
  );
});

// 1,001 removals and 1,001 additions make 2,002 edits, just over the limit of 2,000. The equal
// first and last lines are matched before the search, so they stay unchanged.
test("beyond the limit of edits the middle is replaced whole", () => {
  const many = (word: string) => Array.from({ length: 1_001 }, (_, index) => `${word} ${index}`);
  const changes = script(
    text("head", ...many("old"), "tail"),
    text("head", ...many("new"), "tail"),
  );
  expect(changes).toEqual([" head", ...many("-old"), ...many("+new"), " tail"]);
});

const head = "diff --git a/f b/f\n";
// Undefined means no file and "" an empty one, hence the different headers. A side without lines
// is numbered from 0, as in "-0,0".
test.each([
  ["equal texts", "a\n", "a\n", ""],
  ["two absent texts", undefined, undefined, ""],
  ["an empty new file", undefined, "", `${head}new file mode 100644\n`],
  ["an empty deleted file", "", undefined, `${head}deleted file mode 100644\n`],
  [
    "a new file",
    undefined,
    "a\nb\n",
    `${head}new file mode 100644\n--- /dev/null\n+++ b/f\n@@ -0,0 +1,2 @@\n+a\n+b\n`,
  ],
  ["an emptied file", "a\nb\n", "", `${head}--- a/f\n+++ b/f\n@@ -1,2 +0,0 @@\n-a\n-b\n`],
  [
    "a deleted binary file",
    "a\0",
    undefined,
    `${head}deleted file mode 100644\nBinary files a/f and /dev/null differ\n`,
  ],
])("unifiedDiff of %s", (_, before, after, expected) => {
  expect(unifiedDiff("f", before, after)).toBe(expected);
});

test.each([
  [5, ["@@ -1,7 +1,7 @@"]],
  [6, ["@@ -1,4 +1,4 @@", "@@ -5,4 +5,4 @@"]],
])("changes with %i unchanged lines between them", (between, headers) => {
  const middle = Array.from({ length: between }, (_, index) => `line ${index}`);
  const diff = unifiedDiff("f", text("a", ...middle, "b"), text("A", ...middle, "B"));
  expect(diff.match(/^@@.*$/gm)).toEqual(headers);
});
