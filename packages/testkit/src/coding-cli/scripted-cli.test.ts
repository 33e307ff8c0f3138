/*
 * Runs the installed program as a real child process and judges it by its output, its exit code
 * and what the servers received. Each test gets a fresh folder, a model server with scripted rules
 * and a small tool server. One helper passes flags and input lines to the program and waits for
 * its end. Runs within a test share the configuration folder, so a sign-in or a saved conversation
 * carries over from one to the next.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { afterEach, beforeEach, expect, test } from "vitest";
import { readText } from "../model-server/exchange.ts";
import { asObject, type JsonObject } from "../model-server/json.ts";
import { type ModelServer, startModelServer } from "../model-server/model-server.ts";
import { installScriptedCli, type ScriptedCli } from "./scripted-cli.ts";

let dir: string;
let server: ModelServer;
let cli: ScriptedCli;
let bridge: Server;
/**
 * Not emptied between tests, so look at it from its end.
 */
const bridged: JsonObject[] = [];

beforeEach(async () => {
  dir = mkdtempSync(join(tmpdir(), "scripted-cli-"));
  writeFileSync(join(dir, "system.md"), "Be kind.");
  server = await startModelServer({
    models: [{ id: "claude-opus-4-5", name: "Opus 4.5", thinking: ["low", "high"] }],
    rules: [
      {
        match: { last: "die" },
        reply: [{ text: "Ouch" }, { event: { cliExit: 3, error: "Dead" } }],
      },
      {
        match: { last: "limit" },
        reply: [{ fault: "busy", status: 429, message: "Limit reached" }],
      },
      { match: { last: "file" }, reply: [{ call: "Read", args: { path: "a" }, id: "toolu_1" }] },
      { reply: [{ text: "Done." }] },
    ],
  });
  cli = await installScriptedCli(server, dir);
  // Stands in for the app's tool server. Any request but `tools/call` gets the tool list, even
  // `initialize`, whose result the program doesn't use.
  bridge = createServer(async (request, response) => {
    const { id, method, params } = JSON.parse(await readText(request));
    bridged.push({ method, params });
    // A message without an id is a notification and gets no answer body.
    if (id === undefined) return response.writeHead(202).end();
    const tool = { name: "Read", description: "Reads", inputSchema: { type: "object" } };
    const result =
      method === "tools/call" ? { content: [{ type: "text", text: "found" }] } : { tools: [tool] };
    response.writeHead(200, { "content-type": "text/event-stream" });
    // The comment and the `event:` line come first on purpose of the format: the program has to
    // find the `data:` line among others.
    response.end(`: waiting\n\nevent: message\ndata: ${JSON.stringify({ id, result })}\n\n`);
  });
  // Port 0 lets the system pick a free one, which the test reads back from `address()`.
  await new Promise<void>((resolve) => bridge.listen(0, "127.0.0.1", resolve));
});

afterEach(async () => {
  bridge.close();
  await server.close();
  rmSync(dir, { recursive: true });
});

const streaming = ["-p", "--input-format", "stream-json", "--output-format", "stream-json"];
const basics = [
  ...[...streaming, "--verbose", "--include-partial-messages", "--tools", ""],
  ...["--model", "claude-opus-4-5"],
];

/** Runs the program with these lines as its input until it has ended. */
async function run(args: string[], input: (JsonObject | string)[] = []) {
  // These variables replace the test's own environment instead of adding to it.
  const child = spawn(cli.path, args, {
    env: {
      CLAUDE_CONFIG_DIR: join(dir, "config"),
      CLAUDE_CODE_MCP_TOOL_IDLE_TIMEOUT: "0",
      ENABLE_TOOL_SEARCH: "false",
    },
  });
  // Reading starts before any input is written and is awaited only at the end, so a full error
  // pipe can't hold up the program.
  const errors = readAll(child.stderr);
  for (const line of input)
    child.stdin.write(`${typeof line === "string" ? line : JSON.stringify(line)}\n`);
  // The end of the input is what ends a conversation; without it the program would wait for
  // another line and the run would hang.
  child.stdin.end();
  const lines = await readAll(child.stdout);
  // The child may already have exited when its output ends. A known code is taken first, since a
  // listener added now could miss the event.
  const code = child.exitCode ?? (await new Promise((resolve) => child.once("close", resolve)));
  return { code, lines, parsed: lines.map(parse), errors: (await errors).join("\n") };
}

