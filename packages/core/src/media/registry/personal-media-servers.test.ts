/*
 * Runs the media registry against a local image server, with simulated computers in between, to
 * pin down who may see, use and change a personal server. Each test starts with a fresh server,
 * registry and set of computers. The tests then save, resolve and remove through the registry, and
 * read the server's request log to see which calls and keys really arrived.
 */
import type { PersonalImageProviderDraft } from "@velmora/protocol/images";
import type { MediaServer } from "@velmora/testkit/media-server/media-server";
import { OpenAiImages } from "@velmora/testkit/media-server/openai-images";
import { beforeEach, expect, test } from "vitest";
import { DeviceRepo } from "../../accounts/device-repo.ts";
import { PersonalServerRepo } from "../../providers/registry/personal-server-repo.ts";
import { addPeople, trialComputers } from "../../providers/registry/trial-computers.ts";
import { allOf, madeRequest } from "../made-media.ts";
import { trialMediaServer } from "../trial-media-server.ts";
import { trialMediaRegistry } from "./trial-media-registry.ts";

const ID = "u-abcdefghij";
const REF = `${ID}/gpt-image-1`;
const ADA = { admin: false, userId: "ada" };
let server: MediaServer;
let trial: Awaited<ReturnType<typeof trialMediaRegistry>>;
let computers: ReturnType<typeof trialComputers>;

beforeEach(async () => {
  server = await trialMediaServer(new OpenAiImages());
  computers = trialComputers();
  // An entry is user/computer/provider. While it is in the set, the provider counts as online;
  // clearing the set takes the computer away.
  computers.lent.add(`ada/laptop/${ID}`);
  // Turned off, so it adds nothing to the lists of models, but its id is still taken.
  const shared = { id: "shared", type: "fal", name: "Shared", baseUrl: "http://s", enabled: false };
  // Overrides in the shared settings for the very model that Ada will have. Her list must still
  // show it unhidden and under its own name.
  const imageModels = { overrides: { [REF]: { hidden: true, displayName: "Theirs" } } };
  trial = await trialMediaRegistry({ imageProviders: [shared], imageModels }, (database) => ({
    personal: {
      repo: new PersonalServerRepo(database, "personal_image_providers"),
      lends: computers.lends,
      fetch: computers.fetch,
      // Fails the test if anything opens a socket, as these cases need only fetch.
      socket: () => async () => expect.unreachable(),
    },
    text: {
      queue: () => null,
      free: async () => {},
      key: async () => undefined,
      has: () => false,
      // Reserves one id for a text provider, which the test of taken ids relies on.
      personal: (id) => id === "u-text000000",
    },
  }));
  addPeople(trial.database);
});

/**
 * The address ends in a slash on purpose: the saved provider has to come back without it.
 */
const draft = (more: Partial<PersonalImageProviderDraft> = {}): PersonalImageProviderDraft => ({
  id: ID,
  type: "openai-images",
  name: "Home",
  baseUrl: `${server.url}/`,
  ...more,
});

test("a person's own server works through their computer, for nobody else", async () => {
  const { registry } = trial;
  const saved = await registry.savePersonal("ada", "laptop", draft({ apiKey: "secret-1" }));
  expect(saved).toMatchObject({
    baseUrl: server.url,
    deviceName: "Ada’s laptop",
    online: true,
    hasKey: true,
    status: { ok: true, modelCount: 1 },
  });
  expect(trial.news()).toBe("ada");
  expect(await registry.listModels("ada")).toMatchObject([
    { ref: REF, displayName: "gpt-image-1", hidden: false, available: true },
  ]);
  const { adapter, info, config, personal } = await registry.resolve(REF, ADA);
  const { modelId: model, capabilities } = info;
  const events = await allOf(adapter.generate(madeRequest({ model, capabilities })));
  expect(events.at(-1)).toEqual({ type: "finish", reason: "done" });
  expect(server.log.at(-1)?.headers.get("authorization")).toBe("Bearer secret-1");
  expect([...computers.routes]).toEqual([`ada/laptop/${ID}`]);
  // The key reached the server in the request above, yet the config handed out with the adapter
  // doesn't contain it.
  expect([config.apiKey, personal?.deviceId]).toEqual([undefined, "laptop"]);

  expect([...(await registry.listModels("eve")), ...(await registry.listModels())]).toEqual([]);
  // Being an admin opens nobody else's server, and neither does having no user id. The error is
  // about a missing model, so it doesn't reveal that the server exists.
  for (const userId of ["eve", null]) {
    await expect(registry.resolve(REF, { admin: true, userId })).rejects.toThrow(
      `There's no image model "${REF}".`,
    );
  }
  await expect(registry.removePersonal("eve", ID)).rejects.toThrow("That image server is gone.");
});

