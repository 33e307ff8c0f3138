/*
 * Tests connectors from setup to a tool call in a conversation, with a scripted model that calls
 * whatever tool the message names. The start helper builds the backend; begin sends the message,
 * and results keeps answering the questions that come up until the turn ends, then gathers the
 * tool results. The tests cover an admin's connectors on a desktop, a person's own connectors on a
 * server, reached through their linked computer, and the import of connectors found on that
 * computer.
 */
import type { InteractionAnswer } from "@velmora/protocol/interactions";
import type { Part } from "@velmora/protocol/messages";
import { quietSideRequests } from "@velmora/testkit/model-server/script";
import { expect, test, vi } from "vitest";
import {
  programConnector,
  trialToolServer,
  webConnector,
} from "../../connectors/trial-connectors.ts";
import { trialServer } from "../../providers/trial-server.ts";
import { DeviceLinkError } from "../../workspaces/device-link-error.ts";
import { trialDevice } from "../../workspaces/devices/trial-device.ts";
import { trialBackend } from "./trial-backend.ts";

/**
 * Tries the check again every 10 ms until it stops throwing, for at most 8 seconds.
 */
const until = (check: () => unknown) => vi.waitFor(check, { timeout: 8000, interval: 10 });

/** A backend whose model calls the tool that a message names, and then says what came of it. */
async function start(surface: "desktop" | "web") {
  // The rules for side requests come first, so those never reach the tool rule. Once a tool result
  // is the last message, "Done." ends the turn.
  const server = await trialServer({
    rules: [
      ...quietSideRequests,
      {
        match: { last: "Use mcp__" },
        // The tool's name is cut out of the message: "Use mcp__files__say" gives a call of
        // mcp__files__say with the text "Hi."
        reply: ({ last }) => [{ call: /mcp__\w+/.exec(last)?.[0] ?? "", args: { text: "Hi." } }],
      },
      { reply: [{ text: "Done." }] },
    ],
  });
  const backend = await trialBackend({ surface });
  const { services } = backend;
  const provider = {
    id: "local",
    type: "openai-compatible",
    name: "Our server",
    baseUrl: server.url("openai-compatible"),
  };
  // The provider is written through the settings service and not by a call, so the providers are
  // synced by hand before local/scripted is used.
  await services.settings.set("global", ["providers"], [provider]);
  await services.providers.syncWithSettings();
  return { ...backend, server };
}

type Started = Awaited<ReturnType<typeof start>>;
type Window = ReturnType<Started["window"]>;

/** Has the model use a tool in a new conversation. */
async function begin({ call }: Window, tool: string): Promise<string> {
  const made = await call("sessions.create", { mode: "chat", model: "local/scripted" });
  const parts: Part[] = [{ type: "text", text: `Use ${tool}` }];
  await call("chat.send", { sessionId: made.id, parts });
  return made.id;
}

/** Agrees to whatever the person is asked. */
async function agree({ call }: Window, sessionId: string): Promise<void> {
  // Subscribing again is how the open question is read. With none open it returns, so it can be
  // called over and over while a turn runs.
  const { pending } = await call("sessions.subscribe", { id: sessionId });
  if (!pending) return;
  const answer: InteractionAnswer =
    pending.kind === "elicitation"
      ? { action: "accept", content: { city: "Bern" } }
      : { behavior: "allow" };
  await call("chat.respond", { sessionId, interactionId: pending.id, answer });
}

/** What the model was told of its calls, once it has ended. */
async function results({ services }: Started, window: Window, sessionId: string) {
  // One turn can ask more than once, first for permission and then for a city, and it waits for
  // each answer. That is why agreeing is part of the loop.
  await until(async () => {
    await agree(window, sessionId);
    expect(services.chat.isRunning(sessionId)).toBe(false);
  });
  const { messages } = await window.call("sessions.subscribe", { id: sessionId });
  const parts = messages.flatMap((message) => message.parts);
  return parts.flatMap((part) => (part.type === "tool_result" ? [part] : []));
}

const said = (text: string) => ({ content: [{ type: "text", text }] });

