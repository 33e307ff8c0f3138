/*
 * Checks the Ollama service over HTTP: the lines of a reply, what it tells of its models, and the
 * requests it refuses. Each test starts its own server into the shared `server`, which `post` and
 * `chat` read for the address, so they can only be called after that. `chat` lays the given fields
 * over a request that is valid by itself.
 */
import { afterEach, expect, test } from "vitest";
import type { JsonObject } from "./json.ts";
import { type ModelServer, startModelServer } from "./model-server.ts";

let server: ModelServer;
afterEach(() => server.close());

function post(path: string, body: JsonObject): Promise<Response> {
  return fetch(server.url("ollama") + path, { method: "POST", body: JSON.stringify(body) });
}

const hello = { role: "user", content: "Hello" };
const chat = (body: JsonObject = {}) =>
  post("/api/chat", { model: "tiny", stream: true, messages: [hello], ...body });

test("plays a reply as lines of JSON with whole calls", async () => {
  server = await startModelServer({
    rules: [
      {
        reply: [
          { thinking: "Hm" },
          { text: "Hi" },
          { call: "Read", args: { path: "a" }, id: "c1" },
          { usage: { input: 100, output: 5 } },
        ],
      },
    ],
  });
  const lines = (await (await chat()).text()).trim().split("\n");
  // The reason is "stop" even though the reply holds a call, unlike in Chat Completions.
  expect(lines.map((line) => JSON.parse(line))).toMatchObject([
    { message: { thinking: "Hm" }, done: false },
    { message: { content: "Hi" } },
    { message: { tool_calls: [{ id: "c1", function: { arguments: { path: "a" } } }] } },
    { done: true, done_reason: "stop", prompt_eval_count: 100, eval_count: 5 },
  ]);
});

test("shows models, and which are loaded", async () => {
  const models = [{ id: "tiny:latest", vision: true, verbose: { tensors: [] } }];
  server = await startModelServer({ models, rules: [{ reply: [] }] });
  // "tiny" finds "tiny:latest", as a name without a tag means that tag.
  const plain = await (await post("/api/show", { model: "tiny" })).json();
  expect(plain).toMatchObject({ capabilities: ["completion", "tools", "vision"] });
  expect(plain).not.toHaveProperty("tensors");
  const verbose = await (await post("/api/show", { model: "tiny", verbose: true })).json();
  expect(verbose).toHaveProperty("tensors");

  const loaded = async () => (await fetch(`${server.url("ollama")}/api/ps`)).json();
  expect(await loaded()).toMatchObject({ models: [{ name: "tiny:latest" }] });
  // The model counts as loaded from the start. A `keep_alive` of 0 takes it out, and the chat
  // below brings it back, so the order of these steps matters.
  await post("/api/generate", { model: "tiny:latest", keep_alive: 0 });
  expect(await loaded()).toEqual({ models: [] });
  await (await chat()).text();
  expect(await loaded()).toMatchObject({ models: [{ name: "tiny:latest" }] });
});

const calls = (input: unknown) => [{ id: "c1", function: { name: "Read", arguments: input } }];
// In turn: arguments as JSON text where Ollama wants an object, a call without a result, an image
// as a data URL instead of bare base64, and thinking asked of a model not marked for it.
test.each<[problem: string, body: JsonObject]>([
  ["arguments", { messages: [{ role: "assistant", content: "", tool_calls: calls("{}") }] }],
  ["c1", { messages: [{ role: "assistant", content: "", tool_calls: calls({}) }, hello] }],
  ["base64", { messages: [{ ...hello, images: ["data:image/png;base64,AAAA"] }] }],
  ["does not support thinking", { think: true }],
])("refuses what Ollama or its templates refuse: %s", async (problem, body) => {
  server = await startModelServer({ models: [{ id: "tiny" }], rules: [{ reply: [] }] });
  const response = await chat(body);
  expect([response.status, await response.text()]).toEqual([400, expect.stringContaining(problem)]);
});
