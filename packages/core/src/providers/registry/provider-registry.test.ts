// biome-ignore-all lint/suspicious/noTemplateCurlyInString: references to secrets look like that.
import type { ModelServer } from "@velmora/testkit/model-server/model-server";
import { beforeEach, expect, test } from "vitest";
import type { ModelAdapter } from "../model-adapter.ts";
import { chatRequest, eventsOf, trialDeps } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { firstUsableModel } from "../usable-model.ts";
import { type TrialRegistry, trialRegistry } from "./trial-registry.ts";

let server: ModelServer;
let trial: TrialRegistry;
// Each test gets a server of its own, so `server.asked` holds no requests of an earlier test, and
// a test may close or replace the server freely.
beforeEach(async () => {
  server = await trialServer({
    models: [{ id: "maker/small" }, { id: "big" }],
    rules: [{ reply: [{ text: "Hello!" }] }],
  });
});

/**
 * The address is read from `server` at the moment of the call, so a test that replaces the server
 * has to do that first. Fields in `more` win over the ones above them.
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
  trial = await trialRegistry({ providers: [local({ apiKey: "${secret:the-key}" })] });
  const { registry, secrets } = trial;
  const setKey = (value: string) =>
    secrets.set({ id: "the-key", label: "Key", kind: "api_key", value });
  // The settings hold only a reference, so the secret must exist before the sync, which checks the
  // new provider through an adapter.
  await setKey("first");
  await registry.syncWithSettings();

  // Only the first slash separates: the provider is `local` and the model is `maker/small`, slash
  // included.
  const { adapter, info } = await registry.resolve("local/maker/small");
  expect(info).toMatchObject({ modelId: "maker/small", providerId: "local", hidden: false });
  const reply = await eventsOf(adapter.stream(chatRequest({ model: info.modelId })));
  expect(reply).toContainEqual({ type: "text", delta: "Hello!" });
  expect((await registry.resolve("local/big")).adapter).toBe(adapter);

  await setKey("second");
  // Nothing is synced after the key changed, so `resolve` itself has to notice the new secret and
  // drop the adapter that it shared between both models until now.
  const rotated = (await registry.resolve("local/big")).adapter;
  expect(rotated).not.toBe(adapter);
  await eventsOf(rotated.stream(chatRequest({ model: "big" })));
  expect(server.asked.map(({ headers }) => headers.authorization)).toEqual([
    "Bearer first",
    "Bearer second",
  ]);
});

test("a ref without a usable provider says what to do", async () => {
  trial = await trialRegistry({ providers: [local({ enabled: false })] });
  const error = (message: string, fix: string) =>
    expect.objectContaining({ name: "ModelUnavailableError", message, fix });
  // The first three refs don't parse. `x/y/` does, as model `y/` of provider `x`, and so fails one
  // step later. The last one has the form of a personal provider's id, which is judged before the
  // settings are searched and therefore gets another message.
  for (const [ref, message, fix] of [
    ["x", 'Invalid model "x".', "settings/models"],
    ["/x", 'Invalid model "/x".', "settings/models"],
    ["x/", 'Invalid model "x/".', "settings/models"],
    ["x/y/", "The provider for x/y/ is not configured.", "settings/providers"],
    ["local/big", "Our server is disabled.", "settings/providers"],
    ["u-abcdefghij/m", "u-abcdefghij/m isn't available.", "settings/models"],
  ] as const) {
    await expect(trial.registry.resolve(ref)).rejects.toEqual(error(message, fix));
  }
});

test("hidden models are for admins and for the backend itself", async () => {
  const models = { overrides: { "local/big": { hidden: true, favorite: true } } };
  trial = await trialRegistry({ providers: [local()], models }, { isAdmin });
  const { registry } = trial;
  await registry.syncWithSettings();
  // Without a person the request counts as the backend's own work, which passes even though
  // `isAdmin` would deny it.
  await registry.resolve("local/big");
  await registry.resolve("local/big", "admin");
  for (const use of [
    registry.resolve("local/big", "ada"),
    registry.assertVisible("local/big", "ada"),
  ]) {
    await expect(use).rejects.toThrow('There\'s no model "local/big".');
  }
  // The list keeps hidden models and leaves it to the caller to filter them by their `hidden`
  // flag.
  expect(refs(await registry.listModels())).toEqual(["local/big", "local/maker/small"]);
  expect(await registry.firstAvailable()).toBe("local/maker/small");
  // The admin could resolve `local/big` by name, yet as a fallback it is passed over like the
  // empty ref and the unknown provider, so the last entry wins.
  const refsToTry = ["local/big", "", "gone/x", "local/maker/small"];
  const chosen = await firstUsableModel(registry, refsToTry, "admin");
  expect(chosen?.info.ref).toBe("local/maker/small");
});

test("of OpenRouter's many models only those that somebody picked are shown", async () => {
  const ids = ["favorite", "default", "alias", "shown", "hidden", "other"];
  await server.close();
  server = await trialServer({ models: ids.map((id) => ({ id: `maker/${id}` })) });
  const ref = (id: string) => `router/maker/${id}`;
  const models = {
    defaults: { chat: ref("default") },
    aliases: { opus: ref("alias") },
    overrides: {
      [ref("favorite")]: { favorite: true },
      [ref("shown")]: { hidden: false },
      [ref("hidden")]: { hidden: true },
      // Its provider doesn't list this one.
      [ref("added")]: { manual: true },
    },
  };
  // Neither the type nor the name tells that this is OpenRouter, only the address does. Requests
  // still end at the trial server, because its `fetch` is handed to the adapters.
  const baseUrl = "https://openrouter.ai/api/v1";
  const provider = { id: "router", type: "openai-compatible", name: "R", baseUrl, apiKey: "key" };
  const adapterDeps = { ...trialDeps, fetch: server.fetch };
  trial = await trialRegistry({ providers: [provider], models }, { adapterDeps, isAdmin });
  const { registry } = trial;
  await registry.syncWithSettings();
  const visible = (await registry.listModels()).filter(({ hidden }) => !hidden);
  expect(refs(visible).sort()).toEqual(["added", "alias", "default", "favorite", "shown"].map(ref));
  // What is listed can be used, also by people who are no admins.
  for (const each of refs(visible)) await registry.resolve(each, "ada");
  // No setting mentions `other`, so it is hidden by default, and `ada` is refused just as for a
  // model hidden by hand.
  await expect(registry.resolve(ref("other"), "ada")).rejects.toThrow("There's no model");
});

test("side work stays on the model that a server has loaded", async () => {
  const elsewhere = local({ id: "elsewhere", baseUrl: "http://127.0.0.1:9/v1" });
  // Three of these share one address and so count as one server, whatever their ids; `elsewhere`
  // differs by its port.
  trial = await trialRegistry({
    providers: [local(), local({ id: "twin" }), local({ id: "roomy", modelsAtOnce: 2 }), elsewhere],
  });
  const { registry } = trial;
  // Staying on the current model needs the same server and room for just one model there. The room
  // is that of the current model's provider: `roomy` holds two, so `local/small` is used as asked.
  // An unknown current provider changes nothing either.
  for (const [ref, current, used] of [
    ["twin/small", "local/big", "local/big"],
    ["local/small", "roomy/big", "local/small"],
    ["elsewhere/small", "local/big", "elsewhere/small"],
    ["local/small", "gone/big", "local/small"],
  ] as const) {
    expect(registry.avoidSwap(ref, current)).toBe(used);
  }
  expect(registry.limits("local")).toEqual({ parallel: 1, modelsAtOnce: 1 });
  expect(registry.limits("gone")).toBeNull();
  expect(registry.queueOf("twin")?.server).toBe(registry.queueOf("local")?.server);

  const { signal } = new AbortController();
  const first = await registry.agentTurn("local/big", signal);
  const ahead: (number | null)[] = [];
  // Not awaited here: `first` holds the server's only place, so waiting for this turn before
  // `first()` is called would never end.
  const second = registry.agentTurn("twin/big", signal, (count) => ahead.push(count));
  // An unknown provider has no queue, so its turn comes at once although `first` is still running.
  (await registry.agentTurn("gone/big", signal))();
  first();
  (await second)();
  // One turn was ahead while `twin/big` waited, and `null` reports that the waiting is over.
  expect(ahead).toEqual([1, null]);
});

test("people with sign-ins of their own get adapters of their own, made once", async () => {
  let readings = 0;
  const createAdapter = (): ModelAdapter => {
    const adapter: ModelAdapter = {
      type: "claude-code",
      listModels: async () => [],
      health: async () => ({ ok: true, latencyMs: 1, warnings: [] }),
      async *stream() {},
    };
    return {
      ...adapter,
      // A new object for each call, so that comparing identities below shows whether an adapter
      // was made again or reused.
      forUser: async () => ({ ...adapter }),
      planUsage: async () => {
        readings += 1;
        return null;
      },
    };
  };
  const plan = local({ type: "claude-code" });
  const models = { overrides: { "local/prompted": { toolCalling: "prompted" } } };
  trial = await trialRegistry({ providers: [plan], models }, { createAdapter });
  const { registry, clock } = trial;
  const adapterFor = async (userId: string | null, model = "m") =>
    (await registry.resolve(`local/${model}`, userId)).adapter;
  // Asked for at the same time, so the second request for `ada` arrives before the first has
  // finished and must still share its adapter.
  const [ada, again, bob] = await Promise.all([
    adapterFor("ada"),
    adapterFor("ada"),
    adapterFor("bob"),
  ]);
  expect(again).toBe(ada);
  expect(bob).not.toBe(ada);
  // Prompted tool calling puts a layer around the person's adapter, and that layer is kept for
  // reuse as well.
  expect(await adapterFor("ada", "prompted")).not.toBe(ada);
  expect(await adapterFor("ada", "prompted")).toBe(await adapterFor("ada", "prompted"));

  await registry.planUsage("local");
  await registry.planUsage("local");
  // The reading was `null`, and that too is remembered instead of being asked for again.
  expect(readings).toBe(1);
  clock.pass(30_000);
  await registry.planUsage("local");
  expect(readings).toBe(2);
});

test("a trial tells whether a model calls tools as its server offers", async () => {
  const call = '<tool_call>{"name": "get_weather", "arguments": {"city": "Paris"}}</tool_call>';
  // `big` answers with a real tool call, while the other model only writes one as text.
  server.rules.replace([
    { match: { model: "big" }, reply: [{ call: "get_weather", args: { city: "Paris" } }] },
    { reply: [{ text: call }] },
  ]);
  trial = await trialRegistry({ providers: [local()] });
  const { registry, settings } = trial;
  const native = { native: true, detail: "The model returned a native tool call." };
  expect(await registry.probeTools("local/big")).toEqual(native);
  const detail = "No native tool call; switched to prompted tool calling.";
  expect(await registry.probeTools("local/maker/small")).toEqual({ native: false, detail });
  // Now its calls are read out of the text, which must not count.
  expect(await registry.probeTools("local/maker/small")).toEqual({ native: false, detail });
  // The findings are saved as overrides per ref, which later calls of `resolve` go by.
  expect(settings.effective.models.overrides).toEqual({
    "local/big": { toolCalling: "native" },
    "local/maker/small": { toolCalling: "prompted" },
  });
});

test("a model's context is worked out anew from what its server says", async () => {
  const models = [{ id: "small", size: 4.92e9 }];
  await server.close();
  server = await trialServer({ models });
  const gpu = local({ id: "gpu", type: "ollama", baseUrl: server.url("ollama"), vramGiB: 8 });
  trial = await trialRegistry({ providers: [gpu, local()] });
  const { registry } = trial;
  await registry.syncWithSettings();
  // About 4.6 of the 8 GiB go to the model itself, and the context has to fit into what is left.
  expect(await registry.calculate("gpu/small")).toMatchObject({ contextLength: 23_040 });
  // Changes the array that the server was given, so its next answer has the new size. At about 37
  // GiB the model alone exceeds the budget.
  models[0] = { id: "small", size: 40e9 };
  expect(await registry.calculate("gpu/small")).toMatchObject({
    calculation: { state: "too-large" },
  });
  // A server that tells no more about one model than about all of them.
  expect(await registry.calculate("local/small")).toMatchObject({ ref: "local/small" });

  // Each ref fails at another step: no such provider, an adapter that can read a single model and
  // finds none, and one where the whole list is read anew and then searched.
  for (const [ref, message] of [
    ["gone/x", "gone/x isn't available."],
    ["gpu/x", "Our server no longer lists x."],
    ["local/x", "Our server doesn't list x."],
  ] as const) {
    await expect(registry.calculate(ref)).rejects.toThrow(message);
  }
  await server.close();
  await expect(registry.calculate("gpu/small")).rejects.toThrow("Couldn’t connect to 127.0.0.1:");
});
