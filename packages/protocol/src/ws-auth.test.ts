/*
 * Covers the text handling around signing in: codes as typed and as shown, ids made from provider
 * names, the provider form and the pairing link. Codes pass through the same clean-up whatever
 * their kind, and only the expected length differs.
 */
import { expect, test } from "vitest";
import {
  formatInviteCode,
  normalizeInviteCode,
  normalizeTerminalCode,
  OidcProviderInput,
  oidcProviderId,
  pairUrl,
} from "./ws-auth.ts";

const code = "0123456789ABCDEF";

test.each([
  ["0123-4567-89AB-CDEF", code],
  [" 0123 4567–89ab\u00a0cdef\n", code],
  ["oi23456789abcdef", code],
  ["OL23456789ABCDEF", code],
  ["U123456789ABCDEF", null],
  ["0123456789ABCDE", null],
  ["0123456789ABCDEF0", null],
  ["0123456789ABCDE!", null],
  ["", null],
])("the typed invite code %j reads as %s", (typed, expected) => {
  expect(normalizeInviteCode(typed)).toBe(expected);
});

test("codes are shown in groups of four and read back", () => {
  // A dash goes in only where more symbols follow, so "ABCD" gets none at its end.
  expect([code, "ABCD2345", "ABCDE", "ABCD", ""].map(formatInviteCode)).toEqual([
    "0123-4567-89AB-CDEF",
    "ABCD-2345",
    "ABCD-E",
    "ABCD",
    "",
  ]);
  expect(normalizeTerminalCode("abcd-2345")).toBe("ABCD2345");
  expect(normalizeTerminalCode(code)).toBeNull();
});

// Accents are split off and dropped, so é becomes e. In the last case the cut at 40 leaves 39
// letters and a dash, which a second trim removes.
test.each([
  ["Acme Login", "acme-login"],
  ["  (Café & Co.) ", "cafe-co"],
  ["社内ログイン", "sso"],
  ["***", "sso"],
  [`${"a".repeat(39)} bc`, "a".repeat(39)],
])("the sign-on provider %j gets the id %s", (name, id) => {
  expect(oidcProviderId(name)).toBe(id);
});

test("a sign-on provider needs a name and an address, and may lose its secret", () => {
  const input = {
    name: "Acme",
    issuer: " https://id.acme.test ",
    clientId: "velmora",
    clientSecret: "",
    newAccounts: "none",
  };
  // The empty secret must stay in the result, since an absent one means something else: keep what
  // is stored.
  expect(OidcProviderInput.parse(input)).toEqual({ ...input, issuer: "https://id.acme.test" });
  expect(OidcProviderInput.safeParse({ ...input, name: "  " }).success).toBe(false);
  expect(OidcProviderInput.safeParse({ ...input, issuer: "id.acme.test" }).success).toBe(false);
});

test("the pairing link carries the token and every address in order", () => {
  // The plus sign has to be encoded, because a query reads a bare one as a space.
  expect(pairUrl(["http://10.0.0.2:7340", "http://ada.local:7340"], "a+b")).toBe(
    "velmora://pair?token=a%2Bb&server=http%3A%2F%2F10.0.0.2%3A7340&server=http%3A%2F%2Fada.local%3A7340",
  );
});
