/*
 * Checks password hashing through its stored text form, including hashes made with another cost.
 */
import { scryptSync } from "node:crypto";
import { expect, test } from "vitest";
import { DUMMY_HASH, hashPassword, verifyPassword } from "./password-hash.ts";

test("a password verifies however its characters are composed, and no other does", async () => {
  const hash = await hashPassword("Zoë’s ﬁrst");
  // Unpadded base64url: 16 bytes of salt take 22 characters, 32 bytes of key take 43.
  expect(hash).toMatch(/^scrypt\$32768\$8\$1\$[\w-]{22}\$[\w-]{43}$/);
  expect(DUMMY_HASH).toHaveLength(hash.length);
  // NFKC joins the separate diaeresis and splits the "ﬁ" ligature, so both spellings derive one
  // key.
  expect(await verifyPassword("Zoe\u0308’s first", hash)).toBe(true);
  expect(await verifyPassword("Zoe’s first", hash)).toBe(false);
  expect(await verifyPassword("", "")).toBe(false);
});

test("a hash is verified with the cost that it was made with", async () => {
  const key = scryptSync("older", "salt", 32, { N: 1024, r: 4, p: 2 });
  const fields = [Buffer.from("salt"), key].map((bytes) => bytes.toString("base64url"));
  expect(await verifyPassword("older", `scrypt$1024$4$2$${fields.join("$")}`)).toBe(true);
  // The prefix alone makes it fail, before any key is derived.
  expect(await verifyPassword("older", `argon$1024$4$2$${fields.join("$")}`)).toBe(false);
});
