import type { ModelServer, ModelServerOptions } from "@velmora/testkit/model-server/model-server";
import type { Step } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { madeMessage } from "../../sessions/made-message.ts";
import type { ChatRequest } from "../model-adapter.ts";
import { chatRequest, eventsOf, provider, readTool, trialDeps } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { createOpenAICompatibleAdapter } from "./openai-compatible-adapter.ts";

let server: ModelServer;

async function start(options: ModelServerOptions | Step[], baseUrl?: string) {
  server = await trialServer(options);
  const instance = provider("openai-compatible", baseUrl ?? server.url("openai-compatible"), {
    apiKey: "the-key",
    headers: { "X-Title": "Ours" },
  });
  return createOpenAICompatibleAdapter(instance, { ...trialDeps, fetch: server.fetch });
}

const openRouter = "https://openrouter.ai/api/v1";

test("reasoning, text, calls and usage arrive whole, one byte at a time", async () => {
  const adapter = await start([
    { fault: "one-byte" },
    { fault: "comment" },
    { thinking: "Hm… 🤔" },
    { fault: "null-error" },
    { fault: "broken-json" },
    { text: "Grüße 🌍\r\n" },
    { call: "Read", args: { path: "ä.md" }, id: "a", pieces: 3 },
    { call: "Read", id: "b" },
    { usage: { input: 90, output: 12, cached: 50, reasoning: 4 } },
  ]);
  expect(await eventsOf(adapter.stream(chatRequest({ tools: [readTool] })))).toEqual([
    { type: "thinking", delta: "Hm… 🤔" },
    { type: "text", delta: "Grüße 🌍\r\n" },
    { type: "tool_call_start", id: "a", name: "Read" },
    { type: "tool_call_delta", id: "a", json: '{"path":"ä.md"}' },
    { type: "tool_call_start", id: "b", name: "Read" },
    { type: "tool_call_end", id: "a", input: { path: "ä.md" } },
    { type: "tool_call_end", id: "b", input: {} },
    { type: "usage", usage: { input: 40, output: 12, cacheRead: 50, reasoning: 4 } },
    { type: "finish", reason: "tool_use" },
  ]);
  expect(server.asked[0]?.headers.authorization).toBe("Bearer the-key");
  server.assertClean();
});

test("OpenRouter gets its reasoning back as it came, and learns who asks", async () => {
  const adapter = await start(
    [{ thinking: "Let me see", signature: "sig", pieces: 4 }, { text: "Yes" }],
    openRouter,
  );
  const details = [
    {
      type: "reasoning.text",
      format: "anthropic-claude-v1",
      index: 0,
      text: "Let me see",
      signature: "sig",
    },
  ];
  const events = await eventsOf(adapter.stream(chatRequest()));
  expect(events.slice(0, 3)).toEqual([
    { type: "thinking", delta: "Let me see" },
    { type: "text", delta: "Yes" },
    { type: "thinking_replay", data: details },
  ]);

  const thought = { type: "thinking", text: "Let me see", replay: details } as const;
  const history = [
    madeMessage("user", "Hello"),
    madeMessage("assistant", ["Yes", { ...thought, provider: "openai-compatible" }]),
    madeMessage("assistant", [{ ...thought, provider: "mistral" }]),
    madeMessage("user", "And?"),
  ];
  await eventsOf(adapter.stream(chatRequest({ messages: history })));
  expect(server.asked[1]?.body.messages).toEqual([
    { role: "user", content: "Hello" },
    { role: "assistant", content: "Yes", reasoning_details: details },
    { role: "user", content: "And?" },
  ]);
  expect(server.asked[0]?.headers).toMatchObject({
    "http-referer": expect.stringMatching(/^https:/),
    "x-openrouter-title": "Velmora",
    "x-title": "Ours",
  });
});

test("a conversation is sent with the images of tools after all their results", async () => {
  const adapter = await start([{ text: "Nice" }]);
  const image = (blob: string) => ({ type: "image", mime: "image/png", blob }) as const;
  const item = (blob: string) => ({
    type: "image_url",
    image_url: { url: `data:image/png;base64,${btoa(blob)}` },
  });
  const call = (id: string, input: unknown) =>
    ({ type: "tool_call", id, name: "files.Read", input }) as const;
  const messages = [
    madeMessage("user", [
      "Look",
      { type: "document", name: "a.txt", mime: "text/plain", blob: "Words" },
    ]),
    madeMessage("assistant", [call("1", { path: "a" }), call("2", "no object")]),
    madeMessage("tool", [
      {
        type: "tool_result",
        callId: "1",
        content: [{ type: "text", text: "Two" }, image("one"), image("two")],
      },
    ]),
    madeMessage("tool", [
      {
        type: "tool_result",
        callId: "2",
        content: [{ type: "text", text: "Bad path" }],
        isError: true,
      },
      "Well?",
      image("three"),
    ]),
  ];
  const system = [
    { text: "" },
    { text: "Be kind.", cache: true },
    { text: "" },
    { text: "Hurry." },
  ];
  await eventsOf(adapter.stream(chatRequest({ system, messages })));
  const sentCall = (id: string, args: string) => ({
    id,
    type: "function",
    function: { name: "files_Read", arguments: args },
  });
  expect(server.asked[0]?.body.messages).toEqual([
    { role: "system", content: "Be kind.\n\nHurry." },
    { role: "user", content: 'Look\n\n<document name="a.txt">\nWords\n</document>' },
    {
      role: "assistant",
      content: null,
      tool_calls: [sentCall("1", '{"path":"a"}'), sentCall("2", "{}")],
    },
    { role: "tool", tool_call_id: "1", content: "Two" },
    { role: "tool", tool_call_id: "2", content: "Error: Bad path" },
    {
      role: "user",
      content: [
        { type: "text", text: "Images returned by the tool calls above:" },
        item("one"),
        item("two"),
        { type: "text", text: "Well?" },
        item("three"),
      ],
    },
  ]);
  server.assertClean();
});

