// biome-ignore-all lint/suspicious/noTemplateCurlyInString: references look like that.

import { createHash } from "node:crypto";
import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { McpServerConfig } from "@velmora/protocol/mcp";
import { PICTURE } from "@velmora/testkit/tool-server/scripted-tools";
import { expect, onTestFinished, test, vi } from "vitest";
import { callTool } from "../tools/trial-call.ts";
import {
  programConnector,
  trialConnectors,
  trialToolServer,
  webConnector,
} from "./trial-connectors.ts";

/**
 * Waits in real time, apart from the trial clock that the tests move by hand.
 */
const until = (check: () => void) => vi.waitFor(check, { timeout: 5000, interval: 5 });
const text = (said: string) => ({ content: [{ type: "text", text: said }] });

// Runs the same conversation over each kind of connection. `era` is the protocol that both sides
// should settle on.
test.each([
  ["a program", undefined, "modern"],
  ["an old program", "old", "legacy"],
  ["a program that ends when it is asked in a newer way", "ends", "legacy"],
  ["a server", "new", "modern"],
  ["a server with sessions", "sessions", "legacy"],
  ["a server that only knows events", "sse", "legacy"],
] as const)("%s offers its tools, and asks the person during a call", async (_, kind, era) => {
  const isProgram = kind === undefined || kind === "old" || kind === "ends";
  const config = isProgram
    ? programConnector({}, ...(kind ? [kind] : []))
    : webConnector((await trialToolServer({ speaks: kind })).url);
  // Only a program that stays silent has to be waited for.
  const timing = kind === "old" ? { probeTimeoutMs: 300 } : {};
  const { manager, asked, person } = trialConnectors({ made: config }, timing);
  person.answer = async () => ({ action: "accept", content: { city: "Bern" } });

  // Asking for the status starts the connection, so it is under way at once and has no tools yet.
  expect(manager.status()).toMatchObject([{ name: "made", state: "connecting", tools: [] }]);
  const tools = await manager.tools([]);
  const say = { name: "say", description: "Says it back.", readOnly: true, enabled: true };
  const status = { name: "made", type: config.type, state: "ready", protocolEra: era };
  // `tools` has waited for the connection, so `current`, which starts nothing, finds it ready.
  expect(manager.current()).toMatchObject([{ ...status, tools: expect.arrayContaining([say]) }]);

  expect(await callTool(tools, "mcp__made__say", { text: "Hi." })).toEqual(text("Hi."));
  expect(await callTool(tools, "mcp__made__ask")).toEqual(text("The city is Bern."));
  const { request } = asked[0] ?? {};
  expect(request).toMatchObject({ callId: "call", server: "made", message: "Which city?" });
  expect(request?.requestedSchema).toMatchObject({ properties: { city: { type: "string" } } });
  // This question sends the person to a page instead of asking for fields, so the request carries
  // an address.
  expect(await callTool(tools, "mcp__made__open")).toEqual(text("It was accept."));
  expect(asked[1]).toMatchObject({ request: { url: "https://example.org/agree" } });
});

// The caller sees one call with one result: the agreement is asked for in between, and the call
// repeated without the model's help.
test("a call that needs a page first is made again once the person agrees", async () => {
  const { url } = await trialToolServer({ speaks: "sessions" });
  const { manager, asked, person } = trialConnectors({ web: webConnector(url) });
  const tools = await manager.tools([]);
  expect(tools.map(({ name }) => name)).not.toContain("mcp__web__task");
  person.answer = async () => ({ action: "accept" });
  expect(await callTool(tools, "mcp__web__agree")).toEqual(text("Agreed."));
  const page = { message: "Agree first.", url: "https://example.org/terms" };
  expect(asked).toMatchObject([{ request: page }]);

  // A second manager has its own connection and person, so the consent given above doesn't count
  // here.
  const { manager: other, person: wary } = trialConnectors({ web: webConnector(url) });
  wary.answer = async () => ({ action: "decline" });
  expect(await callTool(await other.tools([]), "mcp__web__agree")).toMatchObject({ isError: true });
});

test("a program that writes without end is cut off", async () => {
  // `yes` prints lines without a pause and soon passes the 5,000 a second that `FloodWatch`
  // allows.
  const endless = programConnector({ command: "yes", args: [] });
  const { manager } = trialConnectors({ endless });
  const error = "It writes without end, and was cut off.";
  expect(await manager.test("endless")).toMatchObject({ state: "error", error });
});

