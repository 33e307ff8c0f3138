// biome-ignore-all lint/suspicious/noTemplateCurlyInString: references to secrets look like that.
import { type ModelServer, startModelServer } from "@velmora/testkit/model-server/model-server";
import { afterEach, beforeEach, expect, test } from "vitest";
import { chatRequest, eventsOf } from "./adapter-trial.ts";
import { type RegistryTrial, startRegistry } from "./registry/registry-trial.ts";

/**
 * Both are replaced before each test, so no settings, secrets or recorded requests carry over from
 * one test to the next.
 */
let server: ModelServer;
let trial: RegistryTrial;
beforeEach(async () => {
  server = await startModelServer({
    models: [{ id: "maker/small" }, { id: "big" }],
    rules: [{ reply: [{ text: "Hello!" }] }],
  });
});
afterEach(async () => {
  trial.end();
  await server.close();
});

/**
 * Built on demand, because the address exists only once beforeEach has started the server. Fields
 * in `more` are spread last and so win over the defaults.
 */
const local = (more: object = {}) => ({
  id: "local",
  type: "openai-compatible",
  name: "Our server",
  baseUrl: server.url("openai-compatible"),
  ...more,
});
const refs = (models: readonly { ref: string }[]) => models.map(({ ref }) => ref);
const isAdmin = (userId: string) => userId === "admin";

test("a ref leads to a model that answers, with the key that its secret holds now", async () => {
  // The quotes are plain ones, so the settings hold the reference as text and the registry has to
  // look the secret up.
  trial = await startRegistry({ providers: [local({ apiKey: "${secret:the-key}" })] });
  const { registry, secrets } = trial;
  const setKey = (value: string) =>
    secrets.set({ id: "the-key", label: "Key", kind: "api_key", value });
  await setKey("first");
  await registry.syncWithSettings();

  // The ref is split at its first slash: "local" is the provider and "maker/small", slash
  // included, is the model id.
  const { adapter, info } = await registry.resolve("local/maker/small");
  expect(info).toMatchObject({ modelId: "maker/small", providerId: "local", hidden: false });
  const reply = await eventsOf(adapter.stream(chatRequest({ model: info.modelId })));
  expect(reply).toContainEqual({ type: "text", delta: "Hello!" });
  // toBe compares identity: another model of the same provider gets the very same adapter, not an
  // equal one.
  expect((await registry.resolve("local/big")).adapter).toBe(adapter);

  // No sync follows this change, so resolve itself has to notice the new value and give up the
  // adapter that was made with the old key.
  await setKey("second");
  const rotated = (await registry.resolve("local/big")).adapter;
  expect(rotated).not.toBe(adapter);
  await eventsOf(rotated.stream(chatRequest({ model: "big" })));
  // One request went out through each adapter, so the headers show in order which key each of them
  // carried.
  expect(server.asked.map(({ headers }) => headers.authorization)).toEqual([
    "Bearer first",
    "Bearer second",
  ]);
});

test("a ref without a usable provider says what to do", async () => {
  trial = await startRegistry({ providers: [local({ enabled: false })] });
  const error = (message: string, fix: string) =>
    expect.objectContaining({ name: "ModelUnavailableError", message, fix });
  // A ref needs text on both sides of its first slash. "x/y/" has that, with "y/" as the model id,
  // so it gets past the format check and fails on the provider x instead.
  for (const [ref, message, fix] of [
    ["x", 'Invalid model "x".', "settings/models"],
    ["/x", 'Invalid model "/x".', "settings/models"],
    ["x/", 'Invalid model "x/".', "settings/models"],
    ["x/y/", "The provider for x/y/ is not configured.", "settings/providers"],
    ["local/big", "Our server is disabled.", "settings/providers"],
    ["u-abcdefghij/m", "u-abcdefghij/m isn't available.", "settings/models"],
  ] as const) {
    // The error is matched by its name, message and fix, so other fields on it don't matter here.
    await expect(trial.registry.resolve(ref)).rejects.toEqual(error(message, fix));
  }
});

test("hidden models are for admins and for the backend itself", async () => {
  const models = { overrides: { "local/big": { hidden: true, favorite: true } } };
  trial = await startRegistry({ providers: [local()], models }, { isAdmin });
  const { registry } = trial;
  await registry.syncWithSettings();
  // Without a user id the call counts as the backend's own, which may use a hidden model just as
  // the admin may.
  await registry.resolve("local/big");
  await registry.resolve("local/big", "admin");
  // To anyone else a hidden model is reported as one that doesn't exist, so the message doesn't
  // give it away.
  for (const use of [
    registry.resolve("local/big", "ada"),
    registry.assertVisible("local/big", "ada"),
  ]) {
    await expect(use).rejects.toThrow('There\'s no model "local/big".');
  }
  // The list without a user keeps the hidden model, and first at that, yet firstAvailable passes
  // over it and picks the next one.
  expect(refs(await registry.listModels())).toEqual(["local/big", "local/maker/small"]);
  expect(await registry.firstAvailable()).toBe("local/maker/small");
});
