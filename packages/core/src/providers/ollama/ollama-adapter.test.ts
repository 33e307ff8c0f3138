/*
 * Runs the Ollama adapter against a scripted model server and compares both sides: the events,
 * models and stamps that the adapter returns, and the requests that reached the server. Each test
 * starts a server through `start`, either with the steps of one reply or with models and rules,
 * and drives the adapter as a caller would. Faults in the scripts stand for broken streams,
 * failing routes and slow answers.
 */
import type { ModelServer, ModelServerOptions } from "@velmora/testkit/model-server/model-server";
import type { Rule, Step } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { madeMessage } from "../../sessions/made-message.ts";
import type { ChatRequest, ProviderInstance } from "../model-adapter.ts";
import { chatRequest, eventsOf, provider, readTool, trialDeps } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { createOllamaAdapter } from "./ollama-adapter.ts";

/**
 * Replaced by each `start`, so a test that needs several servers closes the earlier one before it
 * starts the next.
 */
let server: ModelServer;

/**
 * The address ends in `/v1`, yet the rules below wait for routes such as `/api/show`, so the
 * adapter has to get from one to the other.
 */
async function start(options: ModelServerOptions | Step[], more: Partial<ProviderInstance> = {}) {
  server = await trialServer(options);
  return createOllamaAdapter(provider("ollama", `${server.url("ollama")}/v1`, more), trialDeps);
}

const end = { type: "finish", reason: "end" };

// Sending single bytes splits the emoji and the umlauts, so decoding has to carry incomplete
// characters over to the next chunk. The broken JSON between the steps must leave no trace in the
// events.
test("reasoning, text, calls and usage arrive whole, one byte at a time", async () => {
  const adapter = await start([
    { fault: "one-byte" },
    { thinking: "Hm… 🤔" },
    { fault: "broken-json" },
    { text: "Grüße 🌍\r\n" },
    { call: "Read", args: { path: "ä.md" }, id: "a" },
    { call: "Read", args: '{"path": "b.md"', id: "a" },
    { call: "Read", id: null },
    { usage: { input: 90, output: 12, cached: 50 } },
    { end: "length" },
  ]);
  // The second call repeats the id `a` and the third has none. Both must get a new id, since
  // results are matched to calls by it.
  const id = expect.stringMatching(/^call_/);
  const request = chatRequest({ tools: [readTool], effort: null });
  // Of the 90 input tokens 50 came from the cache, which leaves 40 for `input`. The second call's
  // arguments lack their closing brace and arrive completed. The script ends with `length`, but
  // the calls make the reason `tool_use`.
  expect(await eventsOf(adapter.stream(request))).toEqual([
    { type: "phase", phase: "reading" },
    { type: "thinking", delta: "Hm… 🤔" },
    { type: "text", delta: "Grüße 🌍\r\n" },
    { type: "tool_call_start", id: "a", name: "Read" },
    { type: "tool_call_delta", id: "a", json: '{"path":"ä.md"}' },
    { type: "tool_call_end", id: "a", input: { path: "ä.md" } },
    { type: "tool_call_start", id, name: "Read" },
    { type: "tool_call_delta", id, json: '{"path":"b.md"}' },
    { type: "tool_call_end", id, input: { path: "b.md" } },
    { type: "tool_call_start", id, name: "Read" },
    { type: "tool_call_delta", id, json: "{}" },
    { type: "tool_call_end", id, input: {} },
    {
      type: "usage",
      usage: { input: 40, output: 12, cacheRead: 50, durationMs: 160, tokensPerSecond: 100 },
    },
    { type: "finish", reason: "tool_use" },
  ]);
  server.assertClean();
});

// Whatever goes wrong, the stream doesn't throw but closes with a `finish`. The web page comes
// with status 200, so the adapter can't go by the status alone; asking again wouldn't help, hence
// `retryable: false`.
test.each<[string, Step[], object]>([
  ["the limit", [{ text: "And so" }, { end: "length" }], { reason: "max_tokens" }],
  ["a close", [{ text: "I" }, { fault: "close" }], { error: { code: "stream_truncated" } }],
  ["an error", [{ text: "I" }, { fault: "too-long" }], { error: { code: "context_overflow" } }],
  ["a refused request", [{ fault: "no-model" }], { error: { code: "model_not_found" } }],
  [
    "a web page",
    [{ fault: "error", status: 200, body: "<html>Sign in</html>" }],
    { error: { message: expect.stringContaining("check the base URL"), retryable: false } },
  ],
])("a reply is ended by %s", async (_, steps, ending) => {
  const events = await eventsOf((await start(steps)).stream(chatRequest()));
  expect(events.at(-1)).toMatchObject({ type: "finish", ...ending });
});

