/*
 * Sends bodies to a model server at the path of the Messages API and checks both outcomes: a
 * request that is taken streams back the events of its script, and a refused one gets status 400
 * with a telling text. `ask` starts a server and leaves it in `server`, which the hook closes
 * after each test. A second `ask` in one test would replace the first server before it is closed.
 */
import { afterEach, expect, test } from "vitest";
import type { JsonObject } from "./json.ts";
import { type ModelServer, startModelServer } from "./model-server.ts";
import type { Step } from "./script.ts";

let server: ModelServer;
afterEach(() => server.close());

const say = (text: string) => ({ role: "user", content: [{ type: "text", text }] });
const use = (id: string) => ({ type: "tool_use", id, name: "Read", input: {} });
const result = (id: string) => ({ type: "tool_result", tool_use_id: id, content: "ok" });
const assistant = (...content: JsonObject[]) => ({ role: "assistant", content });
const user = (...content: JsonObject[]) => ({ role: "user", content });

async function ask(
  body: JsonObject,
  reply: Step[] = [],
): Promise<{ status: number; text: string }> {
  server = await startModelServer({ rules: [{ reply }] });
  // Fields of `body` replace the defaults, also `messages`, as `whole` is spread after the
  // greeting below. So a row of the table names only what its case needs.
  const whole = { model: "claude-opus-4-5", max_tokens: 9000, stream: true, ...body };
  const response = await server.fetch("https://api.anthropic.com/v1/messages", {
    method: "POST",
    headers: { "x-api-key": "key", "anthropic-version": "2023-06-01" },
    body: JSON.stringify({ messages: [say("Hello")], ...whole }),
  });
  return { status: response.status, text: await response.text() };
}

test("plays each step as a content block", async () => {
  const { text } = await ask({}, [
    { thinking: "Hm", signature: "signed" },
    { thinking: "secret", redacted: true },
    { text: "Hi" },
    { call: "Read", args: { a: 1 }, id: "toolu_1" },
    { usage: { input: 50, cached: 20, output: 7 } },
  ]);
  const events = [...text.matchAll(/^data: (.*)$/gm)].map((match) => JSON.parse(match[1] ?? ""));
  // A delta is named by its own type and the start of a block by the block's type. The rest go by
  // the event's type, also `message_delta`, whose delta has none.
  const summary = events.map(
    (event) => event.delta?.type ?? event.content_block?.type ?? event.type,
  );
  const stop = "content_block_stop";
  expect(summary).toEqual([
    ...["message_start", "ping", "thinking", "thinking_delta", "signature_delta", stop],
    ...["redacted_thinking", stop, "text", "text_delta", stop],
    ...["tool_use", "input_json_delta", "input_json_delta", "input_json_delta", stop],
    ...["message_delta", "message_stop"],
  ]);
  // The script's `input` takes in the cached tokens: 50 less 20 gives 30 `input_tokens`.
  expect(events.at(-2)).toMatchObject({
    delta: { stop_reason: "tool_use" },
    usage: { input_tokens: 30, cache_read_input_tokens: 20, output_tokens: 7 },
  });
});

const mark = { cache_control: { type: "ephemeral" } };
const marked = { type: "text", text: "a", ...mark };
const thinking = { type: "thinking", thinking: "Hm", signature: "signed" };
const budget = { type: "enabled", budget_tokens: 2000 };
/**
 * A call and its result without any thinking, which is refused once thinking has a budget.
 */
const step = [say("Go"), assistant(use("a")), user(result("a"))];
const schema = { type: "object", anyOf: [] };

// Each row has a part of the expected error and the fields that cause it. The default model
// matters: 4.5 is too old for adaptive thinking, so that row needs no model, while the temperature
// row has to name 4.7.
test.each<[problem: string, body: JsonObject]>([
  ["non-empty", { messages: [say("")] }],
  ["non-whitespace", { messages: [say(" \n")] }],
  [
    "immediately after: b",
    { messages: [say("Go"), assistant(use("a"), use("b")), user(result("a"))] },
  ],
  ["immediately after: a", { messages: [say("Go"), assistant(use("a"))] }],
  [
    "immediately after: a",
    { messages: [say("Go"), assistant(use("a")), user(marked, result("a"))] },
  ],
  ["unexpected", { messages: [user(result("a"))] }],
  ["input", { messages: [say("Go"), assistant({ ...use("a"), input: "{}" })] }],
  ["Found 5", { messages: [user(marked, marked, marked, marked, marked)] }],
  ["cache_control", { messages: [say("Go"), assistant({ ...thinking, ...mark })] }],
  ["must start with a thinking block", { thinking: budget, messages: step }],
  ["greater than", { thinking: budget, max_tokens: 2000 }],
  ["adaptive", { thinking: { type: "adaptive" } }],
  ["deprecated", { model: "claude-opus-4-7", temperature: 0.5 }],
  ["top level", { tools: [{ name: "Read", input_schema: schema }] }],
  ["store", { store: false }],
])("refuses what the real API refuses: %s", async (problem, body) => {
  const { status, text } = await ask(body);
  expect([status, text]).toEqual([400, expect.stringContaining(problem)]);
});

test("takes thinking at the beginning of a turn of several steps", async () => {
  // The second reply starts with a call, yet this passes: the walk back goes over both results to
  // the first reply, which starts with thinking. The text behind the last result doesn't begin a
  // new turn.
  const messages = [
    ...[say("Go"), assistant(thinking, use("a")), user(result("a"))],
    ...[assistant(use("b")), user(result("b"), marked)],
  ];
  expect((await ask({ thinking: budget, messages })).text).toContain("message_stop");
});
