/*
 * Runs scrubForReport over pairs of raw and expected text, then over long input. The pairs cover
 * the secret, path, name, host and length rules together, since each rule works on what the
 * earlier ones left.
 */
import { expect, test } from "vitest";
import { scrubForReport } from "./scrub-for-report.ts";

/**
 * "/Users/kim" contains "kim", and longer strings are replaced first. "ab" has fewer than three
 * characters, so it stays in the text.
 */
const options = {
  appFolders: ["/Users/kim/.velmora"],
  privateStrings: ["/Users/kim", "kim", "ab"],
};
/**
 * Prose is replaced from 14 words on, so 20 of them are counted and left out.
 */
const words = (count: number) => Array(count).fill("word").join(" ");

test.each([
  ["\u001b[31mred\u001b[0m\nnext\tline", "red next line"],
  ["/Users/kim/.velmora/data/velmora.db is locked", "<app folder>/data/… is locked"],
  ["in /users/kim/.velmora", "in <app folder>"],
  ["/opt/velmora/packages/core/src/a.ts:12:5 failed", "…/packages/core/src/a.ts:12:5 failed"],
  ["C:\\Users\\kim\\My Notes\\x.txt is open", "<path> is open"],
  ["at /home/kim/node_modules/ws/lib.js:1:2)", "at …/node_modules/ws/lib.js:1:2)"],
  ["/Users/kim/Application Support/x.json from the last run", "<path> from the last run"],
  ["file:///etc/hosts is gone", "<path> is gone"],
  ["https://kim:pw@example.com/a?b=1 fails", "https://server fails"],
  ["https://example.com/x?api_key=abc&y=1", "https://server<token>&y=1"],
  ["http://localhost:3000/api", "http://localhost"],
  ["see http://[fe80::1]:3000/private", "see http://server"],
  ["app://ui/index.html", "app://ui/index.html"],
  ["Authorization: Bearer abcdefghijk", "Authorization: <token> <token>"],
  ['{"password": "a b"} user=kim', '{"password": <token>} user=<name>'],
  ["key sk-abcdefgh and ghp_abcdefgh", "key <token> and <token>"],
  ["connect ECONNREFUSED 10.0.0.5:8080", "connect ECONNREFUSED <host>:8080"],
  ["connect ECONNREFUSED 127.0.0.1:3000", "connect ECONNREFUSED 127.0.0.1:3000"],
  ["to [::1]:8080 at 12:30:45", "to [::1]:8080 at 12:30:45"],
  ["from fe80::1 and 10.0.0.7", "from <address> and <address>"],
  ["notes.txt on db.example.com.", "notes.txt on <host>."],
  ["mail kim@example.com, kimono by Kim; ab", "mail <email>, kimono by <private>; ab"],
  [words(20), "<20 words omitted>"],
  [`said "${"x1 ".repeat(25)}"`, 'said "<75 characters omitted>"'],
  ["", ""],
])("%j is scrubbed", (text, scrubbed) => {
  expect(scrubForReport(text, options)).toBe(scrubbed);
});

test("a line is cut at 400 characters, and odd input takes no time", () => {
  // Digits don't count as prose, so 999 trimmed characters reach the cut; 399 of them stay and the
  // ellipsis makes 400.
  expect(scrubForReport("1 ".repeat(500))).toMatch(/^(?:1 )+1?…$/);
  expect(scrubForReport("1 ".repeat(500))).toHaveLength(400);
  const start = performance.now();
  // Long runs of characters that begin a word, path, quote or address can make a pattern backtrack
  // badly; all seven together must stay below three seconds.
  for (const text of ["a", "a-", "/a ", "a.", "'", "a:", "\\"]) scrubForReport(text.repeat(2000));
  expect(performance.now() - start).toBeLessThan(3000);
});
