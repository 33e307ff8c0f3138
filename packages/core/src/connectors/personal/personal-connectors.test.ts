// biome-ignore-all lint/suspicious/noTemplateCurlyInString: references look like that.

import { createHash } from "node:crypto";
import { connectorFingerprintInput } from "@velmora/protocol/device-lending";
import {
  type McpServerConfig,
  type PersonalConnector,
  PersonalConnectorInput,
} from "@velmora/protocol/mcp";
import { expect, onTestFinished, test, vi } from "vitest";
import type { z } from "zod";
import { SecretStore } from "../../secrets/secret-store.ts";
import { openDatabase } from "../../store/open-database.ts";
import { callTool } from "../../tools/trial-call.ts";
import { DeviceLinks } from "../../workspaces/devices/device-links.ts";
import { trialDevice } from "../../workspaces/devices/trial-device.ts";
import { processChannel } from "../../workspaces/line-channel.ts";
import { programConnector, trialToolServer } from "../trial-connectors.ts";
import { PersonalConnectors, type PersonalConnectorsDeps } from "./personal-connectors.ts";

/**
 * Reloads and connections go on after the call that set them off has returned, so the tests ask
 * again for up to 5 seconds instead of looking once.
 */
const until = (check: () => void) => vi.waitFor(check, { timeout: 5000, interval: 5 });

/**
 * Builds the connectors on a real secret store over a database in memory. The cipher leaves texts
 * as they are, and what a test gives replaces a default. `shared` is handed out live: a test adds
 * or deletes a name there and then calls sharedChanged.
 */
function start(given: Partial<PersonalConnectorsDeps> = {}) {
  const cipher = { encrypt: async (text: string) => text, decrypt: async (text: string) => text };
  const secrets = new SecretStore(openDatabase(":memory:"), cipher);
  const lists = new Map<string, readonly PersonalConnector[]>();
  const shared: Record<string, McpServerConfig> = {};
  const links = new DeviceLinks();
  const own = new PersonalConnectors({
    connectors: (userId) => lists.get(userId) ?? [],
    saveConnectors: (userId, list) => lists.set(userId, list),
    shared: () => shared,
    secrets,
    links,
    deviceName: (_userId, deviceId) => `Ada’s ${deviceId}`,
    fetch,
    blobs: { put: async () => expect.unreachable() },
    elicit: async () => ({ action: "cancel" }),
    ...given,
  });
  onTestFinished(() => own.close());
  // Without this, a device that attaches or leaves would not make the connectors try again.
  links.onDevicesChanged((userId) => own.devicesChanged(userId));
  const save = (input: z.input<typeof PersonalConnectorInput>) =>
    own.save("ada", PersonalConnectorInput.parse(input));
  // Reads the secret itself rather than going through the connectors. It is null when there is no
  // such secret.
  const values = async (id: string) =>
    JSON.parse((await secrets.get(`connector-user-ada-${id}`)) ?? "null");
  return { own, secrets, shared, links, save, values };
}

/**
 * For tests in which only saving and listing matter, not whether anything answers at the address.
 */
const web = (name: string) => ({ name, type: "http", url: "http://10.0.0.5/mcp" }) as const;
const program = (name: string) => ({ name, type: "stdio", command: "tools" }) as const;

test("what can’t be saved is refused with a reason", async () => {
  const { own, save, shared } = start();
  const first = await save(web("first"));
  shared.mail = programConnector();
  const cases: [z.input<typeof PersonalConnectorInput>, string][] = [
    [{ ...web("other"), id: "gone" }, "That connector no longer exists."],
    [web("first"), "You have a connector called first already."],
    [web("mail"), "An admin's connector is called mail: choose another name."],
    [{ ...program("x"), env: { ld_preload: "" } }, "A connector can't set ld_preload: it changes"],
    [{ ...web("x"), env: { PATH: "" } }, "A connector can't set PATH: it changes which programs"],
    [{ ...web("x"), url: "ftp://example.org" }, "Use an http or https URL."],
    [
      { name: "x", type: "stdio" },
      "stdio connectors need a command; http and sse ones need a url.",
    ],
  ];
  // A message matches when it contains the text, so some cases give only its beginning. Parsing
  // happens before there is a promise, so each input must pass the input's own schema and be
  // refused by save() itself.
  for (const [input, message] of cases) await expect(save(input)).rejects.toThrow(message);
  // Without `create`, the same input would simply rename the first connector to x.
  const again = own.save("ada", PersonalConnectorInput.parse({ ...web("x"), id: first.id }), true);
  await expect(again).rejects.toThrow("That connector exists already.");

  // With the first one that makes 50, which is the limit. They are all started at once, so this
  // also shows that saves of one person wait for each other: otherwise they would overwrite each
  // other's lists.
  const many = Array.from({ length: 49 }, (_, at) => save(web(`c${at}`)));
  await Promise.all(many);
  await expect(save(web("more"))).rejects.toMatchObject({ code: "limit" });
  // A change to a saved connector is still possible at the limit, and the list stays at 50.
  await save({ ...web("renamed"), id: first.id });
  expect(own.list("ada").map(({ connector }) => connector.name)).toHaveLength(50);
});