const sentTool = {
  type: "function",
  function: {
    name: "Read",
    description: readTool.description,
    parameters: readTool.inputSchema,
  },
};

test.each<[Partial<ChatRequest>, object]>([
  [{ system: [{ text: "" }, { text: "" }] }, {}],
  [
    { tools: [readTool], toolChoice: "auto", temperature: 0 },
    { tools: [sentTool], temperature: 0 },
  ],
  [{ tools: [readTool], toolChoice: "none", effort: "low" }, { reasoning_effort: "low" }],
  [
    { tools: [readTool], toolChoice: { name: "Read" }, effort: "ultracode" },
    {
      tools: [sentTool],
      tool_choice: { type: "function", function: { name: "Read" } },
      reasoning_effort: "high",
    },
  ],
])("what is asked for is sent: %j", async (asked, sent) => {
  const adapter = await start([{ text: "Hi" }]);
  await eventsOf(adapter.stream(chatRequest(asked)));
  expect(server.asked[0]?.body).toEqual({
    model: "scripted",
    messages: [{ role: "user", content: "Hello" }],
    stream: true,
    stream_options: { include_usage: true },
    max_tokens: 1000,
    ...sent,
  });
});

const halfCall: Step = { call: "Write", args: '{"path":"a.md","text":"Dear' };

test.each<[string, Step[], object]>([
  ["the limit", [{ text: "And so" }, { end: "length" }], { reason: "max_tokens" }],
  ["the limit within a call", [halfCall, { end: "length" }], { reason: "max_tokens" }],
  ["a filter", [{ text: "I" }, { end: "refusal" }], { reason: "refusal" }],
  [
    "a close",
    [{ text: "And" }, { fault: "close" }],
    { reason: "error", error: { code: "stream_truncated", retryable: true } },
  ],
  [
    "a close within a call, although usage came",
    [halfCall, { event: { choices: [], usage: { prompt_tokens: 9 } } }, { fault: "close" }],
    { reason: "error", error: { code: "stream_truncated" } },
  ],
  [
    "a close after the usage",
    [{ text: "Done." }, { event: { usage: { prompt_tokens: 9 } } }, { fault: "close" }],
    { reason: "end" },
  ],
  [
    "an error with a status as its code",
    [{ text: "I" }, { event: { error: { code: 429, message: "Slow down" } } }, { text: "never" }],
    { reason: "error", error: { code: "provider_busy", message: expect.stringMatching(/Slow/) } },
  ],
  [
    "an error that is a text",
    [{ event: { error: "context length exceeded" } }],
    { reason: "error", error: { code: "context_overflow" } },
  ],
  ["a refused request", [{ fault: "bad-key" }], { error: { code: "provider_auth" } }],
  [
    "the server's own error",
    [{ text: "I" }, { end: "error" }],
    { reason: "error", error: { retryable: true } },
  ],
  [
    "an error with a good status",
    [{ json: [{ error: { message: "No such deployment" } }] }],
    { error: { message: expect.stringContaining("No such deployment"), retryable: false } },
  ],
  [
    "a web page",
    [{ fault: "error", status: 200, body: "<html>Sign in</html>" }],
    { error: { message: expect.stringContaining("check the base URL"), retryable: false } },
  ],
  ["a lost connection", [{ text: "I" }, { fault: "reset" }], { error: { retryable: true } }],
])("a reply is ended by %s", async (_, steps, end) => {
  const adapter = await start(steps);
  const events = await eventsOf(adapter.stream(chatRequest()));
  expect(events.at(-1)).toMatchObject({ type: "finish", ...end });
  expect(events.filter(({ type }) => type === "finish")).toHaveLength(1);
  if ("error" in end) expect(events.map(({ type }) => type)).not.toContain("tool_call_end");
});