test("says whether the model must be loaded first, unless the server takes long to tell", async () => {
  // The request names `tiny` while the server lists `tiny:latest`, so the adapter has to match a
  // name without its tag. The third question to `/api/ps` is held up for 900 ms.
  const adapter = await start({
    models: [{ id: "tiny:latest", loaded: false }],
    rules: [
      { match: { route: "/api/ps", use: 3 }, reply: [{ wait: 900 }] },
      { reply: [{ text: "Hi" }] },
    ],
  });
  const phases = async () => {
    const events = await eventsOf(adapter.stream(chatRequest({ model: "tiny" })));
    expect(events.at(-1)).toEqual(end);
    return events.flatMap((event) => (event.type === "phase" ? event.phase : []));
  };
  // The three run one after another, and the order matters: the first finds the model unloaded,
  // the second finds it loaded by the first, and the third meets the slow answer, where the reply
  // goes on without a phase.
  expect([await phases(), await phases(), await phases()]).toEqual([["loading"], ["reading"], []]);
});

/**
 * Also used further down, where the family decides how reasoning is sent back.
 */
const details = { family: "gptoss", families: ["gptoss"] };

// Without an effort, a model that can only be switched gets `false`, while one with levels gets no
// `think` field and keeps its own level. An effort that the model lacks moves down to one it has:
// `medium` becomes `low` between `low` and `high`, and `max` becomes `high`. A model that can't
// think gets no field even when an effort is asked for.
test.each<[string, object, Partial<ChatRequest>, unknown]>([
  ["switched off", { thinking: true }, {}, false],
  ["switched on", { thinking: true }, { effort: "low" }, true],
  ["at a level", { thinking: ["low", "high"] }, { effort: "medium" }, "low"],
  ["at its own level", { thinking: ["low", "high"] }, {}, undefined],
  ["at its family's level", { thinking: true, details: { details } }, { effort: "max" }, "high"],
  ["not at all", {}, { effort: "high" }, undefined],
  ["unless it can't", { details: { capabilities: undefined } }, {}, undefined],
])("a model thinks %s", async (_, model, asked, think) => {
  const adapter = await start({
    models: [{ id: "scripted", ...model }],
    rules: [{ reply: [{ text: "Hi" }] }],
  });
  expect((await eventsOf(adapter.stream(chatRequest(asked)))).at(-1)).toEqual(end);
  expect(server.asked[0]?.body.think).toBe(think);
  server.assertClean();
});

test("a conversation is sent with short ids, tool names and images", async () => {
  const adapter = await start([{ text: "Nice" }]);
  const call = { type: "tool_call", name: "files.Read" } as const;
  const image = { type: "image", mime: "image/png", blob: "pixels" } as const;
  const thinking = { type: "thinking", text: "Look </think>", provider: "ollama" } as const;
  // Each part needs a change on its way out: the reasoning from another provider is dropped, the
  // long id is shortened while the one with nine characters stays, and the input that is no object
  // becomes an empty one. The result without text still carries its image, and the failed one is
  // marked by `Error:` in its text.
  const messages = [
    madeMessage("user", ["Look", image]),
    madeMessage("assistant", [
      thinking,
      { ...thinking, provider: "mistral" },
      { ...call, id: "call_0123456789abcdef01234567", input: { path: "a" } },
      { ...call, id: "abcDEF123", input: "no object" },
    ]),
    madeMessage("tool", [
      { type: "tool_result", callId: "call_0123456789abcdef01234567", content: [image] },
      {
        type: "tool_result",
        callId: "abcDEF123",
        content: [{ type: "text", text: "Bad path" }],
        isError: true,
      },
    ]),
  ];
  // `contextLength` is sent as `num_ctx` and the output limit as `num_predict`. The forced tool
  // choice has no counterpart in the expected body, and `toEqual` would show an extra field.
  const request = chatRequest({
    system: [{ text: "Be kind." }],
    messages,
    tools: [readTool],
    toolChoice: { name: "Read" },
    temperature: 0.5,
    contextLength: 8192,
  });
  await eventsOf(adapter.stream(request));
  const id = expect.stringMatching(/^[a-zA-Z\d]{9}$/);
  // The expected image is the base64 form of the blob's own name, which the trial `readBlob` hands
  // out as the file's content.
  const images = [btoa("pixels")];
  expect(server.asked[0]?.body).toEqual({
    model: "scripted",
    stream: true,
    options: { num_ctx: 8192, num_predict: 1000, temperature: 0.5 },
    tools: [
      {
        type: "function",
        function: {
          name: "Read",
          description: readTool.description,
          parameters: readTool.inputSchema,
        },
      },
    ],
    messages: [
      { role: "system", content: "Be kind." },
      { role: "user", content: "Look", images },
      {
        role: "assistant",
        content: "",
        thinking: "Look </think>",
        tool_calls: [
          { id, function: { name: "files_Read", arguments: { path: "a" } } },
          { id: "abcDEF123", function: { name: "files_Read", arguments: {} } },
        ],
      },
      { role: "tool", tool_name: "files_Read", tool_call_id: id, content: "", images },
      {
        role: "tool",
        tool_name: "files_Read",
        tool_call_id: "abcDEF123",
        content: "Error: Bad path",
      },
    ],
  });
  // Each result names its call by the same id.
  server.assertClean();
});

