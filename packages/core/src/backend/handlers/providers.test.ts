/*
 * Runs shared providers through testing, saving, refreshing and removing, as an admin and as
 * another person see them. Trial servers answer in place of real providers, so no test needs an
 * account. The tests also cover what hangs on a provider: its key, its sign-in, its hidden models
 * and the shares that end with it. The last one checks the messages and codes of refusals.
 */
import { expect, test, vi } from "vitest";
import { trialServer } from "../../providers/trial-server.ts";
import { trialBackend } from "./trial-backend.ts";

test("a provider's models are everybody's, but for the hidden ones", async () => {
  const server = await trialServer({ models: [{ id: "small" }, { id: "large" }] });
  const { person, services } = await trialBackend({ surface: "web" });
  // Root comes first and acts as the admin below; Ada is an ordinary person on this server.
  const root = await person("root");
  const ada = await person("ada");
  const baseUrl = server.url("openai-compatible");
  const draft = { id: "mine", type: "openai-compatible", name: "Mine", baseUrl } as const;
  expect(await root.call("providers.test", draft)).toMatchObject({ status: { ok: true } });
  // Testing a draft must not save it, so there is still no provider to report on.
  expect(await root.call("providers.status", {})).toEqual([]);

  expect(await root.call("providers.save", draft)).toMatchObject(draft);
  // Without an id the refresh covers the saved providers and gives one result for each, here just
  // one.
  expect(await root.call("providers.refresh", {})).toMatchObject([
    { providerId: "mine", ok: true },
  ]);
  // The whole ref, slash included, is a single key of the path, so this hides `mine/large` and
  // leaves `mine/small` alone.
  const path = ["models", "overrides", "mine/large", "hidden"];
  await root.call("settings.set", { path, value: true });
  const seenBy = async (window: typeof root) =>
    (await window.call("models.list", {})).map(({ ref }) => ref).sort();
  // The admin still sees the hidden model and can show it again; for Ada it is gone.
  expect(await seenBy(root)).toEqual(["mine/large", "mine/small"]);
  expect(await seenBy(ada)).toEqual(["mine/small"]);

  // The spy is set before the removal and still calls the real method, so the removal runs in
  // full.
  const ended = vi.spyOn(services.shareHost, "providerRemoved");
  await root.call("providers.remove", { id: "mine" });
  expect(ended).toHaveBeenCalledExactlyOnceWith("mine");
  expect(await seenBy(root)).toEqual([]);
});

test("a hosted provider is saved with a key, and may keep the one that it has", async () => {
  const server = await trialServer();
  const { person } = await trialBackend({ fetch: server.fetch });
  const ada = await person("ada");
  const draft = {
    id: "openai",
    type: "openai",
    name: "OpenAI",
    baseUrl: "https://api.openai.com",
  } as const;
  const refusal = { message: "OpenAI needs an API key.", data: { code: "missing_key" } };
  await expect(ada.call("providers.save", draft)).rejects.toMatchObject(refusal);
  await ada.call("providers.save", { ...draft, apiKey: "sk-1234567890abcd" });
  // No key is sent this time, and the save succeeds because one is stored. The answer refers to
  // the secret by name instead of holding the key; the backslash keeps the template from filling
  // in that reference.
  const renamed = await ada.call("providers.save", { ...draft, name: "Work" });
  expect(renamed).toMatchObject({ name: "Work", apiKey: `\${secret:provider-openai}` });

  const media = {
    id: "fal",
    type: "fal",
    preset: "fal",
    name: "fal",
    baseUrl: "https://fal.run",
  } as const;
  // Image providers follow the same rule, with their own name in the message.
  await expect(ada.call("imageProviders.save", media)).rejects.toThrow("fal needs an API key.");
});

test("signing out of a plan and of a lent provider comes with removing it", async () => {
  const { person, services } = await trialBackend();
  const ada = await person("ada");
  const provider = { baseUrl: "http://127.0.0.1:9", enabled: false };
  const types = ["chatgpt", "copilot", "claude-code", "shared"] as const;
  // Each provider has its type as its id, so the loop below can remove them by type.
  const value = types.map((type) => ({ ...provider, id: type, type, name: type }));
  await ada.call("settings.set", { path: ["providers"], value });
  // Three secrets for four providers: the sign-in to Claude Code isn't among them and is watched
  // through the spy on `signOut`.
  const signIns = ["chatgpt-oauth", "copilot-oauth", "shared-provider-shared"];
  for (const id of signIns) {
    await services.secrets.set({ id, label: "", kind: "token", value: "x" });
  }
  const signOut = vi.spyOn(services.claudeCode, "signOut");
  for (const id of types) await ada.call("providers.remove", { id });
  // The sign-out names no person, hence `null` instead of a user id.
  expect(signOut).toHaveBeenCalledExactlyOnceWith(null);
  // An empty result means that all three secrets were deleted along with their providers.
  expect(signIns.filter((id) => services.secrets.has(id))).toEqual([]);
  expect(await ada.call("providers.status", {})).toEqual([]);
});

test("an admin learns why a provider or a model is refused", async () => {
  const { person } = await trialBackend();
  const ada = await person("ada");
  const code = "invalid_request";
  // No provider `none` exists. This call and the next word the refusal differently, but share the
  // code, and just this one is expected to point to the settings that help.
  const gone = ada.call("models.calculate", { ref: "none/at-all" });
  await expect(gone).rejects.toMatchObject({
    message: "none/at-all isn't available.",
    data: { code, fix: "settings/models" },
  });
  const unknown = ada.call("models.probeTools", { ref: "none/at-all" });
  await expect(unknown).rejects.toMatchObject({
    message: "The provider for none/at-all is not configured.",
    data: { code },
  });
  const draft = { type: "ollama", name: "Mine", baseUrl: "http://127.0.0.1:9" } as const;
  // The rest of the draft is in order, so it is the id alone that is refused here.
  const personal = ada.call("providers.save", { ...draft, id: "u-abcdefghij" });
  await expect(personal).rejects.toMatchObject({
    message: `"u-abcdefghij" can't be a provider id: choose another.`,
    data: { code },
  });
});
