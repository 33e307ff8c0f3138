/*
 * Checks which connected clients hear of a change, and what each of them is shown. `start`
 * connects four clients, and each test replaces parts of the services with stubs that report a
 * change as soon as somebody listens. Wiring an area is therefore enough to set off its events.
 * `heard` then gives the events of each client, in the fixed order admin, first window, second
 * window, stranger.
 */
import type { ImageModelInfo } from "@velmora/protocol/images";
import { type McpServerStatus, PersonalConnector } from "@velmora/protocol/mcp";
import type { ModelInfo } from "@velmora/protocol/models";
import { expect, onTestFinished, test, vi } from "vitest";
import { assistants } from "./areas/assistants.ts";
import { personalConnectorDependencies } from "./areas/connector-dependencies.ts";
import { connectors } from "./areas/connectors.ts";
import { devices } from "./areas/devices.ts";
import { media } from "./areas/media.ts";
import { memoryDependencies } from "./areas/memory-dependencies.ts";
import { autoUpdateDependencies } from "./areas/update-dependencies.ts";
import { ModelBroadcasts } from "./clients/model-broadcasts.ts";
import { trialServices } from "./trial-services.ts";

/** A server with an admin, a person with two windows, and somebody who isn't signed in. */
async function start() {
  const { services, signUp, connect, errors, end } = await trialServices({ surface: "web" });
  onTestFinished(end);
  // Each test also fails if the backend logged an error on the way.
  onTestFinished(() => expect(errors).toEqual([]));
  const admin = connect({ token: await signUp("ada") });
  const token = await signUp("bob");
  // Both windows use the same token, so they belong to the same person.
  const [person, other] = [connect({ token }), connect({ token })];
  const stranger = connect({});
  const userId = person.connection.auth?.user.id ?? "";
  const heard = () =>
    [admin, person, other, stranger].map(({ events }) =>
      events.splice(0).map(({ name, payload }) => [name, payload]),
    );
  return { services, userId, heard };
}

/** Tells whoever listens at once. */
const tells =
  <Told extends unknown[]>(...told: Told) =>
  (listener: (...told: Told) => void) => {
    // Calls the listener during the subscription itself; the function returned for unsubscribing
    // has nothing to do.
    listener(...told);
    return () => {};
  };

test("what one person or window has to know reaches nobody else", async () => {
  const { services, userId, heard } = await start();
  const forgotten: unknown[] = [];
  devices.wire?.({
    ...services,
    deviceHomes: Object.assign(services.deviceHomes, {
      forget: (...home: unknown[]) => forgotten.push(home),
    }),
    deviceLinks: Object.assign(services.deviceLinks, { onHomeChanged: tells(userId, "laptop") }),
  });
  // The changed home is also forgotten, with the same person and device that the link reported.
  expect(forgotten).toEqual([[userId, "laptop"]]);
  const home = ["extensions.changed", {}];
  expect(heard()).toEqual([[], [home], [home], []]);
});

test("admins hear more of what models are used for dictation and decisions", async () => {
  const { services, heard } = await start();
  // Only `chosen` depends on the flag, which is enough to tell the admin's version from the
  // others'.
  const status = (admin: boolean) => ({
    enabled: true,
    source: null,
    sources: [],
    chosen: admin ? "own" : null,
  });
  const { dictation, builtinSpeech, decisions } = services;
  assistants.wire?.({
    ...services,
    dictation: Object.assign(dictation, { status }),
    builtinSpeech: builtinSpeech && Object.assign(builtinSpeech, { onState: tells() }),
    decisions: Object.assign(decisions, {
      status: async (admin: boolean) => status(admin),
      onChange: tells(),
    }),
  });
  // The status of the decisions comes as a promise, so its event goes out only after pending
  // promises have run.
  await new Promise(setImmediate);
  const all = (admin: boolean) => [
    ["dictation.changed", status(admin)],
    ["decisions.changed", status(admin)],
  ];
  expect(heard()).toEqual([all(true), all(false), all(false), []]);
});

