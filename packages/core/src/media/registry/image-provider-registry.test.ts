/*
 * Runs the provider registry against a small local media server, with the text providers replaced
 * by stubs. The tests follow a provider through saving, restart and removal, then cover refused
 * ids and drafts, overrides and access to models, and finally the turns on a shared GPU. Between
 * steps news() is read to empty it, so that each check sees only what was told since, and the
 * server's log shows how often it was asked.
 */
import type { ImageProviderDraft } from "@velmora/protocol/images";
import { OpenAiImages } from "@velmora/testkit/media-server/openai-images";
import { expect, test, vi } from "vitest";
import { trialMediaServer } from "../trial-media-server.ts";
import { trialMediaRegistry } from "./trial-media-registry.ts";

/**
 * What a test passes in more is spread last and so replaces the defaults, the address included.
 */
const draft = (baseUrl: string, more: Partial<ImageProviderDraft> = {}): ImageProviderDraft => ({
  ...{ id: "paint", type: "openai-images", name: "Painter", enabled: true, headers: {} },
  baseUrl,
  ...more,
});
const person = { admin: false, userId: "ada" };
const admin = { admin: true, userId: "root" };

test("a saved provider is checked once, and its models outlast it and a restart", async () => {
  // The name given twice shows the difference between the two counts: the status reports the 3
  // that the server listed, the model list holds 2.
  const models = ["gpt-image-1", "gpt-image-1", "flux-dev"];
  const server = await trialMediaServer(new OpenAiImages({ models, apiKey: "right" }));
  const trial = await trialMediaRegistry({}, () => ({ env: { KEY: "right" } }));
  const { registry, settings, news, synced } = trial;
  await registry.syncWithSettings();
  news();
  // The address is given with a slash at the end and is expected back without it.
  const saved = await registry.save(draft(`${server.url}/`, { apiKeyFromEnv: "KEY" }));
  await synced();
  expect(saved).toEqual({
    ...draft(server.url),
    apiKey: expect.stringContaining("secret:image-provider-paint"),
  });
  expect(news()).toBe("status models");
  // Saving checks the provider itself, and the change of the settings must not cause a second
  // check, which would add requests to this log.
  expect(server.log).toHaveLength(2);
  expect(registry.statusList()).toMatchObject([{ providerId: "paint", ok: true, modelCount: 3 }]);
  expect((await registry.listModels()).map(({ modelId }) => modelId)).toEqual([
    "flux-dev",
    "gpt-image-1",
  ]);

  // A variable that isn't set leaves the stored key in place.
  await registry.save(draft(server.url, { apiKeyFromEnv: "GONE", name: "Again" }));
  expect(settings.effective.imageProviders).toMatchObject([
    { name: "Again", ...{ apiKey: saved.apiKey } },
  ]);
  expect(await registry.credentials("paint")).toEqual({ apiKey: "right", headers: {} });
  expect(await registry.credentials("other")).toBeUndefined();

  await server.close();
  // A new registry on the same storage, with the server gone: no status is known yet, but the
  // models come from the cache in the database.
  const next = trial.start();
  expect(next.statusList()).toEqual([]);
  expect(await next.listModels()).toHaveLength(2);
  await next.syncWithSettings();
  // A failed check changes the status and leaves the cached models alone, so resolve still finds
  // flux-dev afterwards.
  expect(next.statusList()).toMatchObject([{ ok: false, modelCount: 0 }]);
  expect((await next.resolve("paint/flux-dev", person)).info.displayName).toBe("flux-dev");

  news();
  await registry.remove("paint");
  // Removing an id that is already gone doesn't fail, and it tells the listeners again, hence the
  // doubled news.
  await registry.remove("paint");
  await synced();
  expect(news()).toBe("status models status models");
  expect(trial.secrets.has("image-provider-paint")).toBe(false);
  expect(await registry.listModels()).toEqual([]);
});

test("ids of other providers are refused, and a draft is only tried out", async () => {
  const server = await trialMediaServer(new OpenAiImages({ apiKey: "right" }));
  const { registry, news, secrets } = await trialMediaRegistry({}, () => ({
    text: {
      queue: () => null,
      free: async () => {},
      key: async (id) => (id === "openai" ? "right" : undefined),
      // The id openai belongs to a text provider: a media provider can't take it, though a draft
      // may borrow its key.
      has: (id) => id === "openai",
      personal: () => false,
    },
  }));
  const save = (id: string) => registry.save(draft(server.url, { id, apiKey: "k" }));
  await expect(save("openai")).rejects.toThrow(
    '"openai" is already a text provider\'s id: choose another.',
  );
  // Ids of this form are kept for people's own servers, and resolve treats them that way.
  await expect(save("u-abcdefghij")).rejects.toThrow(`can't be a provider id: choose another.`);
  // The clash of ids is found before the key is stored, so the refused save leaves no secret
  // behind.
  expect(secrets.has("image-provider-openai")).toBe(false);

  // The address may be pasted as the service's own pages write it.
  const { status, models } = await registry.test(
    draft(`${server.url}/v1/`, { apiKeyFromProvider: "openai" }),
  );
  expect([status.ok, models.length]).toEqual([true, 1]);
  // A server that refuses the draft is reported in the status; the call itself doesn't reject.
  expect(await registry.test(draft(server.url))).toMatchObject({
    status: { ok: false, error: expect.stringContaining("rejected the credentials") },
    models: [],
  });
  // Trying a draft leaves no status behind and tells no listener.
  expect([registry.statusList(), news()]).toEqual([[], ""]);
});

