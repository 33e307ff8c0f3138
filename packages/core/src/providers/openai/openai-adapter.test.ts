import type { ModelServer, ModelServerOptions } from "@velmora/testkit/model-server/model-server";
import type { Step } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { ReplyParts } from "../../agent/turn/reply-parts.ts";
import { madeMessage } from "../../sessions/made-message.ts";
import type { ChatRequest } from "../model-adapter.ts";
import { chatRequest, eventsOf, provider, readTool, trialDeps } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { createOpenAIAdapter } from "./openai-adapter.ts";

let server: ModelServer;

async function start(options: ModelServerOptions | Step[] = [{ text: "Hi" }]) {
  server = await trialServer(options);
  const instance = provider("openai", "https://api.openai.com", { apiKey: "the-key" });
  return createOpenAIAdapter(instance, { ...trialDeps, fetch: server.fetch });
}

const reasoning = (encrypted_content: string) => ({
  type: "reasoning",
  summary: [],
  encrypted_content,
});

test("thinking, text, calls and usage arrive whole, one byte at a time", async () => {
  const late = { id: "late", type: "function_call", call_id: "c", name: "Read", arguments: "{}" };
  const adapter = await start([
    { fault: "one-byte" },
    { thinking: "Hm… 🤔\n\nYes.\n\nNo.", signature: "sealed", pieces: 2 },
    { thinking: "Well." },
    { fault: "broken-json" },
    { text: "Grüße 🌍\r\n" },
    { call: "Read", args: { path: "ä.md" }, id: "a", pieces: 3 },
    { call: "Read", id: null },
    { event: { type: "response.output_item.done", item: late } },
    { event: { type: "response.output_item.done", item: { ...late, id: "another id" } } },
    { usage: { input: 190, output: 12, cached: 100, written: 50, reasoning: 4 } },
  ]);
  const made = expect.stringMatching(/^call_/);
  const replayed = (encrypted_content: unknown) => ({
    type: "thinking_replay",
    data: expect.objectContaining({ type: "reasoning", encrypted_content }),
  });
  const asked = chatRequest({ tools: [readTool], effort: "high" });
  expect(await eventsOf(adapter.stream(asked))).toEqual([
    { type: "thinking", delta: "Hm… 🤔\n\nYes.\n\nNo." },
    replayed("sealed"),
    { type: "thinking", delta: "Well." },
    replayed(expect.any(String)),
    { type: "text", delta: "Grüße 🌍\r\n" },
    { type: "tool_call_start", id: "a", name: "Read" },
    { type: "tool_call_delta", id: "a", json: '{"path":"ä.md"}' },
    { type: "tool_call_end", id: "a", input: { path: "ä.md" } },
    { type: "tool_call_start", id: made, name: "Read" },
    { type: "tool_call_end", id: made, input: {} },
    { type: "tool_call_start", id: "c", name: "Read" },
    { type: "tool_call_end", id: "c", input: {} },
    {
      type: "usage",
      usage: { input: 40, output: 12, cacheRead: 100, cacheWrite: 50, reasoning: 4 },
    },
    { type: "finish", reason: "tool_use" },
  ]);
  server.assertClean();
});

test.each<[string, Step[], object]>([
  ["the limit", [{ text: "And so" }, { end: "length" }], { reason: "max_tokens" }],
  ["a filter", [{ text: "I" }, { end: "refusal" }], { reason: "refusal" }],
  ["a refusal", [{ text: "No.", refusal: true }], { reason: "refusal" }],
  ["a close", [{ text: "I" }, { fault: "close" }], { error: { code: "stream_truncated" } }],
  [
    "an error on the way",
    [{ text: "I" }, { fault: "too-long" }],
    { error: { code: "context_overflow" } },
  ],
  [
    "an error with a status",
    [{ event: { type: "error", error: { status: 429, message: "Slow down" } } }],
    { error: { code: "provider_busy", message: expect.stringMatching(/Slow down/) } },
  ],
  ["a refused request", [{ fault: "bad-key" }], { error: { code: "provider_auth" } }],
  [
    "a web page",
    [{ fault: "error", status: 200, body: "<html>Sign in</html>" }],
    { error: { message: expect.stringContaining("check the base URL"), retryable: false } },
  ],
])("a reply is ended by %s", async (_, steps, end) => {
  const events = await eventsOf((await start(steps)).stream(chatRequest()));
  expect(events.at(-1)).toMatchObject({ type: "finish", ...end });
});

