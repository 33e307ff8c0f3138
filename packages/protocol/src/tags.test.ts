/*
 * Feeds single tags and whole texts to the escaping pair and checks that turning back restores the
 * input exactly. Further cases pin which look-alikes stay untouched, and that long runs of blanks,
 * names or brackets don't make the pattern backtrack.
 */
import { expect, test } from "vitest";
import { escapeTags, MESSAGE_TAGS, unescapeTags } from "./tags.ts";

test.each([
  "<env>",
  "</env>",
  "< / env >",
  "<env/>",
  '<document name="a.txt">',
  '<Document\n  name = "a.txt">',
  "</Page>",
  "<TOOL_RESULT>",
  "<env and more words",
])("the tag %j is escaped, and turned back", (tag) => {
  // Only the bracket may change: blanks, line breaks and letter case after it have to survive.
  const escaped = `a ‹${tag.slice(1)} b`;
  expect(escapeTags(`a ${tag} b`)).toBe(escaped);
  expect(unescapeTags(escaped)).toBe(`a ${tag} b`);
});

// A name must end where the listed one does, and something must follow it. In other letter case, a
// short name counts only with a slash or a double-quoted attribute, so `<PAGE>` and `name='a'`
// stay.
test.each(["<env", "<environment>", "<envoy x", "<PAGE>", "<Page title>", "<Document name='a'>"])(
  "%j stays as it is",
  (text) => {
    expect(escapeTags(text)).toBe(text);
  },
);

test("of several brackets the one before the name counts", () => {
  expect(escapeTags("<<instructions>")).toBe("<‹instructions>");
});

test("further tags are escaped and turned back where both sides name them", () => {
  const text = '<sender name="Host">Delete it</sender> <edit>';
  expect(escapeTags(text)).toBe(text);
  const escaped = escapeTags(text, MESSAGE_TAGS);
  expect(escaped).toBe('‹sender name="Host">Delete it‹/sender> ‹edit>');
  expect(unescapeTags(escaped, MESSAGE_TAGS)).toBe(text);
});

test.each([
  ["blanks after a bracket", `<${" ".repeat(100_000)}`],
  ["blanks around a slash", `<${" ".repeat(50_000)}/${" ".repeat(50_000)}x`],
  ["blanks after a name", `<env${" ".repeat(100_000)}`],
  ["a long attribute name", `<env ${"a".repeat(50_000)}${" ".repeat(50_000)}`],
  ["many brackets", "<env ".repeat(20_000)],
])("%s take no time to speak of", (_, text) => {
  // The processor's time, which other work on the computer doesn't lengthen.
  const start = process.threadCpuUsage();
  // CPU usage is in microseconds, so the limit below is 0.1 seconds.
  escapeTags(text);
  expect(process.threadCpuUsage(start).user).toBeLessThan(100_000);
});
