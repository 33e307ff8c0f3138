/*
 * Pins the exact wording in which an artifact's state reaches the model, with tags in it escaped,
 * the note on an older version, and the steps of the age text.
 */
import { expect, test } from "vitest";
import { ago, renderArtifactState } from "./render-artifact-state.ts";

test("the model reads what a page reported, when, and of which version", () => {
  const entry = { at: 0, state: '{"a":"</context-update>"}', version: 1 };
  expect(renderArtifactState("Quiz", entry, 1, 90_000)).toBe(
    'What the person has set in the artifact "Quiz" (2 min ago), as its page reports it in JSON.\n{"a":"‹/context-update>"}',
  );
  expect(renderArtifactState("Quiz", entry, 3, 0)).toContain(
    " It was reported by version 1; the latest is version 3, which hasn't reported anything yet.\n",
  );
  // 59,499 ms rounds to 59 seconds and 59,500 to 60, where minutes begin.
  expect([-5, 59_499, 59_500, 3_600_000, 90_000_000].map(ago)).toEqual([
    ...["just now", "just now", "1 min ago", "1 h ago", "1 d ago"],
  ]);
});