test("a conversation that other models began is sent as the service takes it", async () => {
  const adapter = await start();
  const thought = (provider: string, sealed: string) =>
    ({ type: "thinking", text: "Hm", provider, replay: reasoning(sealed) }) as const;
  const image = { type: "image", mime: "image/png", blob: "pixels" } as const;
  const file = (name: string, mime: string) =>
    ({ type: "document", name, mime, blob: name }) as const;
  const text = (words: string) => ({ type: "text", text: words }) as const;
  const foreignId = `functions.Read:${"0".repeat(60)}`;
  const messages = [
    madeMessage("user", ["Look", file("a.pdf", "application/pdf"), file("b.csv", "text/csv")]),
    madeMessage("assistant", [thought("openai", "1")]),
    // Reasoning that the service didn't hand out.
    madeMessage("assistant", [thought("openai", ""), "Hm"]),
    madeMessage("assistant", [
      thought("anthropic", "2"),
      thought("openai", "3"),
      "",
      "One",
      "Two",
      { type: "tool_call", id: foreignId, name: "files.Read", input: 1 },
      { type: "tool_call", id: "toolu_1", name: "", input: { path: "a" } },
      thought("openai", "4"),
    ]),
    madeMessage("tool", [
      { type: "tool_result", callId: foreignId, content: [text("Here"), image] },
      { type: "tool_result", callId: "toolu_1", content: [text("")], isError: true },
      "Go on",
    ]),
  ];
  await eventsOf(adapter.stream(chatRequest({ messages })));
  const call_id = expect.stringMatching(/^call_[\da-f]{24}$/);
  const sentImage = { type: "input_image", image_url: `data:image/png;base64,${btoa("pixels")}` };
  const input = (words: string) => ({ type: "input_text", text: words });
  const said = (words: string) => ({
    type: "message",
    role: "assistant",
    content: [{ type: "output_text", text: words }],
  });
  expect(server.asked[0]?.body.input).toEqual([
    {
      type: "message",
      role: "user",
      content: [
        input("Look"),
        {
          type: "input_file",
          filename: "a.pdf",
          file_data: `data:application/pdf;base64,${btoa("a.pdf")}`,
        },
        input('<document name="b.csv">\nb.csv\n</document>'),
      ],
    },
    said("Hm"),
    reasoning("3"),
    said("One"),
    said("Two"),
    { type: "function_call", call_id, name: "files_Read", arguments: "{}" },
    { type: "function_call", call_id: "toolu_1", name: "unknown", arguments: '{"path":"a"}' },
    { type: "function_call_output", call_id, output: [input("Here"), sentImage] },
    { type: "function_call_output", call_id: "toolu_1", output: "Error: " },
    { type: "message", role: "user", content: [input("Go on")] },
  ]);
  server.assertClean();
});

test.each([
  "The encrypted content for item rs_1 could not be verified.",
  "Reasoning input items can only be provided to a reasoning or computer use model.",
])("reasoning that is refused is left out: %s", async (message) => {
  const adapter = await start({
    rules: [
      { match: { use: 1 }, reply: [{ fault: "error", status: 400, message }] },
      { reply: [{ text: "Hi" }] },
    ],
  });
  const thought = {
    type: "thinking",
    text: "",
    provider: "openai",
    replay: reasoning("1"),
  } as const;
  const messages = [
    madeMessage("user", "Hi"),
    madeMessage("assistant", [thought, "Yes?"]),
    madeMessage("user", "Go on"),
  ];
  const events = await eventsOf(adapter.stream(chatRequest({ messages })));
  expect(events.at(-1)).toEqual({ type: "finish", reason: "end" });
  const types = server.asked.map(({ body }) => JSON.stringify(body.input).match(/reasoning/g));
  expect(types).toEqual([["reasoning"], null]);
});