test("conversations use an admin’s connectors, after a sign-in where one is needed", async () => {
  const backend = await start("desktop");
  const ada = await backend.person("ada");
  const web = await trialToolServer({ signIn: true });
  const add = (name: string, value: unknown) =>
    ada.call("settings.set", { path: ["mcpServers", name], value });
  await add("files", programConnector());
  await add("web", webConnector(web.url, { auth: "oauth" }));
  expect(await ada.call("mcp.test", { name: "files" })).toMatchObject({ state: "ready" });
  expect(await ada.call("mcp.test", { name: "web" })).toMatchObject({ signIn: "needed" });
  // The fetch plays the person's browser. Once the visit succeeds, the same test call that said a
  // sign-in was needed reports ready.
  const { url } = await ada.call("mcp.signIn", { name: "web" });
  expect((await fetch(web.authorization.visit(url))).status).toBe(200);
  expect(await ada.call("mcp.test", { name: "web" })).toMatchObject({ state: "ready" });

  const use = async (tool: string) => results(backend, ada, await begin(ada, tool));
  expect(await use("mcp__files__say")).toMatchObject([said("Hi.")]);
  expect(await use("mcp__web__picture")).toMatchObject([{ content: [{ type: "image" }] }]);
  expect(await use("mcp__files__fail")).toMatchObject([{ ...said("It broke."), isError: true }]);
  // The ask tool puts a question to the person. The "Bern" from agree has to come back in the
  // tool's own answer, from the web connector and from the program alike.
  expect(await use("mcp__web__ask")).toMatchObject([said("The city is Bern.")]);
  expect(await use("mcp__files__ask")).toMatchObject([said("The city is Bern.")]);

  const logged = async (line: string) => {
    const { lines } = await ada.call("mcp.logs", { name: "files" });
    expect(lines.at(-1)).toContain(line);
  };
  // The stop must land during the call, so the test waits for "Waiting." in the connector's log
  // first. "The call was cancelled." then shows that the stop reached the program.
  const sessionId = await begin(ada, "mcp__files__wait");
  await until(async () => {
    await agree(ada, sessionId);
    await logged("Waiting.");
  });
  await ada.call("chat.stop", { sessionId });
  await until(() => logged("The call was cancelled."));
  expect(await results(backend, ada, sessionId)).toMatchObject([{ isError: true }]);

  // Saving the connector again without OAuth must also drop its stored sign-in.
  await add("web", webConnector(web.url));
  expect(backend.services.secrets.has("mcp-oauth:web")).toBe(false);
  await expect(ada.call("mcp.test", { name: "none" })).rejects.toThrow(
    "There is no connector named none.",
  );
  // On the desktop the personal connectors can't be saved, yet listing them gives an empty list
  // and no error.
  await expect(ada.call("connectors.save", { name: "x", type: "http", url: "x" })).rejects.toThrow(
    "On this computer, add connectors in Settings › Connectors.",
  );
  expect(await ada.call("connectors.list", {})).toEqual([]);
});

test("a connector that a person on a server adds is theirs alone", async () => {
  const backend = await start("web");
  const { services, person, signUp, window } = backend;
  const ada = await person("ada");
  const bobsToken = await signUp("bob");
  const bob = window(bobsToken);
  const userId = services.accounts.authenticate(bobsToken)?.user.id ?? "";
  const { url } = await trialToolServer();
  const heard = { ada: ada.hear("mcp.changed"), bob: bob.hear("mcp.changed") };

  const input = { name: "notes", type: "http", url, headers: { "X-Key": "a-long-key" } } as const;
  const connector = await bob.call("connectors.save", input);
  expect(connector).toMatchObject({ headerKeys: ["X-Key"] });
  // The address belongs to Bob's computer, so the test fails until that computer is linked.
  const away = { state: "error", error: expect.stringMatching(/is on your computer/) };
  expect(await bob.call("connectors.test", connector)).toMatchObject(away);
  // The device lends the address under the connector's id, which is why the connector is saved
  // before the device is attached.
  trialDevice((socket) => services.deviceLinks.attach(userId, "laptop", socket), {
    hello: { services: ["http"] },
    lending: { http: [{ id: connector.id, baseUrl: url }] },
  });
  const own = { name: "notes", state: "ready", personal: true, device: "your computer" };
  await until(() => expect(heard.bob.at(-1)).toMatchObject([own]));
  expect(await bob.call("mcp.status", {})).toMatchObject([own]);
  expect(await results(backend, bob, await begin(bob, "mcp__notes__say"))).toMatchObject([
    said("Hi."),
  ]);

  expect(await ada.call("mcp.status", {})).toEqual([]);
  expect(await ada.call("connectors.list", {})).toEqual([]);
  // Flattened, so notices that carry an empty list would pass too; what mustn't reach Ada is an
  // entry of Bob's.
  expect(heard.ada.flat()).toEqual([]);
  await expect(ada.call("connectors.test", connector)).rejects.toThrow("doesn’t exist");
  // Ada's model names Bob's tool, and the call ends in an error.
  expect(await results(backend, ada, await begin(ada, "mcp__notes__say"))).toMatchObject([
    { isError: true },
  ]);
  // Only the header's name is shown back in headerKeys; its value mustn't be readable in the
  // stored preferences.
  expect(JSON.stringify(services.prefs.get(userId))).not.toContain("a-long-key");
  await ada.call("users.delete", { id: userId });
  expect(services.personalConnectors.current(userId)).toEqual([]);
});

test("a person’s own computer tells which connectors were set up on it", async () => {
  const { services, signUp, window } = await trialBackend({ surface: "web" });
  const token = await signUp("ada");
  const userId = services.accounts.authenticate(token)?.user.id ?? "";
  // The window gives the same device id, laptop, that is attached further down. The import uses it
  // to pick the computer to ask.
  const ada = window(token, { client: { clientKind: "desktop", deviceId: "laptop" } });
  const found = () => ada.call("connectors.import", {});
  // No computer is linked yet, so there is nothing to ask.
  await expect(found()).rejects.toThrow("Import from Claude Code in the desktop app on the");
  const entry = {
    name: "files",
    config: programConnector(),
    secrets: [],
    source: "~/.claude.json",
  };
  // Read at each request, so the same linked device can first answer and later refuse.
  let isAllowed = true;
  trialDevice((socket) => services.deviceLinks.attach(userId, "laptop", socket), {
    hello: { services: ["mcp"] },
    answers: {
      "mcp.import": () => {
        if (isAllowed) return [entry];
        throw new DeviceLinkError("refused", "Open the import there first.");
      },
    },
  });
  await until(async () => expect(await found()).toEqual([entry]));
  isAllowed = false;
  // The device's "refused" reaches the caller as "forbidden".
  await expect(found()).rejects.toMatchObject({ data: { code: "forbidden" } });
  await expect(ada.call("mcp.import", {})).rejects.toThrow("works in the desktop app");
});
