/*
 * Runs the Anthropic adapter against a scripted model server, whose `fetch` is handed to the
 * adapter in place of a real connection. A test describes the server's replies as steps or rules,
 * collects the adapter's events with `eventsOf`, and then looks at the requests that the server
 * recorded. The tests share the variable `server`, which `start` or the test itself fills, so it
 * has to be set before anything is read from it. Together they cover both directions: how streamed
 * replies become events, and how conversations, effort, caching and betas become request fields.
 */
import type { ModelServer, ModelServerOptions } from "@velmora/testkit/model-server/model-server";
import type { Step } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { madeMessage } from "../../sessions/made-message.ts";
import type { ChatRequest } from "../model-adapter.ts";
import { chatRequest, eventsOf, provider, readTool, trialDeps } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { createAnthropicAdapter } from "./anthropic-adapter.ts";

/**
 * Replaced by each call of `start`, so the recorded requests belong to the current test's server.
 */
let server: ModelServer;

/**
 * A bare list of steps scripts a reply, while full options can also give models and rules that
 * choose among replies.
 */
async function start(options: ModelServerOptions | Step[] = [{ text: "Hi" }]) {
  server = await trialServer(options);
  const instance = provider("anthropic", "https://api.anthropic.com", { apiKey: "the-key" });
  return createAnthropicAdapter(instance, { ...trialDeps, fetch: server.fetch });
}

// One-byte chunks split multi-byte characters such as "ä" and "🤔", so decoding has to carry
// partial bytes across chunks. The broken JSON adds no event and doesn't end the reply. Thinking
// sent in 2 pieces and arguments sent in 3 each appear as one delta in the expected list.
test("thinking, text, calls and usage arrive whole, one byte at a time", async () => {
  const adapter = await start([
    { fault: "one-byte" },
    { thinking: "Hm… 🤔", signature: "signed", pieces: 2 },
    { thinking: "opaque", redacted: true },
    { fault: "broken-json" },
    { text: "Grüße 🌍\r\n" },
    { call: "Read", args: { path: "ä.md" }, id: "a", pieces: 3 },
    { call: "Read", id: null },
    { usage: { input: 90, output: 12, cached: 50 } },
  ]);
  // The second call has no id in the script, so the adapter has to supply one. Without arguments,
  // its input becomes an empty object and no delta is expected.
  const made = expect.stringMatching(/^call_/);
  // The scripted input of 90 tokens includes the 50 cached ones. The usage event separates them:
  // 90 − 50 = 40 as input and 50 as `cacheRead`, so that nothing is counted twice.
  expect(await eventsOf(adapter.stream(chatRequest({ tools: [readTool] })))).toEqual([
    { type: "thinking", delta: "Hm… 🤔" },
    { type: "thinking_replay", data: "signed" },
    { type: "thinking_replay", data: "opaque", redacted: true },
    { type: "text", delta: "Grüße 🌍\r\n" },
    { type: "tool_call_start", id: "a", name: "Read" },
    { type: "tool_call_delta", id: "a", json: '{"path":"ä.md"}' },
    { type: "tool_call_end", id: "a", input: { path: "ä.md" } },
    { type: "tool_call_start", id: made, name: "Read" },
    { type: "tool_call_end", id: made, input: {} },
    { type: "usage", usage: { input: 40, output: 12, cacheRead: 50, cacheWrite: 0 } },
    { type: "finish", reason: "tool_use" },
  ]);
  server.assertClean();
});