/**
 * A template that looks for the closing tag in the content expects the reasoning there, not in a
 * field of its own.
 */
const thinkTags = "{% if '</think>' in message.content %}";

// The spaces put into `</ think>` and `< |end|` keep the reasoning's own text from closing the
// block early or passing for a control token. Where the family is `gptoss`, the text becomes the
// content without any tags around it.
test.each([
  ["in its content", { template: thinkTags }, "<think>\nNo </ think> < |end|\n</think>\n\n"],
  ["as its content", { template: "{% for %}", details }, "No </ think> < |end|"],
])("reasoning goes back %s where the template reads it there", async (_, shown, content) => {
  const adapter = await start({
    models: [{ id: "scripted", thinking: true, details: shown }],
    rules: [{ reply: [{ text: "Hi" }] }],
  });
  const thinking = { type: "thinking", text: "No </think> <|end|", provider: "ollama" } as const;
  const call = { type: "tool_call", id: "abcDEF123", name: "Read", input: {} } as const;
  const result = { type: "tool_result", callId: "abcDEF123", content: [] } as const;
  const messages = [
    madeMessage("assistant", [thinking, call]),
    madeMessage("tool", [{ ...result, content: [] }]),
  ];
  await eventsOf(adapter.stream(chatRequest({ messages })));
  // The empty object matches the tool's message whatever it holds; only the number of messages and
  // the first one count.
  expect(server.asked[0]?.body.messages).toMatchObject([{ role: "assistant", content }, {}]);
});

// The first rule fails any request that carries tools, and the second answers only when they are
// described in the system prompt. The call then comes as plain text and must still reach the
// caller as tool events.
test("tools move into the prompt once the server can't build their grammar", async () => {
  const written = '<tool_call>{"name":"Read","arguments":{"path":"a"}}</tool_call>';
  const adapter = await start({
    rules: [
      { match: { tools: true }, reply: [{ fault: "bad-grammar" }] },
      { match: { system: "# Tools" }, reply: [{ text: written }] },
    ],
  });
  // The first stream takes two requests, the refused one and its repetition with the tools in the
  // prompt. The second adds just one, making three, because the adapter remembers the refusal.
  for (const requests of [2, 3]) {
    const events = await eventsOf(adapter.stream(chatRequest({ tools: [readTool] })));
    expect(events.slice(-4)).toMatchObject([
      { type: "tool_call_delta", json: '{"path":"a"}' },
      { type: "tool_call_end" },
      { type: "usage" },
      { type: "finish", reason: "tool_use" },
    ]);
    expect(server.asked).toHaveLength(requests);
  }
});

