/*
 * Runs the Mistral adapter against a scripted model server and checks the events, the request
 * bodies and the log lines. The helper passes the server's fetch to the adapter, so nothing
 * reaches the real service although the address is its own. The cases follow a reply from its
 * stream to its ending, then the way a conversation is rewritten for the service, and last the
 * model list and the plan's allowance.
 */
import type { ModelServer, ModelServerOptions } from "@velmora/testkit/model-server/model-server";
import type { Step } from "@velmora/testkit/model-server/script";
import { beforeEach, expect, test } from "vitest";
import { madeMessage } from "../../sessions/made-message.ts";
import type { ChatRequest } from "../model-adapter.ts";
import { chatRequest, eventsOf, provider, readTool, trialDeps } from "../trial-provider.ts";
import { trialServer } from "../trial-server.ts";
import { createMistralAdapter } from "./mistral-adapter.ts";

let server: ModelServer;
let log: string[];
// The log is shared by the module, so each test has to begin with an empty one; several tests
// compare it as a whole.
beforeEach(() => {
  log = [];
});

/**
 * The type decides between the plain API and the subscription, which differ in whether planUsage
 * exists. The key is a recognisable word so that a test can see it masked in the log.
 */
async function start(
  options: ModelServerOptions | Step[] = [{ text: "Hi" }],
  type: "mistral" | "mistral-vibe" = "mistral",
) {
  server = await trialServer(options);
  const instance = provider(type, "https://api.mistral.ai", { apiKey: "the-secret-key" });
  const deps = { ...trialDeps, fetch: server.fetch, log: (line: string) => log.push(line) };
  return createMistralAdapter(instance, deps);
}

/**
 * Wraps raw delta fields in a stream event, for shapes that the script's own steps don't produce.
 */
const delta = (fields: object): Step => ({ event: { choices: [{ index: 0, delta: fields }] } });

// Bytes arrive singly, which splits the multi-byte characters, and a null error and a broken JSON
// event come in between. None of this may lose text or end the reply.
test("thinking in all its forms, text, calls and usage arrive whole", async () => {
  const adapter = await start([
    { fault: "one-byte" },
    { thinking: "Hm… 🤔", signature: "signed" },
    { fault: "null-error" },
    { fault: "broken-json" },
    { text: "Grüße 🌍\r\n" },
    delta({ reasoning_content: "a" }),
    delta({ reasoning: { text: "b" }, reasoning_details: [{ text: "twice" }] }),
    delta({ reasoning_details: [{ summary: "c" }] }),
    delta({ content: [{ type: "reasoning", text: "d" }, "1", { type: "text", text: "2" }] }),
    { call: "Read", args: { path: "ä.md" }, id: "abcdefghi", pieces: 3 },
    { usage: { input: 90, output: 12, cached: 50 } },
  ]);
  // "abcd" gathers four shapes of reasoning: a string, an object, a summary in the details and a
  // chunk inside the content. "twice" is absent because the object beside it already gave "b". The
  // plain "1" and the text chunk "2" join as text. Usage splits 90 input tokens into 40 new and 50
  // cached.
  expect(await eventsOf(adapter.stream(chatRequest({ tools: [readTool] })))).toEqual([
    { type: "thinking", delta: "Hm… 🤔" },
    { type: "thinking_replay", data: { signature: "signed" } },
    { type: "text", delta: "Grüße 🌍\r\n" },
    { type: "thinking", delta: "abcd" },
    { type: "text", delta: "12" },
    { type: "tool_call_start", id: "abcdefghi", name: "Read" },
    { type: "tool_call_delta", id: "abcdefghi", json: '{"path":"ä.md"}' },
    { type: "tool_call_end", id: "abcdefghi", input: { path: "ä.md" } },
    { type: "usage", usage: { input: 40, output: 12, cacheRead: 50 } },
    { type: "finish", reason: "tool_use" },
  ]);
  // A reply that ends well leaves no log line, even with the disturbances above.
  expect(log).toEqual([]);
  server.assertClean();
});

