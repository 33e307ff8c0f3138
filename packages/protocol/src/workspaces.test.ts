/*
 * Checks how project files are picked within a token budget and how a path becomes an artifact's
 * identifier.
 */
import { expect, test } from "vitest";
import { artifactIdForPath, type FileRef, projectFilesInPrompt } from "./workspaces.ts";

test("a project file that doesn't fit the prompt is passed over for smaller ones", () => {
  const pick = (tokens: (number | null)[], budget?: number) => {
    const files = tokens.map(
      (count, index): FileRef => ({
        id: String(index),
        name: "notes.md",
        mime: "text/markdown",
        size: 1,
        blob: "b",
        kind: "project",
        tokens: count,
        createdAt: 1,
      }),
    );
    return projectFilesInPrompt(files, budget).map((file) => file.tokens);
  };
  // Of 60,000, the first file leaves 10,000; 20,000 and null are passed over, 10,000 leaves 0, 1
  // no longer fits and 0 still does.
  expect(pick([50_000, 20_000, null, 10_000, 1, 0])).toEqual([50_000, 10_000, 0]);
  expect(pick([3, 2], 2)).toEqual([2]);
});

// With 63 b's the last 64 characters begin with the dash, which is then dropped; with 64 the cut
// already removes it.
test.each([
  ["docs/Read Me.md", "docs-read-me-md"],
  ["/Ünï/ΩK.TS", "n-k-ts"],
  ["/…/", "file"],
  [`a/${"b".repeat(63)}`, "b".repeat(63)],
  [`a/${"b".repeat(64)}`, "b".repeat(64)],
])("the artifact of %s is named %s", (path, id) => {
  expect(artifactIdForPath(path)).toBe(id);
});
