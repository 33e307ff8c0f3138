/*
 * Pins down the text and byte forms of keys and secrets: fixed inputs must give fixed results, and
 * malformed texts must be refused. Device keys are read more leniently than invite secrets.
 */
import { expect, test } from "vitest";
import { fingerprint } from "./fingerprint.ts";
import { isSecret, newInviteSecret, pskFromSecret } from "./invite-secret.ts";
import {
  decodeKey,
  encodeKey,
  generateStaticKey,
  parseStaticKey,
  serializeStaticKey,
} from "./noise/static-key.ts";

const counting = Uint8Array.from({ length: 32 }, (_, index) => index);

test("every version derives the same key and the same fingerprint", () => {
  // Host and guest each derive this key by themselves, so a change of hash or info text would keep
  // them from meeting.
  const psk = pskFromSecret("AAOUQcKWAjlOICtPVF3QEyQEBmHSUZHGCWpkAhzeDp3");
  expect(Buffer.from(psk).toString("hex")).toBe(
    "11f3083729cb1f2ec4b1b4ed8591d6b5d3ffef51cb52517cdae19bf822b56dc8",
  );
  expect(fingerprint(counting)).toEqual(["🐛", "🦃", "🎀", "👀"]);
});

test("a stored device key comes back whole, and other texts are no keys", () => {
  const key = generateStaticKey();
  expect(parseStaticKey(` ${serializeStaticKey(key)}\n`)).toEqual(key);

  const text = encodeKey(counting);
  // The last character before "=" has two bits that belong to no byte.
  expect(decodeKey(text.replace("8=", "9="))).toEqual(counting);
  // Padding must be exactly one "=", and the URL alphabet isn't accepted.
  for (const other of [
    "",
    text.slice(0, 43),
    `${text}=`,
    Buffer.alloc(32, 255).toString("base64url"),
  ])
    expect(() => decodeKey(other)).toThrow("That isn't a co-op key.");
});

test("a secret has exactly one text", () => {
  const secret = newInviteSecret();
  expect(isSecret(secret)).toBe(true);
  const zero = "A".repeat(43);
  // 43 characters hold 258 bits for 256, and the two spare ones must be zero, so the ending "B" is
  // refused.
  for (const other of [
    "",
    zero.slice(1),
    `${zero}A`,
    `${zero}=`,
    `${zero.slice(1)}B`,
    `+${zero.slice(1)}`,
  ]) {
    expect(isSecret(other)).toBe(false);
    expect(() => pskFromSecret(other)).toThrow("That isn't a co-op secret.");
  }
});