/**
 * The arguments break off inside a JSON string, as when the output limit cuts a call short.
 */
const halfCall: Step = { call: "Write", args: '{"path":"a.md","text":"Dear' };

// Each row gives the steps of the script, the finish event expected and a part of the log line. In
// the second row the service says "stop", but 1000 output tokens are exactly the max_tokens of the
// request, so it counts as cut off. Half a call is judged the same way despite its finish reason.
// The refused request shows the nested detail flattened to "body.tools.0" and the image data cut
// from the message.
test.each<[string, Step[], object, string]>([
  [
    "the limit",
    [{ text: "And so" }, { end: "length" }, { usage: { input: 9, output: 7 } }],
    { reason: "max_tokens" },
    "finish_reason length; sent effort=- max_tokens=1000 tools=0 messages=1; got events=3 fields=[content] content=[string] text=6 thinking=0 tool_call_pieces=0 null_ids=0; usage in=9 out=7",
  ],
  [
    "a limit that the service keeps to itself",
    [{ text: "And so" }, { usage: { output: 1000 } }],
    { reason: "max_tokens" },
    "finish_reason stop, but the output limit was reached: cut off",
  ],
  ["half a call", [halfCall], { reason: "max_tokens" }, "finish_reason tool_calls, but"],
  ["nothing", [{ thinking: "Hm" }], { reason: "end" }, "finish_reason stop, nothing to show"],
  [
    "a close",
    [{ text: "I" }, { fault: "close" }],
    { error: { code: "stream_truncated" } },
    "the stream ended with no finish reason and no usage",
  ],
  [
    "the reason “error”",
    [{ text: "I" }, { end: "error" }],
    { error: { code: "provider_error", retryable: true } },
    "finish_reason error",
  ],
  [
    "an error on the way",
    [{ text: "I" }, { fault: "busy", message: "Not with the-secret-key" }],
    { error: { code: "provider_busy" } },
    "error=503 service_unavailable: Not with ***",
  ],
  [
    "a refused request",
    [
      {
        fault: "error",
        status: 422,
        body: '{"message":{"detail":[{"loc":["body","tools",0],"msg":"Too long: data:image/png;base64,AAAABBBBCCCCDDDD"}]}}',
      },
    ],
    { error: { message: "Server request failed (422): body.tools.0: Too long: data:…" } },
    "HTTP 422",
  ],
])("a reply is ended by %s, which the log tells", async (_, steps, end, line) => {
  const events = await eventsOf((await start(steps)).stream(chatRequest()));
  // The ending has to be the last event, whatever came before it.
  expect(events.at(-1)).toMatchObject({ type: "finish", ...end });
  // Exactly one line per reply, and the key in the server's message appears there as ***.
  expect(log).toEqual([expect.stringContaining(line)]);
  expect(log[0]).toMatch(/^mistral scripted \(mistral\): /);
});

const image = (blob: string) => ({ type: "image", mime: "image/png", blob }) as const;
/**
 * The trial blobs hold their own name as bytes, so the expected data can be computed from the
 * name.
 */
const imageItem = (blob: string) => ({
  type: "image_url",
  image_url: `data:image/png;base64,${btoa(blob)}`,
});
const pdf = {
  type: "document",
  name: "a.pdf",
  mime: "application/pdf",
  blob: "a.pdf",
} as const;