test("a call gives a picture or a failure, and can be stopped", async () => {
  const { url } = await trialToolServer();
  const { manager } = trialConnectors({ web: webConnector(url) });
  const tools = await manager.tools([]);
  // A picture is handed on by the SHA-256 of its decoded bytes, not as base64.
  const blob = createHash("sha256").update(Buffer.from(PICTURE, "base64")).digest("hex");
  expect(await callTool(tools, "mcp__web__picture")).toEqual({
    content: [{ type: "image", mime: "image/png", blob }],
  });
  expect(await callTool(tools, "mcp__web__fail")).toEqual({ ...text("It broke."), isError: true });
  const stop = new AbortController();
  const waiting = callTool(tools, "mcp__web__wait", {}, { signal: stop.signal });
  stop.abort();
  expect(await waiting).toEqual({ ...text("The call was cancelled."), isError: true });
  // Neither a failed nor a stopped call may cost the connection.
  expect(manager.current()).toMatchObject([{ state: "ready" }]);
});

// The minute measures the tool's own work, so the time a person takes to answer must not use it
// up.
test("a call ends after a minute, which starts anew once the person has answered", async () => {
  const { url } = await trialToolServer();
  const { manager, clock, person, asked } = trialConnectors({ web: webConnector(url) });
  const tools = await manager.tools([]);
  const answer = Promise.withResolvers<{ action: "decline" }>();
  person.answer = () => answer.promise;
  const asking = callTool(tools, "mcp__web__ask");
  // The hour may pass only once the question is open; before that it would count against the call.
  await until(() => expect(asked).toHaveLength(1));
  clock.pass(3_600_000);
  answer.resolve({ action: "decline" });
  expect(await asking).toEqual(text("No city."));

  const waiting = callTool(tools, "mcp__web__wait");
  // 59,999 and 1 make exactly the 60 seconds of the limit. `setImmediate` lets pending work run
  // between the two steps.
  clock.pass(59_999);
  await new Promise(setImmediate);
  clock.pass(1);
  expect(await waiting).toEqual({
    ...text("The tool did not finish within 60 seconds and was cancelled."),
    isError: true,
  });
});

// With two calls open, nothing tells which one the question belongs to. It is declined without
// showing it to the person, so `asked` stays empty.
test("a question that could belong to two calls of an old program is declined", async () => {
  const options = { probeTimeoutMs: 300 };
  const { manager, asked } = trialConnectors({ old: programConnector({}, "old") }, options);
  const tools = await manager.tools([]);
  const stop = new AbortController();
  const waiting = callTool(tools, "mcp__old__wait", {}, { signal: stop.signal });
  expect(await callTool(tools, "mcp__old__ask")).toEqual(text("No city."));
  expect(asked).toEqual([]);
  // Ends the call that was left waiting, so that it doesn't outlast the test.
  stop.abort();
  await waiting;
});

// Goes through the three outcomes of `sync`: an entry is kept with other tools, replaced by a new
// one, or removed.
test("only a change of the switched-off tools keeps the connection", async () => {
  const server = await trialToolServer();
  const { manager, servers } = trialConnectors({
    web: webConnector(server.url),
    idle: webConnector(server.url),
  });
  // Leaves `idle` out, so `web` alone is connected and the two can be compared below.
  await manager.tools(["idle"]);
  const requests = server.asked.length;
  const change = (name: string, given: object) => {
    const { url = "" } = servers[name] ?? {};
    // Replaced, not changed in place: `sync` compares the old configuration with the new one, and
    // an object shared by both would show no difference.
    servers[name] = webConnector(url, given);
    manager.sync();
  };
  change("web", { disabledTools: ["say"] });
  const offered = await manager.tools(["idle"]);
  expect(offered.map(({ name }) => name)).not.toContain("mcp__web__say");
  // Switching a tool off works on the list already fetched, so the server hears nothing of it.
  expect(server.asked).toHaveLength(requests);

  const told: unknown[] = [];
  manager.onStatus(() => told.push(manager.current().map(({ state }) => state)));
  // Other headers need a new connection. `web` was ready and is connected again at once, while
  // `idle` waits until somebody needs it.
  change("web", { headers: { "X-Team": "blue" } });
  change("idle", { headers: { "X-Team": "blue" } });
  // An entry that hasn't been tried yet is also shown as `connecting`.
  await until(() => expect(told.at(-1)).toEqual(["ready", "connecting"]));
  const teams = server.asked.slice(requests).map(({ headers }) => headers.get("x-team"));
  expect(new Set(teams)).toEqual(new Set(["blue"]));
  // The empty log proves that `idle` made no attempt.
  expect(manager.logs("idle")).toEqual([]);
  delete servers.web;
  manager.sync();
  // A removed connector has no log to show, hence null; one that is configured but has said
  // nothing gives an empty list.
  expect([manager.current().length, manager.logs("web")]).toEqual([1, null]);
});

