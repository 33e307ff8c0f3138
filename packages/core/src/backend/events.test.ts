/*
 * Runs the wiring of events.ts inside trial services and looks at what connected clients hear.
 * Connections are made with the token of a signed-up person or with none, and each collects its
 * events in an array that the tests filter, empty or compare. The first two tests change global
 * settings; the last wires the events again around altered device services, so that a device
 * change is reported during the wiring itself.
 */
import { expect, onTestFinished, test } from "vitest";
import { wireEvents } from "./events.ts";
import { trialServices } from "./trial-services.ts";

const SECRET = "sk-secret";

test("people who manage nothing see the settings without keys, addresses and commands", async () => {
  const { services, signUp, connect, errors, end } = await trialServices({ surface: "web" });
  onTestFinished(end);
  const admin = connect({ token: await signUp("ada") });
  const person = connect({ token: await signUp("bob") });
  const stranger = connect({});
  const { settings } = services;
  const provider = {
    id: "own",
    type: "openai-compatible",
    name: "Ours",
    baseUrl: `http://${SECRET}`,
  };
  const webSearch = { provider: "brave", apiKey: SECRET };
  const run = { matcher: "", hooks: [{ type: "command", command: SECRET }] };
  await settings.set("global", ["providers"], [provider]);
  await settings.set("global", ["capabilities", "webSearch"], webSearch);
  await settings.set("global", ["hooks", "Stop"], [run]);
  await settings.set("global", ["mcpServers", "files"], { command: SECRET });
  await settings.set("global", ["models", "overrides", "own/big"], { systemPrompt: SECRET });

  // Looks at the newest event alone. It has to hold all five secrets although they were saved one
  // by one, so each event carries the settings as a whole.
  const last = ({ events }: typeof admin) =>
    JSON.stringify(events.filter(({ name }) => name === "settings.changed").at(-1));
  // Five secrets cut the text into six pieces: base URL, API key, hook command, connector command
  // and system prompt.
  expect(last(admin).split(SECRET)).toHaveLength(6);
  expect(last(person)).toContain("Ours");
  expect(last(person)).not.toContain(SECRET);
  expect(stranger.events).toEqual([]);
  expect(errors).toEqual([]);
});

test("settings wake clients only where something they show has changed", async () => {
  const { services, signUp, connect, end } = await trialServices();
  onTestFinished(end);
  const { events } = connect({ token: await signUp("ada") });
  const provider = { id: "own", type: "anthropic", name: "Ours", baseUrl: "http://a" };
  // The rows build on each other, as nothing is reset in between. The second only renames the
  // provider of the first, and decisionBase leaves names out, so no decisions.changed follows.
  const changes: [path: string[], value: unknown, heard: string[]][] = [
    [["providers"], [provider], ["decisions.changed"]],
    [["providers"], [{ ...provider, name: "Mine" }], []],
    [["decisions", "enabled"], false, ["decisions.changed"]],
    [["compat", "claudeCode"], false, ["extensions.changed"]],
    [["server", "signup"], "open", []],
  ];
  for (const [path, value, heard] of changes) {
    events.length = 0;
    await services.settings.set("global", path, value);
    // The provider refreshes aren't awaited by the settings; a turn of the event loop lets what
    // they have queued run first.
    await new Promise(setImmediate);
    const names = new Set(events.map(({ name }) => name));
    // Deleting answers whether the name was there, so this checks the event and takes it out of
    // the comparison below.
    expect(names.delete("settings.changed"), path.join()).toBe(true);
    expect(
      [...names].filter((name) => !/^(providers|models|imageProviders|imageModels)\./.test(name)),
    ).toEqual(heard);
  }
});

test("a device that comes or goes changes what its person alone can use", async () => {
  const { services, signUp, connect, end } = await trialServices({ surface: "web" });
  onTestFinished(end);
  const other = connect({ token: await signUp("ada") });
  const { connection, events } = connect({ token: await signUp("bob") });
  const userId = connection.auth?.user.id ?? "";
  const forgotten: string[] = [];
  wireEvents({
    ...services,
    deviceHomes: Object.assign(services.deviceHomes, {
      forget: (id: string) => forgotten.push(id),
    }),
    deviceLinks: Object.assign(services.deviceLinks, {
      onDevicesChanged: (tell: (userId: string) => void) => {
        tell(userId);
        return () => {};
      },
    }),
  });
  await new Promise(setImmediate);
  // workspaces.changed comes last although it is started second, because sendWorkspaces finishes
  // later and nobody waits for it.
  expect(events.map(({ name }) => name)).toEqual([
    "devices.changed",
    "extensions.changed",
    "workspaces.changed",
  ]);
  expect(forgotten).toEqual([userId]);
  expect(other.events).toEqual([]);
});
