/*
 * Checks the state functions behind the file tabs and the parsing of the tree's filter.
 */
import { expect, test } from "vitest";
import { noOpenFiles, parseFilesFilter, withOpenFile, withoutOpenFile } from "./open-files.ts";

test("the tab before a closed one is shown", () => {
  // Opens a, b and c in turn, which leaves c active.
  const three = ["a", "b", "c"].reduce((files, path) => withOpenFile(files, path), noOpenFiles);
  expect(withOpenFile(three, "b", 7)).toEqual({ paths: ["a", "b", "c"], active: "b", line: 7 });
  expect(withoutOpenFile(three, "c").active).toBe("b");
  // Closing the first tab has no tab before it, so the new first one, b, takes over.
  expect(withoutOpenFile({ ...three, active: "a" }, "a")).toEqual({
    paths: ["b", "c"],
    active: "b",
  });
  expect(withoutOpenFile({ paths: ["a"], active: "a" }, "a")).toEqual(noOpenFiles);
});

// A lone "?" leaves no query and so falls back to the tree.
test.each([
  ["?", "tree", ""],
  ["? word", "text", "word"],
  [" word ", "names", "word"],
  ["  ", "tree", ""],
])("the filter %j", (text, kind, query) => {
  expect(parseFilesFilter(text)).toEqual({ kind, query });
});