// Failures also arrive as a last `finish` event and not as a thrown error, even when the request
// is refused before any text. A stream that simply closes counts as truncated, since a complete
// reply states its own end.
test.each<[string, Step[], object]>([
  ["the limit", [{ text: "And so" }, { end: "length" }], { reason: "max_tokens" }],
  ["a refusal", [{ text: "I" }, { end: "refusal" }], { reason: "refusal" }],
  ["a close", [{ text: "I" }, { fault: "close" }], { error: { code: "stream_truncated" } }],
  [
    "an error on the way",
    [{ text: "I" }, { fault: "busy" }],
    { error: { code: "provider_busy", retryable: true } },
  ],
  ["a refused request", [{ fault: "quota" }], { error: { code: "provider_quota" } }],
])("a reply is ended by %s", async (_, steps, end) => {
  const events = await eventsOf((await start(steps)).stream(chatRequest()));
  expect(events.at(-1)).toMatchObject({ type: "finish", ...end });
});

/**
 * The cache mark that the expected request carries on the last block of each of its user messages.
 */
const mark = { cache_control: { type: "ephemeral" } };

test("a conversation that other models began is sent as the service takes it", async () => {
  const adapter = await start();
  const thought = {
    type: "thinking",
    text: "Hm",
    replay: "signed",
    provider: "anthropic",
  } as const;
  // A blob's id doubles as its contents in these tests: "pixels" is expected back as
  // `btoa("pixels")`, and the CSV file's text is its own name.
  const image = { type: "image", mime: "image/png", blob: "pixels" } as const;
  const file = (name: string, mime: string) =>
    ({ type: "document", name, mime, blob: name }) as const;
  // The second message holds nothing but thinking and is dropped whole, so the user messages
  // around it merge into one. In the long assistant message, thinking from another provider,
  // thinking without replay data, blank text and the thinking after the last call all disappear.
  // The final three messages become one user message.
  const messages = [
    madeMessage("user", ["Look", file("a.pdf", "application/pdf"), file("b.csv", "text/csv")]),
    madeMessage("assistant", [thought]),
    madeMessage("user", [file("c.zip", "application/zip")]),
    madeMessage("assistant", [
      { ...thought, provider: "openai" },
      { ...thought, replay: undefined },
      { ...thought, text: "", replay: "opaque", redacted: true },
      thought,
      "\n\n",
      { type: "tool_call", id: "functions.Read:0", name: "files.Read", input: { path: "a" } },
      { type: "tool_call", id: "toolu_1", name: "", input: "no object" },
      thought,
    ]),
    madeMessage("tool", [{ type: "tool_result", callId: "functions.Read:0", content: [image] }]),
    madeMessage("user", ["Go on", image]),
    madeMessage("tool", [
      {
        type: "tool_result",
        callId: "toolu_1",
        content: [{ type: "text", text: "No such tool" }],
        isError: true,
      },
    ]),
  ];
  await eventsOf(adapter.stream(chatRequest({ system: [{ text: "" }], messages })));
  // The id "functions.Read:0" contains characters that the service doesn't accept in a tool id, so
  // a made one of "call_" and 24 hex digits replaces it. "toolu_1" is acceptable and stays. The
  // call and its result both need the replacement, or the service couldn't pair them.
  const id = expect.stringMatching(/^call_[\da-f]{24}$/);
  const sentImage = {
    type: "image",
    source: { type: "base64", media_type: "image/png", data: btoa("pixels") },
  };
  // Both tool results stand before "Go on", although one came after it in the conversation,
  // because the service wants results first in the message that follows the calls. The nameless
  // call becomes "unknown" and its string input an empty object, which keeps the call valid and
  // its error result attached.
  expect(server.asked[0]?.body.messages).toEqual([
    {
      role: "user",
      content: [
        { type: "text", text: "Look" },
        {
          type: "document",
          title: "a.pdf",
          source: { type: "base64", media_type: "application/pdf", data: btoa("a.pdf") },
        },
        {
          type: "document",
          title: "b.csv",
          source: { type: "text", media_type: "text/plain", data: "b.csv" },
        },
        {
          type: "text",
          text: '[Attached file "c.zip" (application/zip) is not supported by this model.]',
          ...mark,
        },
      ],
    },
    {
      role: "assistant",
      content: [
        { type: "redacted_thinking", data: "opaque" },
        { type: "thinking", thinking: "Hm", signature: "signed" },
        { type: "tool_use", id, name: "files_Read", input: { path: "a" } },
        { type: "tool_use", id: "toolu_1", name: "unknown", input: {} },
      ],
    },
    {
      role: "user",
      content: [
        { type: "tool_result", tool_use_id: id, content: [sentImage] },
        {
          type: "tool_result",
          tool_use_id: "toolu_1",
          content: [{ type: "text", text: "No such tool" }],
          is_error: true,
        },
        { type: "text", text: "Go on" },
        { ...sentImage, ...mark },
      ],
    },
  ]);
  server.assertClean();
});

