/*
 * Checks with real files that separate instances share the key stored at one path.
 */
import { stat } from "node:fs/promises";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test } from "vitest";
import { KeyFile } from "./key-file.ts";

test("a secret is read again by the same key alone, and unchanged", async () => {
  const path = join(trialFolder(), "new", "key");
  const secret = "sk-ä🔑";
  const encrypted = new KeyFile(path).encrypt(secret);
  expect((await stat(path)).mode & 0o777).toBe(0o600);
  expect(new KeyFile(path).decrypt(encrypted)).toBe(secret);
  expect(new KeyFile(path).encrypt(secret)).not.toBe(encrypted);
  expect(() => new KeyFile(join(trialFolder(), "other")).decrypt(encrypted)).toThrow();
  // The first base64 character belongs to the IV. Swapping it, A for B or anything else for A,
  // makes the authentication fail.
  const changed = `${encrypted.startsWith("A") ? "B" : "A"}${encrypted.slice(1)}`;
  expect(() => new KeyFile(path).decrypt(changed)).toThrow();
});
