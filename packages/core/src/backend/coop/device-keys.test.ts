/*
 * Tests that device keys are made once, kept in the secret store, and made per computer or per
 * account depending on the surface. Each test opens its keys over trial services with a counting
 * generator, so the number in a key tells how many were made before it.
 */
import { expect, onTestFinished, test } from "vitest";
import { trialServices } from "../trial-services.ts";
import { CoopDeviceKeys } from "./device-keys.ts";

async function start(surface: "desktop" | "web", cipherWorks = () => true) {
  const protect = async (text: string) => {
    if (!cipherWorks()) throw new Error("No keyring.");
    return text;
  };
  const cipher = { encrypt: protect, decrypt: protect };
  const { services, end } = await trialServices({ surface, cipher });
  onTestFinished(end);
  let made = 0;
  const keys = { generate: () => `key ${++made}`, serialize: String, parse: String };
  // Each call opens a new instance over the same services, which can know an earlier key only from
  // the store.
  return () => new CoopDeviceKeys(services, keys);
}

test("a computer keeps its key, which calls at the same time share", async () => {
  const open = await start("desktop");
  const keys = open();
  expect(await Promise.all([keys.of("ada"), keys.of(null)])).toEqual(["key 1", "key 1"]);
  expect(await open().of("ada")).toBe("key 1");
});

test("on a server each account has its own", async () => {
  const keys = (await start("web"))();
  expect([await keys.of("ada"), await keys.of("bob")]).toEqual(["key 1", "key 2"]);
  await expect(keys.of(null)).rejects.toThrow("Co-op needs an account here.");
});

test("a key that couldn’t be stored is tried again", async () => {
  let works = false;
  const keys = (await start("desktop", () => works))();
  await expect(keys.of(null)).rejects.toMatchObject({
    message: expect.stringMatching(/^Velmora couldn’t use this computer’s protected storage for/),
    data: { code: "secret_store" },
  });
  works = true;
  // The first try had already made key 1 before storing it failed, so the retry makes key 2.
  expect(await keys.of(null)).toBe("key 2");
});