test("a computer that is away keeps its models listed, and is checked once it is back", async () => {
  const { registry, database, news } = trial;
  await registry.devicesChanged("ada");
  expect(news()).toBe("");
  await registry.savePersonal("ada", "laptop", draft());
  // Empties the log as it counts, so each call gives the requests since the last one. The bare
  // call below throws away those made by saving.
  const requests = () => server.log.splice(0).length;
  requests();
  await registry.devicesChanged("ada");
  // The computer was connected all along and its server already checked, so the news about devices
  // causes no request.
  expect(requests()).toBe(0);

  computers.lent.clear();
  // The registry has to notice the absence here, or the return further down wouldn't count as a
  // change.
  await registry.devicesChanged("ada");
  expect(await registry.listModels("ada")).toMatchObject([{ ref: REF, available: false }]);
  await expect(registry.resolve(REF, ADA)).rejects.toThrow(
    "Home runs on Ada’s laptop, which isn't connected.",
  );
  // With the device's row gone the name is lost too, so the messages fall back to a general one.
  // The status of the last check stays.
  new DeviceRepo(database).remove("ada", "laptop");
  await expect(registry.resolve(REF, ADA)).rejects.toThrow("runs on a removed computer, which");
  expect(registry.personalProviders("ada")).toMatchObject([
    { deviceName: "A removed computer", online: false, status: { ok: true } },
  ]);

  computers.lent.add(`ada/laptop/${ID}`);
  // Two calls at once must share one check. If each ran its own, the log would hold four requests
  // instead of two.
  await Promise.all([registry.devicesChanged("ada"), registry.devicesChanged("ada")]);
  // A look at the health, and one at the models.
  expect(requests()).toBe(2);

  // No computer is given, which is fine for a server that already exists; a new one is refused
  // without it, as the next test shows.
  await registry.savePersonal("ada", null, draft({ enabled: false }));
  await expect(registry.resolve(REF, ADA)).rejects.toThrow("Home is turned off.");
  await registry.removePersonal("ada", ID);
  expect(registry.personalProviders("ada")).toEqual([]);
  // Removing the provider must also clear its cached models, which live in a table of their own.
  expect(database.all("SELECT * FROM image_model_cache")).toEqual([]);
});

test("a draft is refused when its id is somebody else's, or it has no computer", async () => {
  const { registry } = trial;
  await registry.savePersonal("ada", "laptop", draft({ apiKey: "stored-1" }));
  const taken = "That provider id is taken: add it again.";
  // The first three ids are taken by another person's server, a shared media provider and a text
  // provider. The last is free, but comes without a computer to run on.
  for (const [userId, deviceId, id, message] of [
    ["eve", "laptop", ID, taken],
    ["ada", "laptop", "shared", taken],
    ["ada", "laptop", "u-text000000", taken],
    ["ada", null, "u-0000000000", "Add image servers on your computer from the desktop app there."],
  ] as const) {
    const saving = registry.savePersonal(userId, deviceId, draft({ id }));
    await expect(saving).rejects.toThrow(message);
  }
  // An edit from another device leaves the server where it is, and its key as it was.
  const edited = await registry.savePersonal("ada", "phone", draft({ name: "Renamed" }));
  expect(edited).toMatchObject({ name: "Renamed", deviceId: "laptop", hasKey: true });
  // Drops the requests made by saving, so that the keys collected below come from the two trials
  // alone.
  server.log.length = 0;
  // This draft has no key, so the trial has to use the stored one; the next draft brings its own,
  // which wins.
  expect(await registry.testPersonal("ada", "laptop", draft())).toMatchObject({
    status: { providerId: ID, ok: true },
    models: [{ ref: REF }],
  });
  await registry.testPersonal("ada", "laptop", draft({ apiKey: "typed-1" }));
  // A set, because one trial may send several requests with the same key. It keeps the order of
  // first use, so the stored key comes first.
  const keys = new Set(server.log.map(({ headers }) => headers.get("authorization")));
  expect([...keys]).toEqual(["Bearer stored-1", "Bearer typed-1"]);
});

test("without a server nobody has media servers of their own", async () => {
  // Made without the personal part: reading and refreshing quietly give nothing, while saving has
  // to fail with a reason.
  const { registry, news } = await trialMediaRegistry();
  await registry.devicesChanged("ada");
  expect([await registry.refreshPersonal("ada"), news()]).toEqual([[], ""]);
  const saving = registry.savePersonal("ada", "laptop", draft());
  await expect(saving).rejects.toThrow("Models on your computers need a Velmora server.");
});