// The service allows four cache marks in a request. Three wanted prompt parts leave room for one
// more, which goes to the newest message. With none wanted in the prompt, the marks go to the last
// tool and to the two user messages.
test.each<[string, ChatRequest["system"], string[]]>([
  ["the tools", [{ text: "Be kind." }], ["tool 1", "message 2", "message 0"]],
  [
    "the wanted parts of the prompt",
    [1, 2, 3].map((part) => ({ text: `Part ${part}`, cache: true })),
    ["system 0", "system 1", "system 2", "message 2"],
  ],
])("the service is to keep %s and the conversation", async (_, system, marks) => {
  const adapter = await start();
  const messages = [
    madeMessage("user", ["Hi", "there"]),
    madeMessage("assistant", "Yes?"),
    madeMessage("user", "A"),
  ];
  const tools = [readTool, { ...readTool, name: "Write" }];
  await eventsOf(adapter.stream(chatRequest({ system, messages, tools })));
  const { system: sentSystem, tools: sentTools, messages: sent } = server.asked[0]?.body ?? {};
  // Finds the marks by searching each item's JSON, so it doesn't matter which block inside a
  // message carries one. A field that wasn't sent counts as an empty list.
  const marked = (name: string, list: unknown) =>
    (Array.isArray(list) ? list : []).flatMap((item, place) =>
      JSON.stringify(item).includes("ephemeral") ? `${name} ${place}` : [],
    );
  // Messages are reversed to put the newest first, matching the expected order: "message 2" before
  // "message 0".
  expect([
    ...marked("system", sentSystem),
    ...marked("tool", sentTools),
    ...marked("message", sent).reverse(),
  ]).toEqual(marks);
  server.assertClean();
});

const adaptive = (effort: string) => ({
  thinking: {
    type: "adaptive",
    display: "summarized",
    block_binding: { prefix_mismatch_behavior: "drop_block" },
  },
  output_config: { effort },
});
const budget = (budget_tokens: number) => ({ thinking: { type: "enabled", budget_tokens } });
/**
 * The assistant's call comes without signed thinking. The service wants thinking at the start of
 * such a turn when a budget is set, so the row that uses this conversation expects no thinking
 * despite high effort.
 */
const begunElsewhere = [
  madeMessage("user", "Hello"),
  madeMessage("assistant", [{ type: "tool_call", id: "1", name: "Read", input: {} }]),
  madeMessage("tool", [{ type: "tool_result", callId: "1", content: [] }]),
  madeMessage("user", "Go on"),
];

