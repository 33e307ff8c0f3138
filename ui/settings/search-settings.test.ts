/*
 * Checks the settings index and the search over it: that rows point to existing pages, which rows
 * a person or an admin finds, and in which order. Availability is steered by writing dictation
 * answers into the shared query cache.
 */
import { afterEach, expect, test } from "vitest";
import { queryClient } from "../client/query-client.ts";
import { queryKeys } from "../client/query-keys.ts";
import { SettingsSections } from "../client/settings-sections.ts";
import { SettingsIndex } from "./index/settings-index.ts";
import { searchSettings } from "./search-settings.ts";

const labels = (query: string, isAdmin = false) =>
  searchSettings(query, isAdmin).map(({ label }) => label);

// The cache is shared by the tests, so an answer left in it would change what later ones find.
afterEach(() => queryClient.clear());

test("the index names every row once, on a page that exists", () => {
  const pages = SettingsSections.map(({ id }) => id);
  // Counts distinct ids, so a row with a new id needs this number raised.
  expect(new Set(SettingsIndex.map(({ id }) => id)).size).toBe(199);
  expect(SettingsIndex.filter(({ page }) => !pages.includes(page))).toEqual([]);
});

// Queries are trimmed and lowercased before matching, and one of spaces alone finds nothing rather
// than everything.
test.each([
  ["dark mode", ["Theme"]],
  ["  accessibility ", ["Motion"]],
  ["safeguards", []],
  ["frontmatter", []],
  ["   ", []],
])("a person who looks for %j finds %j", (query, found) => {
  expect(labels(query)).toEqual(found);
});

test("an admin also finds what concerns everybody, names that begin with the query first", () => {
  // None of these names holds the query, so all rank equal and the stable sort leaves them in
  // index order.
  expect(labels("frontmatter", true)).toEqual(["opus", "sonnet", "haiku", "fable"]);
  expect(labels("web search", true)[0]).toBe("Web search");
  expect(labels("safeguards", true)).not.toContain("Content safeguards");
});

test("what the server can't do, or hasn't said yet, isn't found", () => {
  expect(labels("hold to record")).toEqual([]);
  queryClient.setQueryData(queryKeys.dictation, { enabled: false });
  expect(labels("hold to record")).toEqual([]);
  // The service's own row is there for an admin even while dictation is off.
  expect(labels("dictation", true)).toContain("Speech-to-text service");
  queryClient.setQueryData(queryKeys.dictation, { enabled: true });
  expect(labels("hold to record")).toEqual(["Hold to record"]);
});