async function readAll(stream: NodeJS.ReadableStream): Promise<string[]> {
  const lines: string[] = [];
  for await (const line of createInterface({ input: stream })) lines.push(line);
  return lines;
}

/**
 * Plain text, such as the login prompts, becomes an empty object, so `parsed` keeps the same
 * positions as `lines`.
 */
function parse(line: string): JsonObject {
  return line.startsWith("{") ? asObject(JSON.parse(line)) : {};
}

const say = (text: string) => ({
  type: "user",
  message: { role: "user", content: [{ type: "text", text }] },
});

test("runs a lent tool within a turn, and goes on with the conversation later", async () => {
  const { port } = bridge.address() as AddressInfo;
  const url = `http://127.0.0.1:${port}/mcp/token`;
  const lent = JSON.stringify({ mcpServers: { app: { type: "http", url } } });
  const tools = ["--mcp-config", lent, "--allowedTools", "mcp__app"];
  const prompt = ["--system-prompt-file", join(dir, "system.md")];
  const first = await run([...basics, ...tools, ...prompt], [say("Read the file")]);

  expect(first.errors).toBe("");
  expect(first.parsed.map((line) => line.type)).toContain("stream_event");
  expect(first.lines.join()).toContain('"name":"mcp__app__Read"');
  // The call is the last but one: the program sent the handshake's two messages, a list and the
  // call, then listed the tools again before asking the model for its final reply.
  expect(bridged.at(-2)).toEqual({
    method: "tools/call",
    params: {
      ...{ name: "Read", arguments: { path: "a" } },
      _meta: { "claudecode/toolUseId": "toolu_1" },
    },
  });
  // The first line printed is the init line, which carries the session id needed to resume.
  const [start] = first.parsed;
  expect(first.parsed.at(-1)).toMatchObject({ type: "result", is_error: false, result: "Done." });

  await run([...basics, "--resume", String(start?.session_id)], [say("Thanks")]);
  // Four messages were saved by the first run: the request, the reply with the call, the tool's
  // result and "Done."; "Thanks" is the fifth.
  expect(server.asked.at(-1)?.body.messages).toHaveLength(5);
  expect(cli.starts()[0]).toMatchObject({ env: { CLAUDE_CONFIG_DIR: join(dir, "config") } });
  expect(cli.inputs()).toEqual([say("Read the file"), say("Thanks")]);
  server.assertClean();
});

test("fails, dies and refuses options like the real program", async () => {
  const limited = await run(basics, [say("limit")]).then(({ parsed }) => parsed);
  // Only the end is compared, because the init line comes before these two.
  expect(limited.slice(-2)).toMatchObject([
    { type: "assistant", error: "rate_limit" },
    { type: "result", is_error: true, result: "Limit reached" },
  ]);
  expect(await run(basics, [say("die")])).toMatchObject({ code: 3, errors: "Dead" });
  expect(await run([...basics, "--color"])).toMatchObject({ code: 1 });
  // The folder is new for this test, so no conversation is saved under that id.
  expect(await run([...basics, "--resume", "none"])).toMatchObject({ code: 1 });
});

test("signs in with a code, tells who is signed in, and lists its models", async () => {
  // Signs out explicitly, so what follows doesn't depend on the state in which the program was
  // installed.
  await run(["auth", "logout"]);
  expect((await run(["auth", "status", "--json"])).parsed).toMatchObject([{ loggedIn: false }]);
  // A signed-out turn still ends with a result line, and its text points to the login.
  const refused = await run(basics, [say("Hello")]);
  expect(refused.parsed.at(-1)).toMatchObject({ result: expect.stringContaining("/login") });
  expect(await run(["auth", "login", "--claudeai"], ["wrong"])).toMatchObject({ code: 1 });
  const login = await run(["auth", "login", "--claudeai"], ["good"]);
  expect(login.lines.join()).toContain("https://claude.ai/oauth/authorize?");
  expect((await run(["auth", "status", "--json"])).parsed).toMatchObject([{ loggedIn: true }]);

  const initialize = {
    type: "control_request",
    request_id: "r",
    request: { subtype: "initialize" },
  };
  // Exactly one line is expected: a control request starts no turn, so no init line is printed.
  expect((await run(basics, [initialize])).parsed).toMatchObject([
    { type: "control_response", response: { response: { models: [{ displayName: "Opus 4.5" }] } } },
  ]);
});