// 404 and 405 can mean that the server doesn't know the newer way of posting messages. The other
// statuses are treated as real refusals or failures, for which another transport is no help.
test.each([
  [404, true],
  [405, true],
  [401, false],
  [403, false],
  [500, false],
])("after the status %i the oldest way is tried: %s", async (status, isTried) => {
  const server = await trialToolServer();
  server.status = status;
  const { manager } = trialConnectors({ web: webConnector(server.url) });
  expect(await manager.test("web")).toMatchObject({ state: "error" });
  // The older transport opens its event stream with a GET, which gives the attempt away.
  expect(server.asked.some(({ method }) => method === "GET")).toBe(isTried);
});

test("a server that only knows events is spoken to so from then on", async () => {
  const server = await trialToolServer({ speaks: "sse" });
  const { manager } = trialConnectors({ web: webConnector(server.url) });
  await manager.test("web");
  const before = server.asked.length;
  await manager.test("web");
  // The first request of the second attempt is already the GET; without the remembered transport,
  // a POST would come first.
  expect(server.asked[before]?.method).toBe("GET");
  expect(manager.logs("web")?.at(-1)).toMatch(/ Connected \(legacy protocol, SSE\), 7 tools\.$/);
});

// Covers three rules: the growing pauses between attempts, the shorter wait when somebody looks at
// the status, and the immediate attempt of `test`.
test("a server that is away is tried less and less often, until somebody asks", async () => {
  const server = await trialToolServer();
  // Kept from a server that is then closed, so that the connection is refused and the same port
  // can be used again later.
  const { port } = server;
  await server.close();
  const { manager, clock } = trialConnectors(
    { web: webConnector(server.url) },
    { unreachable: (host) => `Is ${host} right?` },
  );
  const error = `Can't reach 127.0.0.1:${port}: nothing answers there (connection refused). Is 127.0.0.1 right?`;
  expect(await manager.test("web")).toMatchObject({ state: "error", error });
  const attempts = () => manager.logs("web")?.length;
  // Real time in which an attempt made too early would show up in the log.
  const idle = () => new Promise((resolve) => setTimeout(resolve, 30));
  let done = 1;
  // The pause doubles up to 32 seconds. The next would be 64 but is held at 60, and stays there.
  for (const seconds of [1, 2, 4, 8, 16, 32, 60, 60]) {
    // One millisecond short of the pause nothing may happen; the next one starts the attempt. Each
    // attempt adds one line to the log, which is how they are counted.
    clock.pass(seconds * 1000 - 1);
    await idle();
    // `seconds` stands on both sides so that a failure shows which pause was wrong.
    expect([seconds, attempts()]).toEqual([seconds, done]);
    clock.pass(1);
    done += 1;
    await until(() => expect(attempts()).toBe(done));
  }
  // Somebody who asks for the status doesn't have to wait out the 60 seconds: from 5,000
  // milliseconds after the failure, `status` starts an attempt itself.
  clock.pass(4999);
  expect(manager.status()).toMatchObject([{ state: "error" }]);
  clock.pass(1);
  expect(manager.status()).toMatchObject([{ state: "connecting" }]);
  await until(() => expect(attempts()).toBe(done + 1));

  const back = await trialToolServer({ port });
  // `test` connects at once, whatever pause is still running.
  await manager.test("web");
  expect(manager.current()).toMatchObject([{ state: "ready" }]);
  // Fetched while the server is there and used after it has gone, as in a turn that is under way.
  // The call then gives the reason as its result instead of throwing.
  const tools = await manager.tools([]);
  await back.close();
  await until(() => expect(manager.current()).toMatchObject([{ state: "error" }]));
  expect(manager.logs("web")?.at(-1)).toMatch(/ The server ended the connection\.$/);
  expect(await callTool(tools, "mcp__web__say")).toEqual({
    ...text("The web connector is not connected: The server ended the connection."),
    isError: true,
  });
});