test("a conversation is sent with its thinking, short ids and files", async () => {
  const adapter = await start();
  // The provider marks whose thinking it is. The copy below that says "openai" isn't sent, and as
  // that message holds nothing else, the whole message disappears.
  const thought = { type: "thinking", text: "Hm", provider: "mistral" } as const;
  // Longer than the nine letters and digits that are expected in the request.
  const id = "call_0123456789abcdef01234567";
  const messages = [
    madeMessage("user", ["Look", pdf]),
    madeMessage("assistant", [{ ...thought, provider: "openai" }]),
    madeMessage("assistant", [
      { ...thought, replay: { signature: "signed" } },
      "Yes",
      {
        type: "tool_call",
        id,
        name: "files.Read",
        input: { path: "a" },
      },
    ]),
    madeMessage("tool", [
      {
        type: "tool_result",
        callId: id,
        content: [{ type: "text", text: "Bad" }, image("one")],
        isError: true,
      },
    ]),
    madeMessage("user", "And?"),
  ];
  const model = "mistral-medium-2604-eu";
  const system = [{ text: "Be kind." }];
  await eventsOf(adapter.stream(chatRequest({ model, system, messages })));
  const callId = expect.stringMatching(/^[a-z\d]{9}$/i);
  // The dot in the tool's name becomes an underscore, in the call and in its result alike. The
  // failed result is marked by "Error: ". Its image can't stay in the tool message, so it moves
  // into the next user message, behind a line that says where it comes from.
  expect(server.asked[0]?.body.messages).toEqual([
    { role: "system", content: "Be kind." },
    {
      role: "user",
      content: [
        { type: "text", text: "Look" },
        {
          type: "document_url",
          document_url: `data:application/pdf;base64,${btoa("a.pdf")}`,
          document_name: "a.pdf",
        },
      ],
    },
    {
      role: "assistant",
      content: [
        { type: "thinking", thinking: [{ type: "text", text: "Hm" }], signature: "signed" },
        { type: "text", text: "Yes" },
      ],
      tool_calls: [
        {
          id: callId,
          type: "function",
          function: { name: "files_Read", arguments: '{"path":"a"}' },
        },
      ],
    },
    { role: "tool", tool_call_id: callId, name: "files_Read", content: "Error: Bad" },
    {
      role: "user",
      content: [
        { type: "text", text: "Images returned by the tool calls above:" },
        imageItem("one"),
        { type: "text", text: "And?" },
      ],
    },
  ]);
  server.assertClean();

  // A model that neither reasons nor sees gets none of it.
  const plain = chatRequest({ model: "codestral-2508", messages: messages.slice(0, 2) });
  await eventsOf(
    adapter.stream({ ...plain, messages: [...plain.messages, madeMessage("user", "So?")] }),
  );
  expect(server.asked[1]?.body.messages).toEqual([
    {
      role: "user",
      content:
        'Look\n\n[Attached file "a.pdf" (application/pdf) is not supported by this model.]\n\nSo?',
    },
  ]);
});

test("an image that the service can't read is left out from then on", async () => {
  // 300 bytes make 400 characters of base64, but the error quotes only the first 200, so the image
  // has to be recognised by the beginning of its data.
  const broken = "x".repeat(300);
  const message = `The image data:image/png;base64,${btoa(broken).slice(0, 200)} could not be loaded as a valid image.`;
  const adapter = await start({
    rules: [
      { match: { use: 1 }, reply: [{ fault: "bad-image", message }] },
      { reply: [{ text: "Hi" }] },
    ],
  });
  const request = chatRequest({ messages: [madeMessage("user", [image(broken), image("fine")])] });
  // The first turn needs two requests, the refused one and its repetition. The second turn needs
  // one, because the image is already known to be unreadable.
  for (let turn = 0; turn < 2; turn++) {
    expect((await eventsOf(adapter.stream(request))).at(-1)).toMatchObject({ reason: "end" });
  }
  const note = { type: "text", text: "[An image that the model server could not read.]" };
  const sent = server.asked.map(({ body }) => body.messages);
  const without = [{ role: "user", content: [note, imageItem("fine")] }];
  // Three requests were sent in all; after the first, both put the note where the image was and
  // keep the other image.
  expect(sent.slice(1)).toEqual([without, without]);
  // One line for both turns shows that the second never met the error again.
  expect(log).toEqual([expect.stringMatching(/: HTTP 400; .*: asking again without it$/)]);
});

