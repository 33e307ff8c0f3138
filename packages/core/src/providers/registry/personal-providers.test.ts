/*
 * Runs a registry against a trial model server that is reached through simulated computers. Ada
 * owns the provider under test, and Eve stands for everybody else. Before each test the setup
 * builds a new server, registry, set of lent addresses and map of tool choices, so a test can
 * change them without affecting the next.
 */
import type { ToolSupport } from "@velmora/protocol/models";
import type { PersonalProviderDraft } from "@velmora/protocol/rpc/contract/providers";
import type { ModelServer } from "@velmora/testkit/model-server/model-server";
import { beforeEach, expect, test } from "vitest";
import { DeviceRepo } from "../../accounts/device-repo.ts";
import { chatRequest, eventsOf } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { PersonalServerRepo } from "./personal-server-repo.ts";
import { addPeople, trialComputers } from "./trial-computers.ts";
import { type TrialRegistry, trialRegistry } from "./trial-registry.ts";

const ID = "u-abcdefghij";
const REF = `${ID}/small`;
let server: ModelServer;
let trial: TrialRegistry;
let computers: ReturnType<typeof trialComputers>;
let choices: Map<string, ToolSupport>;

beforeEach(async () => {
  server = await trialServer({
    models: [{ id: "small" }],
    rules: [{ match: { use: 1 }, reply: [{ text: "Sunny." }] }, { reply: [{ text: "Hi!" }] }],
  });
  computers = trialComputers();
  // An entry names the user, the device and the provider. Removing it later is how a test takes
  // the computer offline.
  computers.lent.add(`ada/laptop/${ID}`);
  choices = new Map();
  const shared = {
    id: "shared",
    type: "ollama",
    name: "Shared",
    baseUrl: "http://127.0.0.1:9",
    enabled: false,
  };
  // These overrides of the shared settings hide and rename the very model under test. The first
  // test expects it visible as "small", which shows that they don't reach personal models.
  const models = { overrides: { [REF]: { hidden: true, displayName: "Theirs" } } };
  trial = await trialRegistry({ providers: [shared], models }, (database) => ({
    personal: {
      repo: new PersonalServerRepo(database, "personal_providers"),
      // Reserves one id as an image server's, for the test of taken ids.
      imageServer: (id) => id === "u-image00000",
      lends: computers.lends,
      fetch: computers.fetch,
      // One map serves whichever user is asked for, so tests can inspect it directly.
      toolCalling: () => choices,
      setToolCalling: (_, ref, value) => choices.set(ref, value),
    },
  }));
  addPeople(trial.database);
});

/**
 * The address ends in a slash on purpose: the saved provider is expected without it.
 */
const draft = (more: Partial<PersonalProviderDraft> = {}): PersonalProviderDraft => ({
  id: ID,
  type: "ollama",
  name: "Home",
  baseUrl: `${server.url("ollama")}/`,
  ...more,
});

test("a person's own model answers through their computer, for nobody else", async () => {
  const { registry } = trial;
  const saved = await registry.savePersonal("ada", "laptop", draft({ apiKey: "secret" }));
  expect(saved).toMatchObject({
    baseUrl: server.url("ollama"),
    deviceName: "Ada’s laptop",
    online: true,
    hasKey: true,
    status: { ok: true, modelCount: 1, queue: { parallel: 1, modelsAtOnce: 1 } },
  });
  // One save tells of one change, for its owner alone.
  expect(trial.news()).toEqual(["ada"]);

  const [mine] = await registry.listModels("ada");
  expect(mine).toMatchObject({
    ref: REF,
    displayName: "small",
    hidden: false,
    available: true,
    personal: { deviceId: "laptop", deviceName: "Ada’s laptop" },
  });
  const { adapter, info } = await registry.resolve(REF, "ada");
  const reply = await eventsOf(adapter.stream(chatRequest({ model: info.modelId })));
  expect(reply).toContainEqual({ type: "text", delta: "Sunny." });
  expect(server.asked[0]?.headers.authorization).toBe("Bearer secret");
  // The requests went by way of Ada's laptop and no other route.
  expect([...computers.routes]).toEqual([`ada/laptop/${ID}`]);

  expect(await registry.listModels("eve")).toEqual([]);
  expect(await registry.listModels()).toEqual([]);
  // `null` is a caller without a user. Both get the same answer as for a model that doesn't exist,
  // so the reply doesn't give away that somebody has it.
  for (const userId of ["eve", null]) {
    await expect(registry.resolve(REF, userId)).rejects.toThrow(`${REF} isn't available.`);
  }
  // To Eve, a provider of Ada's is as good as gone, rather than forbidden.
  await expect(registry.removePersonal("eve", ID)).rejects.toThrow("That provider is gone.");
});