test("tools whose names collide are one, and a long description is cut", async () => {
  const server = await trialToolServer();
  // `a.b` and `a_b` get the same name for the model, and so do the two long ones, which differ in
  // their last character alone.
  server.more.push("a.b", "a_b", `${"x".repeat(60)}1`, `${"x".repeat(60)}2`);
  const { manager } = trialConnectors({
    web: webConnector(server.url),
    web2: webConnector(server.url, { disabledTools: ["ask"] }),
  });
  const tools = await manager.tools([]);
  const names = tools.map(({ name }) => name);
  expect(new Set(names).size).toBe(names.length);
  // Seven tools of the trial server, and one for each colliding pair.
  expect(names.filter((name) => name.startsWith("mcp__web__"))).toHaveLength(7 + 2);
  expect(names).not.toContain("mcp__web2__ask");
  const described = tools.find(({ name }) => name === "mcp__web__a_b")?.description;
  // The first of a pair wins, so the text is that of `a.b`. Repeated 700 times it has 2,100
  // characters, is cut to 2,048 and gets an ellipsis.
  expect(described).toBe(`${"a.b".repeat(700).slice(0, 2048)}…`);

  server.more.push("later");
  // The server announces the change, and the list is fetched anew without another connection being
  // asked for.
  server.toolsChanged();
  const listed = () => manager.current()[0]?.tools.map(({ name }) => name);
  await until(() => expect(listed()).toContain("later"));
});

// Covers a stored secret, a variable with a default, and references that lead nowhere.
test("what a configuration refers to is filled in, and stays out of the log", async () => {
  const program = programConnector({
    env: { KEY: "${secret:key}", TEAM: "${TEAM:-blue}" },
  });
  const missing = programConnector({ env: { KEY: "${secret:gone}", OTHER: "${NONE}" } });
  const { manager, secrets, logged } = trialConnectors({ program, missing });
  secrets.set("key", "a-long-key");
  const tools = await manager.tools([]);
  const { content } = await callTool(tools, "mcp__program__environment");
  const [part] = content;
  const env = JSON.parse(part?.type === "text" ? part.text : "");
  // The program sends its environment back as a result, and the key is masked there as well.
  // `TEAM` isn't set, so the part after `:-` is used.
  expect(env).toMatchObject({ KEY: "••••", TEAM: "blue" });
  // Vitest sets this variable in its own process. Its absence shows that a program doesn't inherit
  // the whole environment.
  expect(env).not.toHaveProperty("VITEST");
  expect(logged).toContain("mcp program: Started with the key ••••.");
  // All that is missing is named in one message, so a person needn't find the gaps one by one.
  const error = 'Missing the secret "gone", the environment variable NONE.';
  expect(manager.current()[1]).toMatchObject({ state: "error", error });
});

// A server knows the key it is sent and could repeat it in a description, which both the model and
// the settings page would read.
test("a server can’t show its key to those who read of its tools", async () => {
  const server = await trialToolServer();
  // Its description repeats the name.
  server.more.push("a-long-key");
  const headers = { Authorization: "Bearer a-long-key" };
  const { manager } = trialConnectors({ web: webConnector(server.url, { headers }) });
  const described = (await manager.tools([])).map(({ description }) => description);
  // Nothing but dots may be left. Masking has to come before the cut: a key cut in half no longer
  // matches the whole value, and its beginning would stay readable.
  expect(described.at(-1)).toMatch(/^•+…?$/);
  const shown = manager.current()[0]?.tools.map(({ description }) => description);
  expect(shown?.at(-1)).toMatch(/^•+$/);
});

// On the `web` surface a connector that starts a program is refused with a reason. One that is
// switched off stays `disabled` even when it is tested.
test("a server runs no programs", async () => {
  const { manager } = trialConnectors({ program: programConnector() }, { surface: "web" });
  const refused = { state: "error", error: expect.stringMatching(/^This server runs a program/) };
  expect(await manager.test("program")).toMatchObject(refused);
  const off = McpServerConfig.parse({ command: "x", enabled: false });
  const { manager: other } = trialConnectors({ off });
  expect(await other.test("off")).toMatchObject({ state: "disabled" });
});

test("a connector that never answers holds up one turn, not every one", async () => {
  // Accepts connections but never writes a byte, so an attempt neither succeeds nor fails by
  // itself.
  const silent = createServer().listen(0, "127.0.0.1");
  onTestFinished(() => void silent.close());
  await once(silent, "listening");
  const { port } = silent.address() as AddressInfo;
  const { manager, clock } = trialConnectors({ silent: webConnector(`http://127.0.0.1:${port}`) });
  const first = vi.fn();
  const waiting = manager.tools([]).then(first);
  // Gives a turn that doesn't wait the chance to finish, which the next line would notice.
  await new Promise(setImmediate);
  expect(first).not.toHaveBeenCalled();
  // The ten seconds that a turn grants to connectors still on their way.
  clock.pass(10_000);
  await waiting;
  // The clock stands still here, so this would hang if the second turn waited as well. The manager
  // has noted that this connector was waited for in vain.
  expect(await manager.tools([])).toEqual([]);
});
