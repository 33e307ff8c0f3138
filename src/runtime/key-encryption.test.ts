/*
 * Takes a secret through encryption and back, with a real key file in a trial folder and a fake
 * keyring program. Each call of `encryption` makes an object that has no key yet, so it reads the
 * file again as a later start of the app would.
 */
import { readFile, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, test } from "vitest";
import { keyEncryption } from "./key-encryption.ts";
import type { RunProgram } from "./run-program.ts";
import { secretKey } from "./secret-key.ts";

/**
 * Its last two characters take two and four bytes in UTF-8, so cutting or decoding them wrongly
 * would show.
 */
const secret = "sk-ä🔑";

/** A keyring that can be locked. */
function trialKeyring() {
  const kept = new Map<string, string>();
  const keyring = { isLocked: false };
  const run: RunProgram = async (_file, [command, ...args], { input = "" } = {}) => {
    if (keyring.isLocked) return { code: 1, stdout: "", stderr: "locked" };
    // For store and lookup alike the last four arguments name the entry; the label that only store
    // has falls away.
    const name = args.slice(-4).join(" ");
    if (command === "store") kept.set(name, input);
    return { code: 0, stdout: command === "lookup" ? (kept.get(name) ?? "") : "", stderr: "" };
  };
  return { keyring, run };
}
const noKeyring: RunProgram = async () => {
  throw new Error("ENOENT");
};
const encryption = (file: string, run: RunProgram) =>
  keyEncryption(() => secretKey(file, run, "linux"));

test("without a keyring a secret is read again by the key in its file alone, and unchanged", async () => {
  const file = join(trialFolder(), "new", "key");
  const encrypted = await encryption(file, noKeyring).encrypt(secret);
  expect((await stat(file)).mode & 0o777).toBe(0o600);
  // A keyring that comes later changes nothing.
  const again = encryption(file, trialKeyring().run);
  expect(await again.decrypt(encrypted)).toBe(secret);
  expect(await again.encrypt(secret)).not.toBe(encrypted);
  const other = encryption(join(trialFolder(), "other"), noKeyring);
  await expect(other.decrypt(encrypted)).rejects.toThrow();
  // The first base64 character holds bits of the IV. Changing it makes the GCM tag wrong, so
  // decrypting throws instead of giving other text.
  const changed = `${encrypted.startsWith("A") ? "B" : "A"}${encrypted.slice(1)}`;
  await expect(again.decrypt(changed)).rejects.toThrow();
});

test("a key in the keyring is waited for, and never replaced", async () => {
  const file = join(trialFolder(), "key");
  const { keyring, run } = trialKeyring();
  const encrypted = await encryption(file, run).encrypt(secret);
  const marker = await readFile(file, "utf8");
  expect(marker).toMatch(/^keyring /);

  const later = encryption(file, run);
  // Locked before `later` first needs its key, since the key isn't read when the object is made.
  keyring.isLocked = true;
  await expect(later.decrypt(encrypted)).rejects.toThrow("Unlock the keyring");
  await expect(later.encrypt(secret)).rejects.toThrow("Unlock the keyring");
  expect(await readFile(file, "utf8")).toBe(marker);
  keyring.isLocked = false;
  // The same object works now, because a failed read isn't remembered.
  expect(await later.decrypt(encrypted)).toBe(secret);

  // Neither 32 bytes long nor a keyring marker. A new object is needed, as `later` already holds
  // its key.
  await writeFile(file, "spoilt");
  await expect(encryption(file, run).encrypt(secret)).rejects.toThrow("holds no key");
});