test("values are kept apart, and stay unless they are given anew", async () => {
  const { own, save, values } = start();
  const { id } = await save({ ...program("files"), env: { KEY: "a", TEAM: "b", OLD: "c" } });
  // OLD is no longer named, so it goes. KEY is null and stays "a", and TEAM turns from "b" into an
  // empty text. Every object inherits something called constructor, so that name shows that only
  // own properties are read: it has no value yet and becomes "".
  const saved = await save({
    ...program("files"),
    id,
    env: { KEY: null, TEAM: "", constructor: null },
  });
  expect(saved).toMatchObject({ envKeys: ["KEY", "TEAM", "constructor"], headerKeys: [] });
  expect(await values(id)).toEqual({ env: { KEY: "a", TEAM: "", constructor: "" }, headers: {} });
  await own.remove("ada", id);
  // The second removal finds nothing and still resolves.
  await own.remove("ada", id);
  expect([await values(id), own.list("ada"), await own.status("ada")]).toEqual([null, [], []]);
});

test("a sign-in ends with the name, address or kind of sign-in that it was for", async () => {
  const { own, save, secrets } = start();
  const signedIn = { ...web("mail"), auth: "oauth" } as const;
  const { id } = await save(signedIn);
  // Puts a sign-in there by hand, under the id that the connectors build from the person and the
  // connector's name.
  const keep = (name: string) =>
    secrets.set({ id: `mcp-oauth-user-ada-${name}`, label: "", kind: "mcp_oauth", value: "{}" });
  const isKept = (name: string) => secrets.has(`mcp-oauth-user-ada-${name}`);
  await keep("mail");
  // Headers are no part of what a sign-in is for, so it outlives this change.
  await save({ ...signedIn, id, headers: { "X-Team": "blue" } });
  expect(isKept("mail")).toBe(true);
  // From here each save changes one thing: the name, then the address, then the kind of sign-in.
  // As each of them deletes the secret, it is put back under the current name in between.
  await save({ ...signedIn, id, name: "post" });
  expect(isKept("mail")).toBe(false);
  await keep("post");
  await save({ ...signedIn, id, name: "post", url: "http://10.0.0.6/mcp" });
  expect(isKept("post")).toBe(false);
  await keep("post");
  // web() gives no `auth`, so this save takes the oauth away while name and address stay.
  await save({ ...web("post"), id });
  expect(isKept("post")).toBe(false);
  expect(own.owns(new URLSearchParams({ state: "x" }))).toBe(false);
});

test("an admin’s connector of the same name takes the place of a person’s", async () => {
  const { own, save, shared } = start();
  const { id } = await save(web("mail"));
  expect(await own.status("ada")).toMatchObject([{ name: "mail", personal: true }]);
  shared.mail = programConnector();
  // The reload isn't awaited by sharedChanged, so the result has to be waited for.
  own.sharedChanged();
  await until(() => expect(own.current("ada")).toEqual([]));
  // The person's connector stays saved and is only marked, which is why it can run again once the
  // admin's is gone.
  expect(own.list("ada")).toMatchObject([{ clash: true }]);
  await expect(own.test("ada", id)).rejects.toMatchObject({ code: "not_found" });
  delete shared.mail;
  own.sharedChanged();
  await until(() => expect(own.current("ada")).toMatchObject([{ name: "mail" }]));
});