test("what services tell through the functions they were given reaches whom it concerns", async () => {
  const { services, userId, heard } = await start();
  const list = [
    PersonalConnector.parse({ id: "notes", name: "Notes", type: "http", url: "http://a" }),
  ];
  const { connectors, saveConnectors } = personalConnectorDependencies(services);
  // Writes the person's prefs, which is why `prefs.changed` is the first event expected below.
  saveConnectors(userId, list);
  expect(connectors(userId)).toEqual(list);
  memoryDependencies(services).changed(userId);
  const installing = { installing: true, version: "2.0.0" };
  const { serverUpdates } = services;
  // Fails the test if the server has no updates, and tells the type checker that they exist from
  // here on.
  if (!serverUpdates) return expect.unreachable();
  autoUpdateDependencies(services, serverUpdates).announce(installing);
  const updating = ["server.updating", installing];
  const saved = ["prefs.changed", expect.objectContaining({ connectors: list })];
  const own = [saved, ["memory.changed", {}], updating];
  // Everybody signed in hears of the update, but the saved connector and the memory concern only
  // the two windows of their owner.
  expect(heard()).toEqual([[updating], own, own, []]);
});

test("people see of a shared connector what they may use, and then their own", async () => {
  const { services, userId, heard } = await start();
  const tool = (name: string, enabled: boolean) => ({ name, readOnly: true, enabled });
  const tools = [tool("read", true), tool("write", false)];
  // Has an error text and a tool that is switched off, the two things that only admins are to see.
  const shared: McpServerStatus = {
    name: "files",
    type: "stdio",
    state: "ready",
    error: "x",
    tools,
  };
  const own: McpServerStatus = { name: "mine", type: "http", state: "ready", tools: [] };
  connectors.wire?.({
    ...services,
    connectors: Object.assign(services.connectors, {
      current: () => [shared],
      onStatus: tells(),
    }),
    personalConnectors: Object.assign(services.personalConnectors, {
      current: (id: string) => (id === userId ? [own] : []),
      onStatus: tells(userId),
    }),
  });
  // What others are offered: the same connector without its error and with just the enabled tool
  // "read".
  const { error: _, ...offered } = { ...shared, tools: [tool("read", true)] };
  const seen = ["mcp.changed", [offered, own]];
  // The person's windows hear twice, once for the shared connectors and once for their own, with
  // the full list each time. The admin hears only the first.
  expect(heard()).toEqual([[["mcp.changed", [shared]]], [seen, seen], [seen, seen], []]);
});

test("model lists arrive in the order of their changes, with each person's own models", async () => {
  const { services, userId, heard } = await start();
  const model = (ref: string, hidden = false) => ({ ref, hidden }) as ModelInfo & ImageModelInfo;
  // Two answers that the test resolves by hand, so that the second can arrive before the first.
  const answers = [Promise.withResolvers<ModelInfo[]>(), Promise.withResolvers<ModelInfo[]>()];
  const waiting = answers.map(({ promise }) => promise);
  const { providers } = services;
  // Each call takes the next answer; a third call would fail the test.
  vi.spyOn(providers, "listModels").mockImplementation(
    () => waiting.shift() ?? expect.unreachable(),
  );
  vi.spyOn(providers, "personalModels").mockImplementation((id) =>
    id === userId ? [model("own")] : [],
  );
  const withMedia = {
    ...services,
    media: Object.assign(services.media, {
      listModels: async () => [model("paint"), model("secret", true)],
      personalModels: () => [],
      onModels: tells(),
    }),
  };
  const modelBroadcasts = new ModelBroadcasts(withMedia);
  // Both calls are made while neither list has arrived.
  modelBroadcasts.sendModels();
  modelBroadcasts.sendModels();
  media.wire?.({ ...withMedia, modelBroadcasts });
  // The newer list is ready first but has to wait: nothing may be sent before the older one.
  answers[1]?.resolve([model("new")]);
  await new Promise(setImmediate);
  expect(heard().flat()).toEqual([]);
  // Frees the first list, and with it what was waiting behind it.
  answers[0]?.resolve([model("old")]);
  await new Promise(setImmediate);
  const [admin, person] = heard();
  // Shortens each event to its refs: a list with "old" and "own" becomes "old,own".
  const refs = (events: unknown[][] = []) =>
    events.map(([, list]) => (list as ModelInfo[]).map(({ ref }) => ref).join());
  // The admin has no models of their own but sees the hidden "secret".
  expect(refs(admin)).toEqual(["old", "new", "paint,secret"]);
  // The person's own model follows the shared ones, and "secret" is left out.
  expect(refs(person)).toEqual(["old,own", "new,own", "paint"]);
});
