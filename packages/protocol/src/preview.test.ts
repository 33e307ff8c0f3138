/*
 * Pins how the page given to the Preview tool becomes a web address, and how what a finished call
 * opened is recovered from its input or, failing that, from its result text.
 */
import { expect, test } from "vitest";
import { PREVIEW_IN_PANE, PREVIEW_OPENED, pageAddress, previewTarget } from "./preview.ts";

test.each([
  ["localhost:3000", "http://localhost:3000/"],
  ["shop.test/cart?id=1", "http://shop.test/cart?id=1"],
  ["[::1]:8080/x", "http://[::1]:8080/x"],
  [" HTTPS://Example.COM ", "https://example.com/"],
  ["http://", null],
  ["127.0.0.999", null],
  ["example.com", null],
  ["localhost?x", null],
  ["file:///etc/passwd", null],
  ["javascript:alert(1)", null],
])("the page %j opens %j", (page, address) => {
  expect(pageAddress(page)).toBe(address);
});

test("what a Preview call opened is read from its input, else from its result", () => {
  // The closing phrase stands twice, so the expected path a/b.html shows that its first occurrence
  // ends the path.
  const result = `${PREVIEW_OPENED}a/b.html${PREVIEW_IN_PANE}, with the files beside it${PREVIEW_IN_PANE}`;
  expect(previewTarget({ page: "localhost" }, result)).toEqual({
    kind: "url",
    url: "http://localhost/",
  });
  expect(previewTarget({ page: "b.html" }, result)).toEqual({ kind: "file", path: "a/b.html" });
  expect(previewTarget(null, `${PREVIEW_OPENED}${PREVIEW_IN_PANE}.`)).toBeNull();
  expect(previewTarget({}, `Not ${result}`)).toBeNull();
});
