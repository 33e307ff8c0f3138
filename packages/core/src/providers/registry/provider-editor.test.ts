// biome-ignore-all lint/suspicious/noTemplateCurlyInString: references to secrets look like that.
import type { ProviderDraft } from "@velmora/protocol/rpc/contract/providers";
import type { ModelServer } from "@velmora/testkit/model-server/model-server";
import { beforeEach, expect, test } from "vitest";
import { trialDeps } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { type TrialRegistry, trialRegistry } from "./trial-registry.ts";

let server: ModelServer;
let trial: TrialRegistry;
beforeEach(async () => {
  // The delayed third request is the refresh in the test that removes a provider during its check:
  // saving uses up the first two, and the 150 ms leave time for the removal.
  server = await trialServer({
    apiKey: "right",
    models: [{ id: "gpt-x" }],
    // The first check of a provider makes two requests.
    rules: [{ match: { route: "/v1/models", use: 3 }, reply: [{ wait: 150 }] }],
  });
  const adapterDeps = { ...trialDeps, fetch: server.fetch };
  const env = { MY_KEY: "right", OPENAI_API_KEY: "sk", ANTHROPIC_API_KEY: "" };
  trial = await trialRegistry({}, { adapterDeps, env });
  // The first sync runs with no providers, and reading the news afterwards empties it, so that
  // each test sees only what it caused itself.
  await trial.registry.syncWithSettings();
  trial.news();
});

/**
 * The address ends in two slashes on purpose: saving has to strip both, which the test of a saved
 * provider checks.
 */
const draft = (more: Partial<ProviderDraft> = {}): ProviderDraft => ({
  id: "mine",
  type: "openai-compatible",
  name: "Mine",
  baseUrl: `${server.url("openai")}/v1//`,
  headers: {},
  enabled: true,
  ...more,
});

test("a draft is tried out with its own key, and nothing of it stays", async () => {
  const { registry } = trial;
  const good = await registry.test(draft({ apiKeyFromEnv: "MY_KEY" }));
  expect(good.status).toMatchObject({ providerId: "mine", ok: true, modelCount: 1 });
  expect(good.models).toMatchObject([{ ref: "mine/gpt-x", hidden: false }]);
  // A wrong key and an unset variable come back as a failed status; the call itself doesn't
  // reject.
  expect((await registry.test(draft({ apiKey: "wrong" }))).status.ok).toBe(false);
  expect((await registry.test(draft({ apiKeyFromEnv: "UNSET" }))).status.ok).toBe(false);
  expect(registry.statusList()).toEqual([]);
  expect(await registry.listModels()).toEqual([]);
});

test("a saved provider is checked once, and keeps its place and its key when it is edited", async () => {
  const { registry, settings, secrets } = trial;
  const saved = await registry.save(draft({ apiKey: "right" }));
  // Waits until the change of the settings has come back as news. Without `known.expect` in the
  // editor, that would check the provider again and the news below would hold more than one pair.
  await trial.synced();
  expect(saved).toMatchObject({
    baseUrl: `${server.url("openai")}/v1`,
    apiKey: "${secret:provider-mine}",
  });
  expect(trial.news()).toEqual(["status", "models"]);
  expect(await registry.rawKey("mine")).toBe("right");
  // The settings hold only the reference; the key itself is in the secret store.
  expect(JSON.stringify(settings.effective)).not.toContain("right");

  // Each of them writes the whole list.
  await Promise.all([
    registry.save(draft({ id: "second" })),
    registry.save(draft({ name: "Renamed", headers: { "X-A": "${MY_KEY}" } })),
  ]);
  // Both saves started from the same list, yet neither is lost, because the editor queues them and
  // each reads the list anew. "mine" is replaced at its index and "second" appended. The renaming
  // draft had no key, so the stored reference was carried over.
  expect(settings.effective.providers).toMatchObject([
    { id: "mine", name: "Renamed", apiKey: "${secret:provider-mine}" },
    { id: "second" },
  ]);
  // References in headers are filled in as well: `MY_KEY` is "right" in the trial environment.
  expect(await registry.credentials("mine")).toEqual({
    apiKey: "right",
    headers: { "X-A": "right" },
  });

  await registry.remove("mine");
  expect(secrets.has("provider-mine")).toBe(false);
  expect(registry.statusList()).toMatchObject([{ providerId: "second" }]);
  expect(trial.database.all("SELECT * FROM model_cache WHERE provider_id = 'mine'")).toEqual([]);
});

test("a refused save leaves the key as it was", async () => {
  const { registry, secrets } = trial;
  // The new key is stored through `setFor` together with the write of the settings, so when they
  // refuse "nowhere" the key must not stay either.
  const refused = (id: string) =>
    // Settings hold only addresses that can be called.
    registry.save(draft({ id, apiKey: "other", baseUrl: "nowhere" }));
  await registry.save(draft({ apiKey: "right" }));
  await expect(refused("mine")).rejects.toThrow();
  expect(await registry.rawKey("mine")).toBe("right");
  await expect(refused("new")).rejects.toThrow();
  // There was no earlier key to go back to, so none may be left.
  expect(secrets.has("provider-new")).toBe(false);
});

// "user-models" would get the key id "provider-user-models", which starts like the key ids of
// personal servers. The editor refuses both ids before it stores a key or writes settings.
test("an id that would be taken for a person's own is refused", async () => {
  for (const id of ["u-abcdefghij", "user-models"]) {
    const saving = trial.registry.save(draft({ id, apiKey: "right" }));
    await expect(saving).rejects.toThrow(`"${id}" can't be a provider id: choose another.`);
  }
});

test("a provider that is removed while it is checked leaves nothing behind", async () => {
  await trial.registry.save(draft({ apiKey: "right" }));
  // Not awaited, so that the removal happens while the server still holds back its answer. The
  // late result must then be dropped, or it would fill the model cache again.
  const checking = trial.registry.refresh("mine");
  await trial.registry.remove("mine");
  await checking;
  expect(trial.database.all("SELECT * FROM model_cache")).toEqual([]);
});

test("keys in the environment and servers at the usual ports are offered", async () => {
  const found = await trial.registry.detect();
  // `MY_KEY` is set too but isn't offered. Servers found by their port are filtered out of the
  // comparison.
  expect(found.filter(({ via }) => via === "env")).toEqual([
    {
      type: "openai",
      baseUrl: "https://api.openai.com",
      label: "OpenAI",
      via: "env",
      envVar: "OPENAI_API_KEY",
    },
  ]);
});

test("an Ollama server unloads its models for a job that needs the GPU", async () => {
  const ollama = draft({ id: "o", type: "ollama", baseUrl: server.url("ollama") });
  await trial.registry.save(ollama);
  // Asks the server directly, not through the registry, so the result shows what is really loaded.
  const loaded = async () => (await fetch(`${ollama.baseUrl}/api/ps`)).json();
  expect(await loaded()).toEqual({ models: [expect.anything()] });
  await trial.registry.freeGpu("o", new AbortController().signal);
  expect(await loaded()).toEqual({ models: [] });
});