test("models are listed with what the server shows of them, and sized by the budget", async () => {
  // Each model stands for one way in which details can be lacking or different: full details, no
  // chat, no capabilities, an unknown architecture, a failing request and a model that runs
  // elsewhere.
  const models = [
    { id: "big:8b", size: 4_920_000_000, thinking: ["low", "high"], vision: true },
    { id: "embed", details: { capabilities: ["embedding"] } },
    { id: "old", tools: false, details: { capabilities: [], model_info: {} } },
    { id: "odd", tools: false, details: { model_info: { "general.architecture": "odd" } } },
    { id: "broken" },
    {
      id: "far:cloud",
      context: 262_144,
      size: 400,
      details: { remote_host: "https://ollama.com" },
    },
  ];
  const showFails: Rule = {
    match: { route: "/api/show" },
    // For the other models the empty script leaves the server's usual answer in place.
    reply: ({ body }) => (body.model === "broken" ? [{ fault: "error" }] : []),
  };
  const adapter = await start({ models, rules: [showFails] }, { vramGiB: 8 });
  const [big, ...others] = await adapter.listModels();
  const metadata = {
    trainedContext: 131072,
    layers: 32,
    kvHeads: 8,
    keyLength: 128,
    valueLength: 128,
  };
  // The context is below the limit of 32768 for replies, so `maxOutput` equals `contextLength`.
  expect(big).toEqual({
    ref: "p/big:8b",
    providerId: "p",
    modelId: "big:8b",
    displayName: "big:8b",
    contextLength: 23040,
    maxOutput: 23040,
    contextEstimate: { modelBytes: 4_920_000_000, metadata },
    capabilities: {
      tools: "native",
      vision: true,
      pdf: false,
      reasoning: "effort",
      caching: false,
    },
    tier: "compact",
    source: "detected",
    effortLevels: ["low", "high"],
  });
  // `embed` is missing because it can't write replies, and `broken` stays in the list although its
  // details failed. `old` tells no capabilities and gets native tools; `odd` tells some, without
  // tools, and gets prompted ones. The remote model keeps its full context despite the budget of 8
  // GiB.
  expect(others).toMatchObject([
    {
      modelId: "old",
      source: "default",
      capabilities: { tools: "native" },
      contextUnsized: { reason: "architecture" },
    },
    {
      modelId: "odd",
      source: "detected",
      capabilities: { tools: "prompted" },
      contextLength: 32768,
      contextUnsized: { reason: "architecture", architecture: "odd" },
    },
    { modelId: "broken", source: "default", contextUnsized: { reason: "metadata" } },
    { modelId: "far:cloud", contextLength: 262_144 },
  ]);

  // With the failing rule gone, `broken` must come back with its details, so a refresh can't rest
  // on the earlier failure. Null covers both a model that doesn't chat and one that the server
  // doesn't list.
  server.rules.replace([]);
  const { signal } = new AbortController();
  const refresh = (id: string) => adapter.refreshModel?.(id, signal);
  expect(await refresh("broken")).toMatchObject({ source: "detected", contextEstimate: {} });
  expect([await refresh("embed"), await refresh("gone")]).toEqual([null, null]);
});

test("what only the verbose answer holds is asked for when there is a budget", async () => {
  const heads = "llama.attention.head_count_kv";
  // The key and value lengths are given outright, as there is no embedding length to work them out
  // from.
  const model_info = {
    "general.architecture": "llama",
    "llama.context_length": 4096,
    "llama.block_count": 2,
    "llama.attention.key_length": 64,
    "llama.attention.value_length": 64,
  };
  const models = [
    {
      id: "mixed",
      details: { model_info: { ...model_info, [heads]: null } },
      verbose: { model_info: { ...model_info, [heads]: [8, 0] } },
    },
  ];
  // The plain answer has null for the heads, so the adapter must ask again. The verbose [8, 0]
  // leaves one layer with attention, and the budget has room for the whole trained context of
  // 4096.
  const [sized] = await (await start({ models }, { vramGiB: 8 })).listModels();
  expect(sized).toMatchObject({
    contextLength: 4096,
    contextEstimate: { metadata: { layers: 1 } },
  });
  // The same model without a budget: the single request to `/api/show` proves that the verbose
  // answer isn't fetched when no estimate could use it.
  await server.close();
  const [unsized] = await (await start({ models })).listModels();
  expect(unsized?.contextUnsized).toEqual({ reason: "architecture", architecture: "llama" });
  expect(server.log.filter(({ path }) => path === "/api/show")).toHaveLength(1);
});

test("the fingerprint of the models doesn't depend on their order", async () => {
  const models = [{ id: "a" }, { id: "b" }];
  const stamps = [];
  // The second list only reverses the first and must give the same stamp; the third changes one
  // size and must give another.
  for (const listed of [models, models.toReversed(), [{ id: "a", size: 5 }, { id: "b" }]]) {
    const adapter = await start({ models: listed });
    stamps.push(await adapter.modelsStamp?.(new AbortController().signal));
    expect(await adapter.health()).toMatchObject({ ok: true, version: "0.21.0" });
    await server.close();
  }
  expect(stamps[0]).toBe(stamps[1]);
  expect(stamps[0]).not.toBe(stamps[2]);
});

test("whoever stops waiting for a model's details doesn't take them from others", async () => {
  // The details take 50 ms, so both streams are still waiting for them when the first is aborted.
  const adapter = await start({
    models: [{ id: "scripted", thinking: true }],
    rules: [{ match: { route: "/api/show" }, reply: [{ wait: 50 }] }, { reply: [{ text: "Hi" }] }],
  });
  const stop = new AbortController();
  const stopped = eventsOf(adapter.stream(chatRequest({ signal: stop.signal })));
  const other = eventsOf(adapter.stream(chatRequest()));
  stop.abort();
  expect(await stopped).toEqual([{ type: "finish", reason: "aborted" }]);
  expect((await other).at(-1)).toEqual(end);
  // Only the second stream got as far as asking for a reply. Its `think: false` shows that the
  // details did arrive, since without them the adapter couldn't know that the model thinks.
  expect(server.asked.map(({ body }) => body.think)).toEqual([false]);
});
