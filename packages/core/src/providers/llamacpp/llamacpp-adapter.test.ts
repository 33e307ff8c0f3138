/*
 * Runs the llama-server adapter against a scripted model server and checks both the events it
 * yields and the requests it sends. Each test starts a server of its own through a shared helper,
 * which also keeps it in a module variable, so that the test can read its log or add rules later.
 * The cases cover streaming, thinking, template errors, listing with one model and with a router,
 * token counts and health.
 */
import type { ModelServer, ModelServerOptions } from "@velmora/testkit/model-server/model-server";
import type { Step } from "@velmora/testkit/model-server/script";
import { expect, test } from "vitest";
import { madeMessage } from "../../sessions/made-message.ts";
import type { ChatRequest } from "../model-adapter.ts";
import { chatRequest, eventsOf, provider, readTool, trialDeps } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { createLlamaCppAdapter } from "./llamacpp-adapter.ts";

let server: ModelServer;

/**
 * The address ends in /v1, although the adapter also asks for paths outside it, such as /props and
 * /health.
 */
async function start(options: ModelServerOptions | Step[]) {
  server = await trialServer(options);
  return createLlamaCppAdapter(provider("llamacpp", `${server.url("llama-server")}/v1`), trialDeps);
}

const hi = [{ reply: [{ text: "Hi" }] }];
const { signal } = new AbortController();

test("a reply arrives whole, one byte at a time, with the server's timings", async () => {
  const adapter = await start([
    { fault: "one-byte" },
    { thinking: "Hm… 🤔" },
    { text: "Grüße 🌍" },
    { call: "Read", args: { path: "ä.md" }, id: "a" },
    { usage: { input: 90, output: 12, cached: 50 } },
  ]);
  // Of the 90 input tokens 50 came from the cache, so usage reports 40 as input and 50 as
  // cacheRead.
  expect(await eventsOf(adapter.stream(chatRequest({ tools: [readTool] })))).toEqual([
    { type: "phase", phase: "reading" },
    { type: "thinking", delta: "Hm… 🤔" },
    { type: "text", delta: "Grüße 🌍" },
    { type: "tool_call_start", id: "a", name: "Read" },
    { type: "tool_call_delta", id: "a", json: '{"path":"ä.md"}' },
    { type: "tool_call_end", id: "a", input: { path: "ä.md" } },
    {
      type: "usage",
      usage: { input: 40, output: 12, cacheRead: 50, durationMs: 210, tokensPerSecond: 100 },
    },
    { type: "finish", reason: "tool_use" },
  ]);
  server.assertClean();
});

test("the timings alone also count the tokens", async () => {
  const timings = { prompt_n: 7, predicted_n: 3 };
  // The connection closes without a usage event, so the 7 and 3 below can come only from prompt_n
  // and predicted_n.
  const adapter = await start([{ text: "Hi" }, { event: { timings } }, { fault: "close" }]);
  expect((await eventsOf(adapter.stream(chatRequest()))).slice(-2)).toEqual([
    { type: "usage", usage: { input: 7, output: 3 } },
    { type: "finish", reason: "end" },
  ]);
});

// A toggle is on for a chosen effort and off without one. A template with levels gets "xhigh" as
// "high", both in its own arguments and at the top level. A model with neither keeps just the
// top-level field.
test.each<[boolean | string[], Partial<ChatRequest>, object]>([
  [true, {}, { chat_template_kwargs: { enable_thinking: false } }],
  [true, { effort: "max" }, { chat_template_kwargs: { enable_thinking: true } }],
  [["low"], {}, {}],
  [
    ["low"],
    { effort: "xhigh" },
    { chat_template_kwargs: { reasoning_effort: "high" }, reasoning_effort: "high" },
  ],
  [false, { effort: "low" }, { reasoning_effort: "low" }],
])("a template that takes thinking as %j gets it for %j", async (thinking, asked, sent) => {
  const adapter = await start({ models: [{ id: "scripted", thinking }], rules: hi });
  // The listing has to come first, because it is where the adapter learns how the template takes
  // thinking. Without it no chat_template_kwargs would be sent.
  await adapter.listModels();
  await eventsOf(adapter.stream(chatRequest(asked)));
  const { chat_template_kwargs, reasoning_effort } = server.asked[0]?.body ?? {};
  // A field that wasn't sent is undefined here, which toEqual treats as absent, so {} means that
  // neither was sent.
  expect({ chat_template_kwargs, reasoning_effort }).toEqual(sent);
});

test("explains a template without tools only to those who sent some", async () => {
  const adapter = await start([{ fault: "no-template" }]);
  const ending = async (asked: Partial<ChatRequest>) =>
    (await eventsOf(adapter.stream(chatRequest(asked)))).at(-1);
  // The server fails in the same way both times; only the request with tools gets the advice about
  // the template, and the other keeps the ordinary, general error.
  expect(await ending({ tools: [readTool] })).toMatchObject({
    error: { code: "llamacpp_no_jinja", fix: "settings/models", retryable: false },
  });
  expect(await ending({})).toMatchObject({ error: { code: "provider_busy" } });
});