// The same effort is sent differently per model: "low" turns into "high" for one, and "medium"
// into "low" for another. No effort is sent as "none" for the first model and left out for the GLM
// model. Codestral and the unknown model get no effort at all. A temperature of 2 is lowered to
// 1.5, and the owner of the queue serves as the cache key.
test.each<[string, Partial<ChatRequest>, object]>([
  ["mistral-medium-latest", {}, { reasoning_effort: "none" }],
  ["mistral-medium-latest", { effort: "low" }, { reasoning_effort: "high" }],
  ["zai-glm-5-3", { effort: "medium" }, { reasoning_effort: "low" }],
  ["zai-glm-5-3", { effort: "ultracode" }, { reasoning_effort: "high" }],
  ["zai-glm-5-3", {}, {}],
  ["codestral-2508", { effort: "max", temperature: 2 }, { temperature: 1.5 }],
  ["unheard-of", { effort: "max", queue: { owner: "s1" } }, { prompt_cache_key: "s1" }],
])("%s is asked for what it can do: %j", async (model, asked, sent) => {
  const adapter = await start();
  await eventsOf(adapter.stream(chatRequest({ model, ...asked })));
  // The whole body is compared, so a field too many fails as well.
  expect(server.asked[0]?.body).toEqual({
    model,
    messages: [{ role: "user", content: "Hello" }],
    stream: true,
    max_tokens: 1000,
    ...sent,
  });
  server.assertClean();
});

test("each chat model is listed once, and its aliases behave like it", async () => {
  const adapter = await start({
    models: [
      { id: "new-latest", name: "new-2701", thinking: true, entry: { aliases: ["new-2701"] } },
      { id: "new-2701", thinking: true, entry: { aliases: ["new-latest"] } },
      { id: "mistral-large-2512", context: 40_000, tools: false },
      { id: "old", entry: { archived: true } },
      { id: "past", entry: { deprecation: "2020-01-01T00:00:00Z" } },
      { id: "ocr", entry: { capabilities: { completion_chat: false } } },
    ],
    rules: [{ reply: [{ text: "Hi" }] }],
  });
  // Of six entries two remain; the rest pattern would catch any further one.
  const [fresh, large, ...others] = await adapter.listModels();
  expect(others).toEqual([]);
  expect(fresh).toMatchObject({
    modelId: "new-2701",
    contextLength: 131_072,
    maxOutput: 32_768,
    capabilities: { tools: "native", vision: false, reasoning: "effort" },
    effortLevels: ["high"],
  });
  // The display name, vision and PDF support aren't in the scripted entry, so they have to come
  // from what is known about the id. The scripted context of 40,000 also bounds the output.
  expect(large).toMatchObject({
    displayName: "Mistral Large 3",
    maxOutput: 40_000,
    capabilities: { tools: "prompted", vision: true, pdf: true, reasoning: "none" },
  });
  // The alias isn't in the list, yet it must get the same effort mapping as the listed name: "low"
  // is sent as "high".
  await eventsOf(adapter.stream(chatRequest({ model: "new-latest", effort: "low" })));
  expect(server.asked[0]?.body.reasoning_effort).toBe("high");
  expect(await adapter.health()).toMatchObject({ ok: true });
  // Without a subscription the method is missing altogether, so callers can test for it.
  expect(adapter.planUsage).toBeUndefined();
});

test("a Vibe subscription tells its allowance, also when it is used up", async () => {
  const adapter = await start([{ fault: "quota" }], "mistral-vibe");
  const { signal } = new AbortController();
  // The allowance can be asked for although the script lets every reply fail for lack of quota.
  expect(await adapter.planUsage?.(signal)).toEqual({
    usedPercent: 12.5,
    resetsAt: Date.UTC(2027, 0),
    plan: "Pro",
  });
  // The refusal is the very first event, with no content before it.
  const [finish] = await eventsOf(adapter.stream(chatRequest()));
  const message = expect.stringMatching(/limit reached: .*billing period, or turn on pay-as/);
  expect(finish).toMatchObject({ error: { code: "provider_quota", message } });
  // With the server gone, the allowance becomes null instead of an exception, so a failed lookup
  // doesn't disturb the caller.
  await server.close();
  expect(await adapter.planUsage?.(signal)).toBeNull();
});
