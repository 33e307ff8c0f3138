/*
 * Checks how the app reads and writes its address: where a new window starts, how search text is
 * encoded, and which fields a page accepts.
 */
import { expect, test } from "vitest";
import { lastTabRedirect } from "./last-tab.ts";
import { customizeSearch, homeSearch, textFields } from "./search-fields.ts";
import { parseSearch, stringifySearch } from "./search-text.ts";

// Only an address that names no page is redirected, and its search text is kept. Null means that
// the window stays where it is.
test.each([
  ["", "#/code"],
  ["#/?temporary=true", "#/code?temporary=true"],
  ["?x=1", "#/code?x=1"],
  ["#/chat/1", null],
  ["#/projects", null],
])("a window opened at %j starts at %j after work on code", (hash, address) => {
  expect(lastTabRedirect(hash, "code")).toBe(address);
  expect(lastTabRedirect(hash, "chat")).toBeNull();
});

test("codes that look like numbers survive the address", () => {
  // Read as plain JSON values, the first three would come back as a number, Infinity and a
  // boolean; the last has characters that separate fields.
  for (const code of ["12345678", "1E234567", "true", "a b&c=d"]) {
    const text = stringifySearch({ code, gone: undefined });
    expect(parseSearch(text)).toEqual({ code });
  }
  expect(stringifySearch({ gone: undefined })).toBe("");
});

test("pages read only what they know from their address", () => {
  expect(homeSearch({ temporary: "true" })).toEqual({ temporary: true });
  expect(homeSearch({ temporary: "1" })).toEqual({ temporary: undefined });
  expect(customizeSearch({ tab: "models", mode: "work" })).toEqual({});
  expect(customizeSearch({ tab: "plugins", mode: "code" })).toEqual({
    tab: "plugins",
    mode: "code",
  });
  // `split` is dropped because it isn't text, `other` because it wasn't asked for.
  expect(textFields("split")({ split: 1, other: "x" })).toEqual({});
});
