/*
 * Runs settings and secrets calls against a trial backend, to pin down which secrets people may
 * write, which ones settings may refer to, and how a wrong path or value is refused. The first
 * test builds on itself: the secrets and the provider saved early on are what the later steps
 * list, fail to delete and finally remove.
 */
import { expect, test } from "vitest";
import { trialBackend } from "./trial-backend.ts";

test("settings refer to the system's secrets, which stay as long as they do", async () => {
  const { person, services } = await trialBackend({ surface: "web" });
  const root = await person("root");
  const save = (id: string) =>
    root.call("secrets.set", { id, label: id, kind: "api_key", value: "sk-1234567890abcd" });
  await expect(save("github-user-ada")).rejects.toThrow("That secret belongs to a person.");
  for (const id of ["oidc-office", "provider-shares", "shared-provider-x", "chatgpt-oauth"]) {
    await expect(save(id)).rejects.toThrow("Velmora looks after this secret itself.");
  }
  // Stored through the service, because the call has just refused this id. The list further down
  // shows that such a secret is left out.
  await services.secrets.set({ id: "shared-provider-x", label: "", kind: "token", value: "x" });
  await save("search-key");
  expect(await save("unused")).toMatchObject({ masked: "••••abcd", usedBy: [] });

  const path = ["providers"];
  const provider = { id: "mine", type: "openai-compatible", name: "Mine", enabled: false };
  // The escaped dollar sign stays in the text and only the inner id is filled in, so "search-key"
  // gives the literal reference ${secret:search-key}.
  const withKey = (id: string) => [
    { ...provider, baseUrl: "http://127.0.0.1:9", apiKey: `\${secret:${id}}` },
  ];
  const persons = root.call("settings.set", { path, value: withKey("github-user-ada") });
  await expect(persons).rejects.toThrow("Settings can't use a person's own secrets.");
  await root.call("settings.set", { path, value: withKey("search-key") });
  const listed = await root.call("secrets.list", {});
  expect(listed.map(({ id, usedBy }) => [id, usedBy])).toEqual([
    ["search-key", ["providers.mine"]],
    ["unused", []],
  ]);

  const remove = () => root.call("secrets.delete", { id: "search-key" });
  await expect(remove()).rejects.toMatchObject({ data: { code: "secret_in_use" } });
  // The provider was the one user of the key. With it gone, the same delete that failed with
  // secret_in_use goes through.
  await root.call("settings.reset", { layer: "global", path });
  await remove();
  expect(services.secrets.has("search-key")).toBe(false);
});

test("a setting of a wrong shape is refused with what is wrong about it", async () => {
  const ada = await (await trialBackend()).person("ada");
  const unknown = ada.call("settings.set", { path: ["weather"], value: "fine" });
  await expect(unknown).rejects.toThrow("There are no settings “weather”.");
  const wrong = { path: ["server", "signup"], value: "perhaps" };
  const refusal = { message: expect.stringContaining("signup"), data: { code: "invalid_setting" } };
  await expect(ada.call("settings.set", wrong)).rejects.toMatchObject(refusal);
  const elsewhere = { ...wrong, layer: "project", value: "open" } as const;
  await expect(ada.call("settings.set", elsewhere)).rejects.toMatchObject({
    data: { code: "invalid_setting" },
  });
});
