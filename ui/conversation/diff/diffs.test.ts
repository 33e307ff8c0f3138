/*
 * Checks that a git diff splits into files and hunks that can be put together again as a patch,
 * and that comparing two texts gives the smallest middle part between their common beginning and
 * end.
 */
import { expect, test } from "vitest";
import { lineDiff } from "./line-diff.ts";
import { hunkPatch, parseUnifiedDiff } from "./unified-diff.ts";

test("a diff reads back as files, whose hunks apply one by one", () => {
  const header = "diff --git a/old.ts b/new.ts\nrename from old.ts\nrename to new.ts\n";
  const names = "--- a/old.ts\n+++ b/new.ts\n";
  const first = "@@ -1 +1,3 @@\n+x\n+y\n a\n";
  // The new side is two lines ahead, so `b` is 12, `c` is 11 by the old count and `d` is 13.
  const second = "@@ -10,2 +12,2 @@ fn()\n b\n-c\n+d\n\\ No newline at end of file\n";
  const deleted = "diff --git a/gone b/gone\n--- a/gone\n+++ /dev/null\n@@ -1 +0,0 @@\n-z\n";
  const binary = "diff --git a/p.png b/p.png\nBinary files a/p.png and b/p.png differ\n";
  const [renamed, gone, picture] = parseUnifiedDiff(
    `warning: x\n${header}${names}${first}${second}${deleted}${binary}`,
  );
  expect(renamed).toMatchObject({ path: "new.ts", binary: false, added: 3, removed: 1 });
  // The first four rows are the first hunk's line, `x`, `y` and `a`.
  expect(renamed?.rows.slice(4)).toEqual([
    { kind: "hunk", text: "@@ -10,2 +12,2 @@ fn()" },
    { kind: "context", text: "b", line: 12 },
    { kind: "remove", text: "c", line: 11 },
    { kind: "add", text: "d", line: 13 },
  ]);
  expect(renamed && hunkPatch(renamed, 1)).toBe(header + names + second);
  expect(gone).toMatchObject({ path: "gone", removed: 1 });
  expect(picture).toMatchObject({ path: "p.png", binary: true, hunks: [] });
  expect(parseUnifiedDiff("")).toEqual([]);
});

// In the third case the single `a` counts as common beginning and can't be used again as common
// end.
test.each([
  ["a\nb\nc", "a\nx\nc\n", " a,-b,+x, c"],
  ["", "a", "+a"],
  ["a\na", "a", " a,-a"],
  ["a", "a", " a"],
])("the change from %j to %j", (before, after, rows) => {
  const signs = { context: " ", add: "+", remove: "-", hunk: "@" };
  const shown = lineDiff(before, after).map(({ kind, text }) => signs[kind] + text);
  expect(shown.join()).toBe(rows);
});