test("a program runs on the computer on which the person allowed exactly it", async () => {
  const { own, save, links, secrets } = start();
  const { command = "", args } = programConnector();
  // The two references end up differently: the person's own secret is filled in before the program
  // starts, while ${HOME} reaches the computer as it is written.
  const env = { KEY: "${secret:connector-user-ada-key}", HOME_DIR: "${HOME}" };
  const value = "a-long-key";
  await secrets.set({ id: "connector-user-ada-key", label: "", kind: "token", value });
  const { id } = await save({ name: "files", type: "stdio", command, args, env });
  const test = () => own.test("ada", id);
  const hint = "allow it in Customize › Connectors in the Velmora desktop app there";
  const away = { state: "error", error: `It runs a program on your computer: ${hint}.` };
  // No device is attached yet, so there is nowhere to run it.
  expect(await test()).toMatchObject(away);

  const started: unknown[] = [];
  // Attaches a computer of Ada's that lends the connector under its id, with the hash of what was
  // allowed there. A start is noted in `started` and then runs the trial program as a local
  // process.
  const device = (name: string, input: string) => {
    const fingerprint = createHash("sha256").update(input).digest("hex");
    return trialDevice((socket) => links.attach("ada", name, socket), {
      hello: { services: ["mcp"] },
      lending: { connectors: [{ id, name: "files", fingerprint }] },
      start: (service, onLog) => {
        started.push(service);
        return processChannel(command, args, { onLog, env: { KEY: value } });
      },
    });
  };
  // This one was allowed without arguments, so its hash doesn't fit the saved connector. Only the
  // names of the variables go into the hash, not their values.
  device("old", connectorFingerprintInput(command, [], ["KEY", "HOME_DIR"]));
  const changed = `It changed since you allowed it on Ada’s old: ${hint} again.`;
  await until(() => expect(own.current("ada")).toMatchObject([{ error: changed }]));
  const laptop = device("laptop", connectorFingerprintInput(command, args, ["KEY", "HOME_DIR"]));
  await until(() => expect(own.current("ada")).toMatchObject([{ state: "ready" }]));
  expect(own.current("ada")).toMatchObject([{ personal: true, device: "Ada’s laptop" }]);
  // Exactly one start in all, so the computer with the outdated permission was never asked to run
  // it.
  expect(started).toEqual([
    { kind: "mcp", connectorId: id, command, args, env: { KEY: value, HOME_DIR: "${HOME}" } },
  ]);
  // The program gets the real key in its environment, but the log shows it masked.
  expect(await own.logs("ada", id)).toEqual(
    expect.arrayContaining([expect.stringContaining("Started with the key ••••.")]),
  );
  const tools = await own.tools("ada", []);
  const said = await callTool(tools, "mcp__files__say", { text: "Hi." });
  expect(said).toEqual({ content: [{ type: "text", text: "Hi." }] });
  expect(await own.tools("bob", [])).toEqual([]);

  laptop.disconnect();
  await until(() => expect(own.current("ada")).toMatchObject([{ state: "error" }]));
  // Now both computers are gone, and the error names the laptop, on which it ran last.
  links.close("ada", "old");
  expect(await test()).toMatchObject({ error: "Offline on Ada’s laptop: it runs there." });
});

test("only public addresses are reached from the server, and each request is checked", async () => {
  const { url } = await trialToolServer();
  const { host } = new URL(url);
  // The trial server listens on this machine, so the test itself decides what counts as public and
  // can change that midway.
  let isPublic = true;
  const checked = new Set<string>();
  const publicHost = async (name: string) => {
    checked.add(name);
    if (!isPublic) throw new Error("private");
    return undefined;
  };
  const { own, save } = start({ publicHost });
  const { id } = await save({ name: "site", type: "http", url });
  expect(await own.test("ada", id)).toMatchObject({ state: "ready" });
  expect(await own.test("ada", id)).not.toHaveProperty("device");
  const tools = await own.tools("ada", []);
  // The tools were fetched while the address still counted as public. The call after this must
  // fail all the same, which shows that the check isn't made just once on connecting.
  isPublic = false;
  expect(await callTool(tools, "mcp__site__say", { text: "Hi." })).toMatchObject({ isError: true });
  expect([...checked]).toEqual(["127.0.0.1"]);
  // The message names the host with its port, while the check above was given the bare name.
  expect(await own.test("ada", id)).toMatchObject({
    error: `${host} is on your computer or its network, which the server can't reach: allow it in Customize › Connectors in the Velmora desktop app there.`,
  });
});

test("a person signs in to a connector of their own", async () => {
  const server = await trialToolServer({ signIn: true });
  const { own, save, secrets } = start({ publicHost: async () => undefined });
  const { id } = await save({ name: "site", type: "http", url: server.url, auth: "oauth" });
  const starter = { userId: "ada", browser: true, origin: "http://velmora.example" };
  // Plays the browser: it visits the address that signIn() gives and takes the parameters with
  // which it is sent back.
  const back = server.authorization.visit(await own.signIn("ada", id, starter)).searchParams;
  expect(own.owns(back)).toBe(true);
  expect(await own.finishSignIn(back, "ada")).toBeNull();
  // The state in the parameters is good for one return, so the same ones are refused the second
  // time.
  expect(await own.finishSignIn(back, "ada")).toBe("This sign-in has expired or was used already.");
  expect(await own.test("ada", id)).toMatchObject({ state: "ready" });
  expect(secrets.has("mcp-oauth-user-ada-site")).toBe(true);
  // Removing the connector must take its sign-in along.
  await own.remove("ada", id);
  expect(secrets.has("mcp-oauth-user-ada-site")).toBe(false);
});
