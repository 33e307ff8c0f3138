/*
 * Runs the cached reader of secret values against a real store in memory, with a cipher that
 * leaves texts as they are and a clock that the test moves by hand.
 */
import { expect, test } from "vitest";
import { openDatabase } from "../store/open-database.ts";
import { recentSecretValues } from "./recent-secret-values.ts";
import { SecretStore } from "./secret-store.ts";

test("values are long enough to be told from words, read anew each minute, and not thereby used", async () => {
  const decrypt = async (text: string) => {
    if (text.startsWith("lost")) throw new Error("wrong key");
    return text;
  };
  const cipher = { encrypt: async (text: string) => text, decrypt };
  const secrets = new SecretStore(openDatabase(":memory:"), cipher);
  const save = (value: string) => secrets.set({ label: "Key", kind: "api_key", value });
  for (const value of ["1234567", "12345678", "lost-key"]) await save(value);
  let now = 0;
  const values = recentSecretValues(secrets, () => now);
  expect(await values()).toEqual(["12345678"]);
  await save("new-value");
  // The list read at 0 is 59,999 ms old here and still counts; at 60,000 it is read anew.
  now = 59_999;
  expect(await values()).toEqual(["12345678"]);
  now = 60_000;
  expect(await values()).toEqual(["12345678", "new-value"]);
  // Four secrets exist, the short and the unreadable one included.
  expect(secrets.list(() => []).map(({ lastUsedAt }) => lastUsedAt)).toEqual(Array(4).fill(null));
});
