/*
 * Checks typed texts against the full address, or null, that each leads to.
 */
import { expect, test } from "vitest";
import { normalizeAddress } from "./normalize-address.ts";

// Web addresses are expected as `URL` writes them: host in lower case, port 80 dropped for http.
// ":99999" fails because ports end at 65535.
test.each([
  [" localhost:3000 ", "http://localhost:3000/"],
  [":5173/app", "http://localhost:5173/app"],
  ["127.0.0.1:80/x?y=1", "http://127.0.0.1/x?y=1"],
  ["[::1]:8080", "http://[::1]:8080/"],
  ["my.shop.test", "http://my.shop.test/"],
  ["example.com/docs", "https://example.com/docs"],
  ["HTTPS://Example.com", "https://example.com/"],
  ["velmora-files://abc_1/index.html", "velmora-files://abc_1/index.html"],
  ["velmora-files://a.b/index.html", null],
  ["javascript:alert(1)", null],
  ["file:///etc/passwd", null],
  ["two words.com", null],
  ["word", null],
  [":99999", null],
  ["", null],
])("%s leads to %s", (typed, address) => {
  expect(normalizeAddress(typed)).toBe(address);
});