test("a computer that is away keeps its models listed, and is checked once it is back", async () => {
  const { registry, database } = trial;
  await registry.savePersonal("ada", "laptop", draft());
  // `splice(0)` empties the log as it counts, so each call tells of the requests since the one
  // before. The first call just discards those of the save.
  const requests = () => server.log.splice(0).length;
  requests();
  // The laptop is still connected and its provider was checked on saving, so this causes no new
  // request.
  await registry.devicesChanged("ada");
  expect(requests()).toBe(0);

  computers.lent.clear();
  await registry.devicesChanged("ada");
  // The list comes from the cache, so the model stays in it and is merely marked unavailable.
  expect(await registry.listModels("ada")).toMatchObject([{ ref: REF, available: false }]);
  await expect(registry.resolve(REF, "ada")).rejects.toMatchObject({
    message: "Home runs on Ada’s laptop, which isn't connected.",
    fix: "settings/personal-models",
  });
  // The provider's row outlives its computer. Its device name is then null, which is why the
  // messages change to "a removed computer".
  new DeviceRepo(database).remove("ada", "laptop");
  await expect(registry.resolve(REF, "ada")).rejects.toThrow("runs on a removed computer, which");
  expect(registry.personalProviders("ada")).toMatchObject([
    { deviceName: "A removed computer", online: false },
  ]);

  computers.lent.add(`ada/laptop/${ID}`);
  // Two notices at the same moment must lead to one check, counted by the single request for the
  // version.
  await Promise.all([registry.devicesChanged("ada"), registry.devicesChanged("ada")]);
  expect(server.log.filter(({ path }) => path === "/api/version")).toHaveLength(1);

  // A known provider keeps its computer, so `null` is accepted here although a new one would be
  // refused. The computer is connected again by now, which leaves being turned off as the
  // obstacle.
  await registry.savePersonal("ada", null, draft({ enabled: false }));
  await expect(registry.resolve(REF, "ada")).rejects.toThrow("Home is turned off.");
  await registry.removePersonal("ada", ID);
  expect(registry.personalProviders("ada")).toEqual([]);
  // Removing a provider must clear its cached models too.
  expect(database.all("SELECT * FROM model_cache")).toEqual([]);
});

test("a draft is refused when its id is somebody else's, or it has no computer", async () => {
  const { registry } = trial;
  await registry.savePersonal("ada", "laptop", draft());
  const taken = "That provider id is taken: add it again.";
  // In turn: an id that Ada already uses, one from the shared settings though that provider is
  // turned off, one of an image server, and a free id that comes without a computer.
  for (const [userId, deviceId, id, message] of [
    ["eve", "laptop", ID, taken],
    ["ada", "laptop", "shared", taken],
    ["ada", "laptop", "u-image00000", taken],
    ["ada", null, "u-0000000000", "Add models on your computer from the desktop app there."],
  ] as const) {
    const saving = registry.savePersonal(userId, deviceId, draft({ id }));
    await expect(saving).rejects.toThrow(message);
  }
  // An edit from another device leaves the provider where it is.
  const edited = await registry.savePersonal("ada", "phone", draft({ name: "Renamed" }));
  expect(edited).toMatchObject({ name: "Renamed", deviceId: "laptop" });
});

test("a known provider is tried out with its stored key", async () => {
  const { registry } = trial;
  await registry.savePersonal("ada", "laptop", draft({ apiKey: "stored" }));
  // Drops the requests of the save, so that the keys collected below come from the two trials.
  server.log.length = 0;
  // This draft carries no key, so the stored one is used. A key typed into the draft, as in the
  // second trial, takes precedence over it.
  const { status, models } = await registry.testPersonal("ada", "laptop", draft());
  expect(status).toMatchObject({ providerId: ID, ok: true });
  expect(models).toMatchObject([{ ref: REF, displayName: "small" }]);
  await registry.testPersonal("ada", "laptop", draft({ apiKey: "typed" }));
  // A set keeps the order of insertion, so the comparison also proves which trial sent which key.
  const keys = new Set(server.log.map(({ headers }) => headers.authorization));
  expect([...keys]).toEqual(["Bearer stored", "Bearer typed"]);
});

test("what a trial of a person's model shows is kept for that person", async () => {
  const { registry, settings } = trial;
  await registry.savePersonal("ada", "laptop", draft());
  // `toBe` below compares identity: the shared settings must still be the same object after the
  // trial, not just an equal one.
  const before = settings.effective;
  expect((await registry.probeTools(REF, "ada")).native).toBe(false);
  // The trial found no native tool calls, so "prompted" is stored under the model's ref as the
  // person's choice.
  expect(choices).toEqual(new Map([[REF, "prompted"]]));
  expect(settings.effective).toBe(before);
  // `resolve` reads that choice back, and it replaces the support that the model was listed with.
  expect((await registry.resolve(REF, "ada")).info.capabilities.tools).toBe("prompted");
});

test("without a server nobody has models of their own", async () => {
  // Replaces the registry from the setup with one that gets no `personal` access. Listing then
  // gives an empty list, while saving fails with a sentence.
  trial = await trialRegistry({});
  expect(await trial.registry.listModels("ada")).toEqual([]);
  const saving = trial.registry.savePersonal("ada", "laptop", draft());
  await expect(saving).rejects.toThrow("Models on your computers need a Velmora server.");
});
