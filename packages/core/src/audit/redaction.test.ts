/*
 * Pins down what may reach the activity log: which texts get scrubbed, how lines are cut, which
 * settings paths count as secret and which values are shown as they are.
 */
import { expect, test } from "vitest";
import { hostOf, oneLine, scrubText, secretPath, smallValue } from "./redaction.ts";

// Ordinary text has to survive: the word repeated to 40 letters holds no digit, and disk-space has
// its sk- in the middle of a word.
test.each([
  ["key sk-abcdefgh12 and disk-space", "key [hidden] and disk-space"],
  ["ghp_abcdefgh1 xoxb-12345678 AKIAABCDEFGH", "[hidden] [hidden] [hidden]"],
  ["use bearer abc.def~ghi", "use Bearer [hidden]"],
  ["eyJhbGciOiJI.eyJzdWIi.sig_nature", "[hidden]"],
  ["git+ssh://me:p@ss@host/a@b", "git+ssh://[hidden]@host/a@b"],
  ["https://h/?a=1&access_token=abc;x", "https://h/?a=1&access_token=[hidden];x"],
  [`{"password": "hunter2", "n": 1}`, `{"password": "[hidden]", "n": 1}`],
  ["my-api_key = abc, next", "my-api_key = [hidden], next"],
  [`${"a1".repeat(20)} ${"word".repeat(10)}`, `[hidden] ${"word".repeat(10)}`],
  ["Changed limits.tokensPerDay: 5 → 6", "Changed limits.tokensPerDay: 5 → 6"],
])("%s is stored as %s", (text, scrubbed) => {
  expect(scrubText(text)).toBe(scrubbed);
});

test("a line keeps whole characters when it is cut", () => {
  expect(oneLine(" a\u0000\r\n b ")).toBe("a b");
  // The emoji takes two UTF-16 units. Four units are left beside the ellipsis, which would split
  // it, so the cut falls after abc.
  expect(oneLine("abc😀def", 5)).toBe("abc…");
});

test("settings that may hold secrets are known by their path", () => {
  expect(secretPath(["providers", 0, "apiKey"])).toBe(true);
  expect(secretPath(["mcpServers", "files", "Args"])).toBe(true);
  expect(secretPath(["appearance", 0, "theme"])).toBe(false);
});

test("only small, harmless values are shown", () => {
  for (const value of [null, false, 12, "light", "a".repeat(60)]) {
    expect(smallValue(value)).toBe(value);
  }
  const kept = ["a".repeat(61), "a\nb", "~/notes", "/etc", "C:\\x", "$" + "{secret:x}"];
  for (const value of [...kept, "Bearer abcdefgh", Number.NaN, {}, []]) {
    expect(smallValue(value)).toBeUndefined();
  }
});

test("an address without a host has none", () => {
  // Credentials and port are dropped; mailto parses but has an empty host, and nope does not
  // parse.
  expect([hostOf("https://u:p@api.example:8080/x"), hostOf("mailto:a@b"), hostOf("nope")]).toEqual([
    "api.example",
    null,
    null,
  ]);
});
