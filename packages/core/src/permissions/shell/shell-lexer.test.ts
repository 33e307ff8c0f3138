/*
 * Pins down how command text becomes words: literal texts are lexed and compared by words,
 * expansion marks or broken flag, and quoted words must survive the way back.
 */
import { expect, test } from "vitest";
import { commandWord, lex, shellJoin, words } from "./shell-lexer.ts";

test("a command's words are the ones that a shell would hand over", () => {
  const cases: [text: string, ...words: string[]][] = [
    [`echo 'a b' "c d"`, "echo", "a b", "c d"],
    ["cp a{,.bak}", "cp", "a", "a.bak"],
    ["echo x{1..3} {a..g..3} {5..1..2}", "echo", "x1", "x2", "x3", "a", "d", "g", "5", "3", "1"],
    [`echo "{a,b}" {a} \${x} \\{a,b}`, "echo", "{a,b}", "{a}", `\${x}`, "{a,b}"],
    ["{a,{b,c}}d {{a,b} {x{1,2}}", "ad", "bd", "cd", "{a", "{b", "{x1}", "{x2}"],
    [`$'a\\tb' $'\\x41\\101\\u00e9' $'\\cA' $'\\q'`, "a\tb", "AAé", "\u0001", "\\q"],
    [`a\\ b ''r"m" a\\\nb "c\\\nd"`, "a b", "rm", "ab", "cd"],
    ["'' a\u00a0b", "", "a\u00a0b"],
  ];
  for (const [text, ...expected] of cases) {
    expect({ ...lex(text), text }).toMatchObject({ text, words: expected, broken: false });
  }
});

test("words that hold a parameter expansion are marked, quoted ones too", () => {
  // `$(x)` stays unmarked because a substitution is no parameter expansion, and `\$HOME` because
  // the escape takes the dollar before it is looked at.
  expect(lex(`$CMD "$HOME" '$HOME' \\$HOME $1 $(x)`).expands).toEqual([
    ...[true, true, false, false, true, false],
  ]);
});

test("what can't be read reliably is broken, and still gives words", () => {
  expect(lex("echo 'abc")).toMatchObject({ words: ["echo", "abc"], broken: true });
  for (const text of ["$'abc", "$'abc\\", 'a "b', "echo a\\", "{1..257}", "$'rm\\0x'"]) {
    expect(lex(text).broken, text).toBe(true);
  }
  // One brace may make 256 words, while 257 above is broken: together they hold the limit at its
  // edge.
  expect(words("{1..256}")).toHaveLength(256);
});

test("huge texts are refused instead of expanded", { timeout: 60_000 }, () => {
  // The first would make 2^50 words. In the second each word is small enough alone, so only the
  // total kept across words refuses it.
  const many = ["{a,b}".repeat(50), "a{1..256} ".repeat(1_000), "{1..1}".repeat(20_000)];
  const before = process.cpuUsage();
  for (const text of many) expect(lex(text).broken).toBe(true);
  expect(lex("{".repeat(100_000)).words).toHaveLength(1);
  // Microseconds of processor time, so three seconds; waiting for other processes doesn't count.
  expect(process.cpuUsage(before).user).toBeLessThan(3_000_000);
});

test("words are quoted so that they read the same again", () => {
  const given = ["it's", "a b", "", "docs/*.md", "$HOME", "a\nb", "№"];
  // A single quote closes the quoted text, stands escaped, and opens it again.
  expect(shellJoin(given)).toBe("'it'\\''s' 'a b' '' docs/*.md '$HOME' 'a\nb' '№'");
  expect(words(shellJoin(given))).toEqual(given);
  expect([commandWord("A=1 B=2 make test"), commandWord("A=1")]).toEqual(["make", undefined]);
});