test("a remark stays apart from the answer, also when both go back", async () => {
  const adapter = await start([
    { text: "Let me see.", phase: "commentary" },
    { text: "Four.", phase: "final_answer" },
  ]);
  const parts = new ReplyParts("m", adapter.type, [], () => {});
  for await (const event of adapter.stream(chatRequest())) {
    if (event.type === "text" || event.type === "thinking_replay") parts.add(event);
  }
  const messages = [madeMessage("assistant", parts.copy()), madeMessage("user", "Thanks")];
  await eventsOf(adapter.stream(chatRequest({ messages })));
  const said = (phase: string, text: string) => ({
    ...{ type: "message", role: "assistant", phase },
    content: [{ type: "output_text", text }],
  });
  expect(server.asked[1]?.body.input).toEqual([
    said("commentary", "Let me see."),
    said("final_answer", "Four."),
    expect.objectContaining({ role: "user" }),
  ]);
  server.assertClean();
});

const reasons = (effort: string) => ({
  include: ["reasoning.encrypted_content"],
  reasoning: { effort, summary: "auto" },
});
const sentTool = {
  type: "function",
  name: "Read",
  description: readTool.description,
  parameters: readTool.inputSchema,
  strict: false,
};

test.each<[string, Partial<ChatRequest>, object]>([
  ["gpt-4o", { temperature: 0.5, effort: "high" }, { temperature: 0.5 }],
  ["gpt-5.5", { temperature: 0.5 }, { include: ["reasoning.encrypted_content"] }],
  ["gpt-5", { effort: "ultracode" }, reasons("high")],
  ["gpt-next", { effort: "max", temperature: 0.5 }, reasons("xhigh")],
  ["gpt-6.3-astra", { effort: "max" }, reasons("max")],
  ["gpt-5.5", { effort: "max" }, reasons("xhigh")],
  ["gpt-next", { temperature: 0.5 }, {}],
  [
    "gpt-4o",
    { system: [{ text: "Be kind." }, { text: "" }, { text: "Hurry.", cache: true }] },
    { instructions: "Be kind.\n\nHurry." },
  ],
  ["gpt-4o", { tools: [readTool], toolChoice: "none" }, { tools: [sentTool], tool_choice: "none" }],
  [
    "gpt-4o",
    { tools: [readTool], toolChoice: { name: "Read" } },
    { tools: [sentTool], tool_choice: { type: "function", name: "Read" } },
  ],
])("%s is asked for what it can do: %j", async (model, asked, sent) => {
  const adapter = await start();
  await eventsOf(adapter.stream(chatRequest({ model, ...asked })));
  expect(server.asked[0]?.body).toEqual({
    model,
    input: [{ type: "message", role: "user", content: [{ type: "input_text", text: "Hello" }] }],
    stream: true,
    store: false,
    max_output_tokens: 1000,
    ...sent,
  });
  server.assertClean();
});

test("only chat models are listed", async () => {
  const ids = ["o3", "gpt-next", "gpt-realtime", "text-embedding-3", "gpt-4o", "chatgpt-image-2"];
  const adapter = await start({ models: ids.map((id) => ({ id })) });
  const models = await adapter.listModels();
  expect(models.map(({ modelId, source }) => [modelId, source])).toEqual([
    ["gpt-4o", "catalog"],
    ["gpt-next", "default"],
    ["o3", "catalog"],
  ]);
  expect(models[1]).toMatchObject({ displayName: "gpt-next", maxOutput: 16_384, tier: "full" });
  expect(await adapter.health()).toMatchObject({ ok: true });
});