test("models come with what their server tells about them", async () => {
  const free = { pricing: { prompt: "0", completion: "0" } };
  const models = [
    { id: "plain" },
    { id: "Text-EMBED-3" },
    { id: "maker/seer:free", context: 200_000, output: 64_000, vision: true, thinking: true },
    { id: "maker/mute", context: 4096, tools: false, entry: free },
  ];
  const local = await start({ models });
  expect((await local.listModels()).map((model) => [model.modelId, model.source])).toEqual([
    ["plain", "default"],
    ["maker/seer:free", "detected"],
    ["maker/mute", "detected"],
  ]);
  await server.close();

  const [, seer, mute] = await (await start({ models }, openRouter)).listModels();
  expect(seer).toEqual({
    ref: "p/maker/seer:free",
    providerId: "p",
    modelId: "maker/seer:free",
    displayName: "maker/seer:free",
    contextLength: 200_000,
    maxOutput: 64_000,
    capabilities: {
      tools: "native",
      vision: true,
      pdf: false,
      reasoning: "effort",
      caching: false,
    },
    tier: "compact",
    source: "detected",
    effortLevels: ["low", "medium", "high"],
    free: true,
  });
  expect(mute).toMatchObject({ maxOutput: 4096, free: true, capabilities: { tools: "none" } });
});

test("LM Studio tells which models chat, what they see and how much they read", async () => {
  server = await trialServer({
    models: [
      { id: "chatty", vision: true, context: 16_384 },
      { id: "judge", entry: { type: "decision" } },
      { id: "judge:2", entry: { key: "other", type: "decision" } },
    ],
  });
  const instance = provider("openai-compatible", `${server.url("lm-studio")}/v1`);
  const adapter = createOpenAICompatibleAdapter(instance, trialDeps);
  expect(await adapter.listModels()).toMatchObject([
    { modelId: "chatty", contextLength: 16_384, capabilities: { vision: true } },
  ]);
  expect(await adapter.health()).toMatchObject({ ok: true });
  await server.close();
  expect(await adapter.health()).toMatchObject({ ok: false, latencyMs: null });
  await expect(adapter.listModels()).rejects.toThrow();
});

test("OpenRouter gets a PDF as a file, and its reasoning in the pieces that it came in", async () => {
  const detail = (type: string, index: number, more: object) => ({ type, index, ...more });
  const details = [
    detail("reasoning.encrypted", 0, { data: "one" }),
    detail("reasoning.encrypted", 0, { data: "two" }),
    detail("reasoning.text", 0, { text: "Let " }),
    detail("reasoning.text", 0, { text: "me see", signature: "s" }),
    detail("reasoning.text", 1, { text: "Yes" }),
  ];
  const chunk = (each: object) => ({
    event: { choices: [{ delta: { reasoning_details: [each] } }] },
  });
  const adapter = await start(
    [...details.map(chunk), { text: "Yes" }, { usage: { input: 90, cached: 30, written: 20 } }],
    openRouter,
  );
  const pdf = { type: "document", name: "a.pdf", mime: "application/pdf", blob: "Words" } as const;
  const request = chatRequest({ messages: [madeMessage("user", ["Read", pdf])] });
  const events = await eventsOf(adapter.stream(request));
  const [first, second, , , last] = details;
  expect(events).toContainEqual({
    type: "thinking_replay",
    data: [first, second, { ...details[3], text: "Let me see" }, last],
  });
  expect(events).toContainEqual({
    type: "usage",
    usage: expect.objectContaining({ input: 40, cacheRead: 30, cacheWrite: 20 }),
  });
  const file = { filename: "a.pdf", file_data: `data:application/pdf;base64,${btoa("Words")}` };
  expect(server.asked[0]?.body.messages).toEqual([
    {
      role: "user",
      content: [
        { type: "text", text: "Read" },
        { type: "file", file },
      ],
    },
  ]);
  server.assertClean();
});

test("OpenCode Zen is asked for each model as its maker is", async () => {
  const ids = ["claude-opus-5-5", "gpt-5.6-sol", "gemini-3-pro", "kimi-k2"];
  const options = { models: ids.map((id) => ({ id })), rules: [{ reply: [{ text: "Hi" }] }] };
  const adapter = await start(options, "https://opencode.ai/inference/openai/v1");
  const models = await adapter.listModels();
  expect(models.map(({ modelId, contextLength }) => [modelId, contextLength])).toEqual([
    ["claude-opus-5-5", 1_000_000],
    ["gpt-5.6-sol", 1_050_000],
    ["kimi-k2", 32_768],
  ]);
  for (const { modelId } of models) {
    const events = await eventsOf(adapter.stream(chatRequest({ model: modelId })));
    expect(events).toContainEqual({ type: "text", delta: "Hi" });
  }
  expect(server.asked.map(({ path }) => path.replace("/inference", ""))).toEqual([
    "/anthropic/v1/messages",
    "/openai/v1/responses",
    "/openai/v1/chat/completions",
  ]);
  server.assertClean();
});