// The first budget is 8192 − 1024 = 7168, which leaves room for the reply below the output limit.
// A temperature of 1.5 is lowered to 1, the highest that the service takes. Models with adaptive
// thinking get no temperature at all, and "ultracode" reaches them as "xhigh". A request marked
// `beside` has low effort and no thinking, even when high effort was asked for, and a budget model
// gets neither field.
test.each<[string, Partial<ChatRequest>, object]>([
  ["claude-sonnet-4-5", { effort: "high", maxOutputTokens: 8192 }, budget(7168)],
  ["claude-3-7-sonnet-latest", { effort: "max", maxOutputTokens: 64_000 }, budget(48_000)],
  ["claude-sonnet-4-20250514", { effort: "low", maxOutputTokens: 9000 }, budget(4000)],
  ["claude-sonnet-4-5", { effort: "high", temperature: 1.5 }, { temperature: 1 }],
  ["claude-sonnet-4-5", { effort: "high", maxOutputTokens: 8192, messages: begunElsewhere }, {}],
  ["claude-sonnet-4-6", { temperature: 0.5 }, { temperature: 0.5 }],
  ["claude-opus-5-5", { effort: "ultracode", temperature: 0.5 }, adaptive("xhigh")],
  ["claude-next", { effort: "max", temperature: 0.5 }, adaptive("max")],
  ["claude-next", { temperature: 0.5 }, {}],
  ["claude-next", { beside: true }, { output_config: { effort: "low" } }],
  ["claude-opus-5-6", { beside: true, effort: "high" }, { output_config: { effort: "low" } }],
  ["claude-sonnet-4-5", { beside: true }, {}],
])("%s thinks as it can: %j", async (model, asked, sent) => {
  const adapter = await start();
  await eventsOf(adapter.stream(chatRequest({ model, ...asked })));
  const { thinking, output_config, temperature } = server.asked[0]?.body ?? {};
  // Fields that weren't sent are undefined here, and `toEqual` treats those as absent. An expected
  // `{}` thus means that none of the three was sent.
  expect({ thinking, output_config, temperature }).toEqual(sent);
  server.assertClean();
});

test("what the service says of a model holds over what its name suggests", async () => {
  // Builds the capabilities part of a model's entry. Image input is declared each time, but
  // nothing is said of PDFs, which the check of `models[2]` relies on.
  const declares = (effort: object, thinking: object) => ({
    entry: { capabilities: { effort, thinking, image_input: { supported: true } } },
  });
  const yes = { supported: true };
  const adapter = await start({
    models: [
      { id: "claude-sonnet-4-5" },
      { id: "claude-new", name: "New", context: 500_000, output: 9000 },
      { id: "claude-levels", ...declares({ low: yes, high: yes }, {}) },
      {
        id: "claude-opus-4-5-1",
        ...declares({ ...yes, low: yes }, { ...yes, types: { enabled: yes, adaptive: {} } }),
      },
      { id: "claude-flag", ...declares({}, yes) },
      { id: "", name: "nothing" },
    ],
    rules: [{ reply: [{ text: "Hi" }] }],
  });
  const all = ["low", "medium", "high", "xhigh", "max"];
  const models = await adapter.listModels();
  // The entry without an id is left out, so six listed models give five. "claude-levels" declares
  // two single levels and gets exactly those. "claude-opus-4-5-1" declares enabled thinking but
  // not adaptive, so it works with a budget and keeps all levels, although its effort entry names
  // only "low".
  expect(
    models.map(({ modelId, source, capabilities, effortLevels }) => [
      modelId,
      source,
      capabilities.reasoning,
      effortLevels,
    ]),
  ).toEqual([
    ["claude-sonnet-4-5", "catalog", "budget", all],
    ["claude-new", "detected", "effort", all],
    ["claude-levels", "detected", "effort", ["low", "high"]],
    ["claude-opus-4-5-1", "detected", "budget", all],
    ["claude-flag", "detected", "budget", all],
  ]);
  expect(models[1]).toMatchObject({
    displayName: "New",
    contextLength: 500_000,
    maxOutput: 9000,
    capabilities: { vision: true, pdf: true },
  });
  // Once a service declares capabilities, a missing one counts as absent. "claude-new" declares
  // none and is taken to read PDFs, whereas this model isn't.
  expect(models[2]).toMatchObject({ capabilities: { vision: true, pdf: false } });
  await eventsOf(adapter.stream(chatRequest({ model: "claude-levels", effort: "medium" })));
  // Medium isn't among this model's levels, low and high, and the lower neighbour is sent.
  expect(server.asked[0]?.body.output_config).toEqual({ effort: "low" });
  expect(await adapter.health()).toMatchObject({ ok: true });
});