test("a server with one model tells about it", async () => {
  const adapter = await start({
    models: [{ id: "tiny", context: 40_960, vision: true, thinking: ["low"] }],
    props: { total_slots: 4 },
  });
  // The context of 40,960 is above the cap on output, so maxOutput stops at 32,768. The template
  // knows effort levels, which makes the model offer all the basic ones, not just the "low" in its
  // script.
  expect(await adapter.listModels()).toEqual([
    {
      ref: "p/tiny",
      providerId: "p",
      modelId: "tiny",
      displayName: "tiny",
      contextLength: 40_960,
      maxOutput: 32_768,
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
    },
  ]);
  expect(await adapter.serverLimits?.(signal)).toEqual({ parallel: 4, modelsAtOnce: 1 });
});

test("an older or silent server's model gets what is likely", async () => {
  // With the model list failing, the name has to come from the file in model_path, here behind
  // Windows separators.
  const unnamed = { match: { route: "/v1/models" }, reply: [{ fault: "error" }] } as const;
  const props = {
    model_path: "C:\\models\\old.gguf",
    chat_template_caps: null,
    default_generation_settings: {},
    total_slots: 0,
  };
  const adapter = await start({ props, rules: [unnamed] });
  // Null capabilities count as not told: tools are assumed to be native and the source stays
  // "default".
  expect(await adapter.listModels()).toMatchObject([
    {
      modelId: "old.gguf",
      contextLength: 32_768,
      source: "default",
      capabilities: { tools: "native" },
    },
  ]);
  // Zero slots are no usable limit, so nothing is reported.
  expect(await adapter.serverLimits?.(signal)).toEqual({});
  // Unlike the model list, the props are required: once they fail too, the whole listing fails.
  server.rules.add([{ match: { route: "/props" }, reply: [{ fault: "error" }] }]);
  await expect(adapter.listModels()).rejects.toThrow();
});

test("a router's models are looked at only when they are loaded", async () => {
  const adapter = await start({
    router: true,
    models: [
      { id: "maker/a b", context: 4096, tools: false },
      { id: "asleep", context: 4096, vision: true, loaded: false },
      { id: "judge", entry: { architecture: { output_modalities: ["decisions"] } } },
    ],
  });
  // "asleep" has a context of 4096, but the adapter can't know that without its props, so the
  // default stands. Its vision is known from the router's own entry. "judge" is missing because it
  // doesn't chat.
  expect(await adapter.listModels()).toMatchObject([
    { modelId: "maker/a b", contextLength: 4096, capabilities: { tools: "prompted" } },
    {
      modelId: "asleep",
      contextLength: 32_768,
      source: "default",
      capabilities: { vision: true },
    },
  ]);
  // The single request is for the loaded model.
  expect(server.log.filter(({ path }) => path === "/props")).toHaveLength(1);
});

test("counts the tokens of a whole request", async () => {
  const adapter = await start({});
  const call = { type: "tool_call", id: "1", name: "Read", input: { path: "a" } } as const;
  const content = [{ type: "text", text: "Words" } as const];
  const request = chatRequest({
    system: [{ text: "Be kind." }, { text: "" }],
    tools: [readTool],
    messages: [
      madeMessage("user", ["Look", { type: "image", mime: "image/png", blob: "x" }]),
      madeMessage("assistant", [{ type: "thinking", text: "Hm" }, call]),
      madeMessage("tool", [{ type: "tool_result", callId: "1", content }]),
    ],
  });
  const counted = await adapter.countTokens?.(request);
  // The empty system text leaves no gap, and the image leaves just the line break that joined it
  // to "Look".
  const prompt = [
    "Be kind.",
    JSON.stringify([readTool]),
    "user: Look\n",
    'assistant: Hm\n{"name":"Read","arguments":{"path":"a"}}',
    "tool: Words",
  ].join("\n\n");
  expect(server.log[0]?.body).toEqual({ content: prompt });
  // The scripted server counts a token for every four characters; the adapter adds four for each
  // of the three messages.
  expect(counted).toBe(Math.ceil(prompt.length / 4) + 3 * 4);
});

test("a server that still loads its model isn't healthy yet", async () => {
  // The rule holds for the first use only, so the second health check below finds the server
  // ready.
  const loading = { match: { route: "/health", use: 1 }, reply: [{ fault: "loading" }] } as const;
  const adapter = await start({ rules: [loading] });
  expect(await adapter.health()).toEqual({
    ok: false,
    latencyMs: expect.any(Number),
    warnings: ["llama-server is still loading the model"],
  });
  expect(await adapter.health()).toMatchObject({ ok: true });
});
