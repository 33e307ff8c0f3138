/*
 * Checks how a newly read first page is merged into a longer list, with artifacts written as short
 * marks such as "b3".
 */
import type { ArtifactListItem } from "@velmora/protocol/workspaces";
import { expect, test } from "vitest";
import { withFirstPage } from "./artifact-library.ts";

/** "b3" is the artifact b, changed at 3. */
const listOf = (names: string, nextCursor: string | null = "more") => ({
  items: names
    .split(" ")
    .map((name) => ({ id: name[0], updatedAt: Number(name[1]) }) as ArtifactListItem),
  nextCursor,
});
const namesOf = ({ items }: { items: readonly ArtifactListItem[] }) =>
  items.map(({ id, updatedAt }) => id + updatedAt).join(" ");

// In the second case a5 goes because a9 has the same id, while b6 stays as it follows c7. In the
// third, d8 is newer than the page's last item, so it counts as gone.
test.each([
  ["one is new", "d9 c8 b7 a6", "e9 d9 c8", "e9 d9 c8 b7 a6"],
  ["one from further down changed", "d8 c7 b6 a5", "a9 d8 c7", "a9 d8 c7 b6"],
  ["one of the first is gone", "d8 c7 b6 a5", "c7 b6", "c7 b6 a5"],
  ["all of the first are new", "b2 a1", "d9 c8", "d9 c8"],
])("the rest of the list stays when %s", (_what, before, first, after) => {
  expect(namesOf(withFirstPage(listOf(before), listOf(first)))).toBe(after);
});