test("tokens are counted with the fields that counting takes", async () => {
  const adapter = await start();
  // A tool choice and a temperature belong to a chat request. Counting has to cope with a request
  // that holds them, as callers pass the same object to both.
  const request = chatRequest({ tools: [readTool], toolChoice: "none", temperature: 0.5 });
  // `countTokens` is optional on an adapter. If it were missing, the value would be undefined and
  // the comparison would fail, so the test can't pass by skipping the call.
  expect(await adapter.countTokens?.(request)).toBeGreaterThan(10);
  server.assertClean();
  await server.close();
  const fetch = async () => Response.json({});
  const mute = createAnthropicAdapter(provider("anthropic", ""), { ...trialDeps, fetch });
  // A reply without a count is an error and not a zero, which a caller would mistake for an empty
  // request.
  await expect(mute.countTokens?.(request)).rejects.toThrow("returned no input_tokens");
});

test("thinking that no longer fits is dropped, also by a service that can't be told to", async () => {
  const refuses = { fault: "error", status: 400 } as const;
  // The rules go by how often the server was used: the first request is refused for the unknown
  // field, the second for the signature, and later ones get a reply.
  const adapter = await start({
    rules: [
      { match: { use: 1 }, reply: [{ ...refuses, message: "block_binding: Extra inputs" }] },
      {
        match: { use: 2 },
        reply: [{ ...refuses, message: "Invalid `signature` in `thinking` block" }],
      },
      { reply: [{ text: "Hi" }] },
    ],
  });
  const thought = {
    type: "thinking",
    text: "Hm",
    replay: "signed",
    provider: "anthropic",
  } as const;
  const messages = [
    madeMessage("user", "Hello"),
    madeMessage("assistant", [thought, "Yes?"]),
    madeMessage("user", "Go on"),
  ];
  const request = chatRequest({ model: "claude-opus-5-5", effort: "low", messages });
  expect(await eventsOf(adapter.stream(request))).toContainEqual({ type: "text", delta: "Hi" });
  await eventsOf(adapter.stream(request));
  await adapter.countTokens?.(request);
  // Each row tells whether a request had the binding field, a beta header and the signed thinking.
  const told = server.log.map(({ text, headers }) => [
    text.includes("block_binding"),
    Boolean(headers["anthropic-beta"]),
    text.includes("signed"),
  ]);
  // The first three rows are one `stream` call: the full request, a retry without the field and
  // its beta, and a retry without the thinking. The fourth is the second stream and the fifth is
  // the count. The adapter remembers that the field isn't taken, but it drops thinking for the
  // failed request alone, so the signed thinking is back in row four.
  expect(told).toEqual([
    [true, true, true],
    [false, false, true],
    [false, false, false],
    [false, false, true],
    [false, false, true],
  ]);
});

test("a beta that the person set stays beside ours", async () => {
  server = await trialServer([{ text: "Hi" }]);
  // The person's header is written with capitals, while the adapter's own beta has to end up in
  // the same header. Names that differ only in case mean one header in HTTP, so the two values are
  // joined with a comma.
  const headers = { "Anthropic-Beta": "context-1m" };
  const instance = provider("anthropic", "https://api.anthropic.com", { apiKey: "k", headers });
  const adapter = createAnthropicAdapter(instance, { ...trialDeps, fetch: server.fetch });
  const ask = (effort: ChatRequest["effort"]) =>
    eventsOf(adapter.stream(chatRequest({ model: "claude-opus-5-5", effort })));
  // The calls are awaited in turn because the log is compared in order. Low effort brings adaptive
  // thinking and its beta, and without effort only the person's beta remains.
  await ask("low");
  await ask(null);
  expect(server.log.map((request) => request.headers["anthropic-beta"])).toEqual([
    "context-1m,thinking-binding-controls-2026-08-01",
    "context-1m",
  ]);
  server.assertClean();
});
