/*
 * Judges translated patterns by what they match, not by the source they turn into. The tables pair
 * a pattern with a matching text and a near miss, or list patterns that must throw. Between them,
 * one test runs the same patterns in both line modes.
 */
import { expect, test } from "vitest";
import { searchPattern } from "./search-pattern.ts";

const line = { ignoreCase: false, multiline: false };

test.each([
  ["an escaped brace", "interface\\{\\}", "var x interface{}", "var x interface"],
  ["braces that repeat nothing", "a{}b{", "a{}b{", "ab"],
  ["a repetition", "^a{2,3}$", "aaa", "aaaa"],
  ["a flag at the start", "(?i)todo", "ToDo", "to do"],
  ["POSIX classes", "^[[:alpha:]_]+[[:^digit:]]$", "ab_c!", "abc1"],
  ["sets without others", "^[a-z--[aeiou]]+$", "xyz", "xaz"],
  ["intersections", "^[\\w&&[^_]]+$", "a1", "a_1"],
  ["a bracket and a hyphen in a class", "^[]a-]+$", "a-]", "b"],
  ["all but a line break", "^a[^\\n]+b$", "a b", "ab"],
  ["named groups", "(?P<word>ab)c", "abc", "ab"],
  ["scripts", "^\\p{Greek}+\\pN$", "αβγ1", "abc1"],
  ["code points", "\\x{1F600}", "a😀", "a"],
  ["words of any language", "\\büber\\b", "(über)", "übers"],
  ["word edges", "\\<log\\>", "a log b", "blog"],
  ["escaped punctuation", 'a\\-b\\@c\\/d\\"', 'a-b@c/d"', "ab"],
])("%s", (_, pattern, match, other) => {
  // Translated anew for each text: the result has the flag "g", so a shared one would start the
  // second text at the lastIndex left by the first.
  expect([match, other].map((text) => searchPattern(pattern, line).test(text))).toEqual([
    true,
    false,
  ]);
});

test("a match leaves its line only in the multiline mode", () => {
  const find = (pattern: string, multiline: boolean) =>
    searchPattern(pattern, { ignoreCase: false, multiline }).test("a;\n b\n");
  for (const pattern of ["a[^b]*b", "a\\W+b", "a.*b", "a[\\s;]+b", "a\\P{L}+b"]) {
    expect([pattern, find(pattern, false), find(pattern, true)]).toEqual([pattern, false, true]);
  }
  // "$" holds before the line break at offset 2 without taking it in.
  expect(find("a;$", false)).toBe(true);
});

test.each(["(", "[a", "a\\", "\\q", "a\\nb", "[[:no:]]", "(?x)a b", "*"])(
  "%s is refused with a reason",
  (pattern) => {
    expect(() => searchPattern(pattern, line)).toThrow(/^Invalid pattern: ./);
  },
);
