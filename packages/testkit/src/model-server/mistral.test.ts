/*
 * Checks the scripted Mistral service from outside, through the server's own fetch and the public
 * address. Each test calls `ask`, which starts a fresh server, sends one streamed request and
 * returns the raw status and text.
 */
import { afterEach, expect, test } from "vitest";
import type { JsonObject } from "./json.ts";
import { type ModelServer, startModelServer } from "./model-server.ts";

/**
 * Set by `ask` and closed after each test. A second `ask` within one test would overwrite the
 * first server and leave it open.
 */
let server: ModelServer;
afterEach(() => server.close());

const hello = { role: "user", content: "Hello" };

async function ask(body: JsonObject): Promise<{ status: number; text: string }> {
  const reply = [
    { thinking: "Hm", signature: "signed" },
    { call: "Read", args: {} },
  ];
  server = await startModelServer({ rules: [{ reply }] });
  const response = await server.fetch("https://api.mistral.ai/v1/chat/completions", {
    method: "POST",
    headers: { authorization: "Bearer key" },
    body: JSON.stringify({ model: "m", stream: true, messages: [hello], ...body }),
  });
  return { status: response.status, text: await response.text() };
}

test("signs reasoning within the content and gives short call ids", async () => {
  const { text } = await ask({});
  expect(text).toContain('"thinking":[{"type":"text","text":"Hm"}],"signature":"signed"');
  expect(text).toMatch(/"id":"[a-z0-9]{9}"/);
});

const call = { type: "function", function: { name: "Read", arguments: "{}" } };
/**
 * The call and its result share one id, so both messages are valid or invalid together.
 */
const step = (id: string) => [
  { role: "assistant", content: "", tool_calls: [{ ...call, id }] },
  { role: "tool", tool_call_id: id, content: "" },
];
// `call_1234` does have nine characters; it is the underscore that breaks the rule. Each body
// replaces the default fields of `ask`.
test.each<[problem: string, body: JsonObject]>([
  ["length of 9", { messages: [hello, ...step("call_1234")] }],
  ["either content or tool_calls", { messages: [{ role: "assistant", content: "" }, hello] }],
  ["stream_options", { stream_options: { include_usage: true } }],
  ["last role", { messages: [hello, { role: "assistant", content: "Hi" }] }],
])("refuses what Mistral refuses: %s", async (problem, body) => {
  const { status, text } = await ask(body);
  expect([status, text]).toEqual([400, expect.stringContaining(problem)]);
});
