/*
 * Runs the secret store on an in-memory database with a reversible cipher. Before each test come a
 * new store and a clock at 1, which tests set by hand to tell the times of creation, use and
 * replacement apart. Secrets are saved through one helper and read back through the store, while
 * two tests also go to the table itself to see or spoil what is stored.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { beforeEach, expect, test } from "vitest";
import type { Database } from "../store/database.ts";
import { openDatabase } from "../store/open-database.ts";
import { SecretStore, SecretUnreadableError } from "./secret-store.ts";

const cipher = {
  encrypt: async (plaintext: string) => {
    // Giving up a turn lets two saves overlap inside the cipher; without it, the test of two equal
    // labels at once would prove less.
    await nextTurn();
    return `locked:${Buffer.from(plaintext).toString("base64")}`;
  },
  decrypt: async (ciphertext: string) => {
    if (!ciphertext.startsWith("locked:")) throw new Error("wrong key");
    return Buffer.from(ciphertext.slice(7), "base64").toString();
  },
};

let database: Database;
let now: number;
let secrets: SecretStore;
beforeEach(() => {
  database = openDatabase(":memory:");
  now = 1;
  secrets = new SecretStore(database, cipher, () => now);
});

const save = (value: string, id?: string, label = "Key") =>
  secrets.set({ id, label, kind: "api_key", value });
const listed = () => secrets.list((id) => [`uses.${id}`]);

test("a secret is kept encrypted, replaced under its id, and listed by its end", async () => {
  await save("sk-first-value-abcd", "provider-x");
  now = 2;
  expect(await secrets.get("provider-x")).toBe("sk-first-value-abcd");
  now = 3;
  expect(await save("sk-second-value-wxyz", "provider-x", "X API key")).toBe("provider-x");
  // Both plaintexts contain the word "value", and the id, label and tail don't, so finding it in a
  // row would mean that a plaintext was stored.
  expect(JSON.stringify(database.all("SELECT * FROM secrets"))).not.toContain("value");
  expect(listed()).toEqual([
    {
      id: "provider-x",
      label: "X API key",
      kind: "api_key",
      masked: "••••wxyz",
      usedBy: ["uses.provider-x"],
      createdAt: 1,
      rotatedAt: 3,
      lastUsedAt: 2,
    },
  ]);
  secrets.delete("provider-x");
  // Deleting an id that is already gone must not throw.
  secrets.delete("provider-x");
  expect([await secrets.get("provider-x"), secrets.has("provider-x")]).toEqual([undefined, false]);
});

// Eleven characters are one too few for an end to be shown, and twelve show the last four. An
// "ssh-user-" id shows none, however long its value is.
test.each([
  ["provider-x", "elevenchars", ""],
  ["provider-x", "twelve-chars", "hars"],
  ["ssh-user-ada-host", "a long passphrase", ""],
])("the end that is shown of %s with %s", async (id, value, tail) => {
  await save(value, id);
  // An empty tail still means that the secret exists; only undefined means that it doesn't.
  expect([secrets.tail(id), secrets.has(id)]).toEqual([tail, true]);
});

test("without an id, a free one comes from the label, also for two at once", async () => {
  const ids = await Promise.all([save("a", undefined, "My Key!"), save("b", undefined, "My Key!")]);
  expect(ids).toEqual(["my-key", "my-key-2"]);
  expect([await secrets.get("my-key"), await secrets.get("my-key-2")]).toEqual(["a", "b"]);
  // No letter or digit is left of "!?", so the id falls back to "secret".
  expect(await save("c", undefined, "!?")).toBe("secret");
  // These would be hidden from the settings that need them.
  expect(await save("d", undefined, "Provider user Ada")).toBe("secret-provider-user-ada");
  expect(await save("e", undefined, "Coop key")).toBe("secret-coop-key");
});

test("people and settings reach only the secrets that are theirs", async () => {
  const ids = ["provider-user-ada-x", "coop-host-1", "provider-x"];
  for (const id of ids) await save(`value of ${id}`, id);
  const read = (get: (id: string) => Promise<string | undefined>) => Promise.all(ids.map(get));
  expect(await read((id) => secrets.forSettings(id))).toEqual([
    undefined,
    undefined,
    "value of provider-x",
  ]);
  expect(await read((id) => secrets.forUser("ada", id))).toEqual([
    "value of provider-user-ada-x",
    undefined,
    undefined,
  ]);
  // The dash after the user's id in the compared prefix keeps "ad" from reaching what belongs to
  // "ada".
  expect(await read((id) => secrets.forUser("ad", id))).toEqual([undefined, undefined, undefined]);
  expect(listed().map(({ id }) => id)).toEqual(["provider-user-ada-x", "provider-x"]);
});

test("a value under a lost key asks for it again, and counts as used", async () => {
  await save("value", "provider-x", "X API key");
  database.exec("UPDATE secrets SET ciphertext = 'other'");
  const error = await secrets.get("provider-x").catch((failure) => failure);
  expect(error).toBeInstanceOf(SecretUnreadableError);
  expect(error).toMatchObject({ code: "secret_unreadable", label: "X API key" });
  expect(error.message).toMatch(/^The saved X API key can't be read: .* \/provider\)\.$/);
  // The time of use is written by the statement that fetches the row, before anything is
  // decrypted, so a failed read leaves it too.
  expect(listed()[0]?.lastUsedAt).toBe(1);
});