test("an admin's changes to models hold for lists and jobs", async () => {
  const models = ["gpt-image-1", "flux-dev", "gpt-image-2", "sdxl"];
  const server = await trialMediaServer(new OpenAiImages({ models }));
  const paint = draft(server.url);
  const off = draft(server.url, { id: "off", enabled: false, name: "Away" });
  const overrides = {
    "paint/gpt-image-1": { order: 2, tuning: { steps: 30 } },
    "paint/flux-dev": { hidden: true, displayName: "Old" },
    "paint/sdxl": { favorite: true },
  };
  const { registry, edit, news } = await trialMediaRegistry({ imageProviders: [paint, off] });
  await registry.syncWithSettings();
  news();
  const asked = server.log.length;
  await edit({ imageProviders: [paint, off], imageModels: { overrides } });
  // Only the overrides changed, so the lists are told anew from the cache and the server gets no
  // request.
  expect([news(), server.log.length - asked]).toEqual(["status models", 0]);
  expect(await registry.listModels()).toMatchObject([
    { modelId: "sdxl", source: "detected" },
    { modelId: "gpt-image-2" },
    { displayName: "Old", hidden: true, source: "override" },
    { modelId: "gpt-image-1", capabilities: { defaults: { steps: 30 } }, source: "override" },
  ]);

  // Turns either outcome into text, so that one comparison covers both success and the message of
  // the refusal.
  const refused = (ref: string, who = person) =>
    registry.resolve(ref, who).then(
      () => "resolved",
      (error: Error) => error.message,
    );
  // A hidden model gets the same message as one that doesn't exist, so the answer doesn't reveal
  // it; an admin can still use it.
  expect(await refused("paint/flux-dev")).toBe(`There's no image model "paint/flux-dev".`);
  expect(await refused("paint/flux-dev", admin)).toBe("resolved");
  expect(await refused("paint")).toBe(`There's no image model "paint".`);
  expect(await refused("u-abcdefghij/x")).toBe(`There's no image model "u-abcdefghij/x".`);
  expect(await refused("off/sdxl")).toBe("Away is turned off.");
  expect(await refused("paint/new")).toBe(
    `Painter has no model "new". Refresh it in Settings if it was just added.`,
  );

  const { adapter } = await registry.resolve("paint/sdxl", person);
  // Models of one provider share an adapter until its settings change. New headers must lead to a
  // new adapter, or jobs would go on sending the old ones.
  expect((await registry.resolve("paint/gpt-image-2", person)).adapter).toBe(adapter);
  await edit({ imageProviders: [{ ...paint, headers: { "x-team": "art" } }] });
  expect((await registry.resolve("paint/sdxl", person)).adapter).not.toBe(adapter);
  news();
  await edit({});
  expect([news(), await registry.listModels()]).toEqual(["status models", []]);
});

test("a job waits for its server, and for the text server with which it shares a GPU", async () => {
  const server = await trialMediaServer(new OpenAiImages({ models: ["gpt-image-1", "sdxl"] }));
  // It fails on purpose: freeText has to swallow the error, as a job may still find room on the
  // GPU.
  const free = vi.fn(async () => {
    throw new Error("Nobody there");
  });
  // With four places, a job that waits for this server does so because it demands the server for
  // itself, not because the places ran out.
  const limits = () => ({ parallel: 4, modelsAtOnce: 4 });
  const { registry, deps } = await trialMediaRegistry(
    {
      imageProviders: [
        draft(server.url),
        draft(server.url, { id: "shared", sharesGpuWith: "ollama" }),
      ],
    },
    () => ({
      text: {
        queue: (id) => (id === "ollama" ? { server: "gpu", limits } : null),
        free,
        key: async () => undefined,
        has: () => false,
        personal: () => false,
      },
    }),
  );
  await registry.syncWithSettings();
  const { signal } = new AbortController();
  // The reference is noted once the turn has begun, so order records when jobs start and not when
  // they asked.
  const hold = async (ref: string, order: string[]) => {
    const release = await registry.hold(await registry.resolve(ref, admin), signal);
    order.push(ref);
    return release;
  };
  const order: string[] = [];
  const first = await hold("paint/sdxl", order);
  const second = hold("paint/gpt-image-1", order);
  // A text model now occupies the shared GPU. The third job queues under the text server's name
  // and has to wait for it, although it has the same address as the first two.
  const talk = await deps.scheduler.hold("gpu", limits, "llama", signal);
  const third = hold("shared/sdxl", order);
  // Lets pending promises settle first, so a job that started too early would already be in the
  // list.
  await new Promise(setImmediate);
  expect(order).toEqual(["paint/sdxl"]);
  first();
  // Waits for the second turn and ends it at once.
  (await second)();
  talk();
  (await third)();
  expect(order).toEqual(["paint/sdxl", "paint/gpt-image-1", "shared/sdxl"]);

  const { config } = await registry.resolve("shared/sdxl", admin);
  await registry.freeText(config, signal);
  // This provider shares no GPU, so it must not reach the text server: the single expected call
  // comes from the line above.
  await registry.freeText(draft(server.url), signal);
  expect(free).toHaveBeenCalledExactlyOnceWith("ollama", signal);
});
