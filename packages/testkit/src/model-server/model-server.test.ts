/*
 * Drives a scripted model server over real HTTP and checks the streams, status codes, refusals and
 * log that come of it. A test first calls `start`, which sets the shared `server`, then sends
 * requests through `ask`, whose address comes from that server. What comes back is read as raw
 * text or cut into events by `eventsOf`. The server also keeps a log, and `assertClean` throws
 * when a request in it was refused as malformed or found no rule. The server is closed after each
 * test, so neither rules nor log carry over.
 */
import { afterEach, expect, test } from "vitest";
import { asObjects, type JsonObject, parseJson } from "./json.ts";
import { type ModelServer, type ModelServerOptions, startModelServer } from "./model-server.ts";
import type { Step } from "./script.ts";
import type { ServiceName } from "./services.ts";

let server: ModelServer;
afterEach(() => server.close());

const hello = { role: "user", content: "Hello" };
/**
 * `args` is JSON text, not an object, since Chat Completions carries a call's arguments as a
 * string.
 */
const call = (id: string, args = "{}") => ({
  id,
  type: "function",
  function: { name: "Read", arguments: args },
});

/**
 * A bare list of steps becomes a single rule without a `match`, which fits whatever a model is
 * asked.
 */
async function start(options: ModelServerOptions | Step[]): Promise<void> {
  server = await startModelServer(
    Array.isArray(options) ? { rules: [{ reply: options }] } : options,
  );
}

/**
 * Fields of `body` replace the defaults whole: giving `messages` drops the hello. `init` is spread
 * last, so it can add a signal or a redirect mode, but a `body` in it would displace the one built
 * here.
 */
function ask(body: JsonObject = {}, service: ServiceName = "openai-compatible", init = {}) {
  const whole = { model: "m", messages: [hello], stream: true, ...body };
  return fetch(`${server.url(service)}/v1/chat/completions`, {
    method: "POST",
    body: JSON.stringify(whole),
    ...init,
  });
}

/**
 * The closing `[DONE]` and the empty string after the last blank line are no JSON objects. The
 * tests count on their being dropped, so that `at(-1)` is the last real event.
 */
function eventsOf(text: string): JsonObject[] {
  return asObjects(text.split("\n\n").map((event) => parseJson(event.replace(/^data: /, ""))));
}

test("plays text, reasoning and calls as Chat Completions", async () => {
  await start([
    { thinking: "Hmm", pieces: 2 },
    { text: "Grüße 🌍", pieces: 7 },
    { call: "Read", args: { path: "a" }, id: "c1" },
    { usage: { input: 9, output: 4 } },
  ]);
  const text = await (await ask({ stream_options: { include_usage: true } })).text();
  expect(text.endsWith("data: [DONE]\n\n")).toBe(true);
  const events = eventsOf(text);
  const choices = events.flatMap((event) => asObjects(event.choices));
  // `pieces` is the size of a piece, not their number: "Hmm" by 2 gives "Hm" and "m". The second
  // text has 7 characters but 8 UTF-16 units, so it stays whole at 7 only if the emoji counts as
  // one.
  expect(choices.map((choice) => choice.delta).slice(0, 4)).toEqual([
    { reasoning_content: "Hm" },
    { reasoning_content: "m" },
    { content: "Grüße 🌍" },
    { tool_calls: [{ index: 0, id: "c1", type: "function", function: expect.anything() }] },
  ]);
  expect(choices.at(-1)).toMatchObject({ finish_reason: "tool_calls" });
  expect(events.at(-1)).toMatchObject({ usage: { prompt_tokens: 9, completion_tokens: 4 } });
  server.assertClean();
});

test("the first rule that fits answers, also by its use", async () => {
  await start({
    rules: [
      { match: { kind: "title" }, reply: [{ text: "A title" }] },
      { match: { use: 1 }, reply: [{ fault: "bad-key" }] },
      { match: { use: 2, last: /hel+o/i }, reply: [{ fault: "busy", retryAfter: 7 }] },
      { match: { over: 500 }, reply: [{ fault: "too-long" }] },
      { match: { last: "Hello" }, reply: [{ text: "Hi" }] },
    ],
  });
  // The same request gets three answers in turn: 401 by the rule for use 1, 503 by the one for use
  // 2, then "Hi", since neither fits a third time. The title rule stands first but does not fit a
  // plain "Hello".
  expect((await ask()).status).toBe(401);
  const busy = await ask();
  expect([busy.status, busy.headers.get("retry-after")]).toEqual([503, "7"]);
  expect(await (await ask()).text()).toContain("Hi");
  const title = { messages: [{ role: "user", content: "First message:\nHello" }] };
  // A text can be split across events, so the raw stream is searched for the first six of the
  // seven characters.
  expect(await (await ask(title)).text()).toContain("A titl");
  // The last message is still "Hello", but the padding in `user` takes the whole body over 500
  // characters. The rule for length must stand before the one for "Hello" to win here.
  expect((await ask({ user: "x".repeat(500) })).status).toBe(400);
  // Faults that a rule asked for are no complaints, so the log is still clean after 401, 503 and
  // 400. Only the request that no rule fits spoils it.
  server.assertClean();
  expect((await ask({ messages: [{ role: "user", content: "Bye" }] })).status).toBe(500);
  expect(() => server.assertClean()).toThrow('no rule for "Bye"');
});

const assistant = { role: "assistant", content: null };
// Each `problem` must occur both in the answer and in the complaint. A call may lack its result
// before another message or at the end of the history. `[1]` is valid JSON but no object.
// `JSON.stringify` writes half a surrogate pair as an escape, which the server finds in the raw
// text.
test.each<[problem: string, body: JsonObject]>([
  ["c1", { messages: [hello, { ...assistant, tool_calls: [call("c1")] }, hello] }],
  ["c1", { messages: [hello, { ...assistant, tool_calls: [call("c1")] }] }],
  ["role 'tool'", { messages: [hello, { role: "tool", tool_call_id: "c1", content: "" }] }],
  ["JSON object", { messages: [{ ...assistant, tool_calls: [call("c1", "[1]")] }] }],
  ["content can only", { messages: [assistant] }],
  ["non-empty", { messages: [{ role: "user", content: [{ type: "text", text: "" }] }] }],
  ["surrogate", { messages: [{ role: "user", content: "cut \ud83d" }] }],
  ["surrogate", { messages: [{ role: "user", content: "cut \ude00" }] }],
  ["tool_choice", { tool_choice: "auto" }],
])("refuses what the real servers refuse: %s", async (problem, body) => {
  // This rule would fit every body below, so a 400 shows that the request is checked before a rule
  // is looked for.
  await start([{ text: "never" }]);
  const response = await ask(body);
  expect(response.status).toBe(400);
  expect(await response.text()).toContain(problem);
  expect(() => server.assertClean()).toThrow(problem);
});

test("takes a whole history with calls, results and characters of two halves", async () => {
  await start([{ text: "ok" }]);
  // The first text holds a backslash and the letters "ud83d", which JSON writes with two
  // backslashes, so it must not pass for half a pair. The results come in the other order than
  // their calls, and one is empty: both are allowed.
  const messages = [
    { role: "user", content: "\\ud83d 😀" },
    { ...assistant, tool_calls: [call("c1"), call("c2")] },
    { role: "tool", tool_call_id: "c2", content: "" },
    { role: "tool", tool_call_id: "c1", content: "b" },
    hello,
  ];
  expect((await ask({ messages })).status).toBe(200);
});

test("breaks the stream as told", async () => {
  // Each request below uses up the rule of its number, so the order of the requests must follow
  // the order of the rules.
  await start({
    rules: [
      { match: { use: 1 }, reply: [{ text: "cut" }, { fault: "close" }] },
      { match: { use: 2 }, reply: [{ text: "cut" }, { fault: "reset" }] },
      { match: { use: 3 }, reply: [{ text: "cut" }, { fault: "busy" }] },
      { match: { use: 4 }, reply: [{ fault: "br" }, { text: "small" }, { fault: "comment" }] },
      { match: { use: 5 }, reply: [{ fault: "error", status: 502, body: "<html>" }] },
      { match: { use: 6 }, reply: [{ fault: "redirect", to: "/elsewhere", status: 302 }] },
    ],
  });
  const closed = await (await ask()).text();
  expect(eventsOf(closed)).toHaveLength(1);
  // After `close` the text could still be read to its end, while `reset` makes reading fail. The
  // chain covers a failure in `fetch` as well as one in `text`.
  await expect(ask().then((response) => response.text())).rejects.toThrow();
  // The text has already gone out with its status, so the fault can only follow as an event in the
  // stream.
  expect(eventsOf(await (await ask()).text()).at(-1)).toMatchObject({
    error: { message: "Overloaded" },
  });
  const small = await ask();
  expect(small.headers.get("content-encoding")).toBe("br");
  expect(await small.text()).toMatch(/small.*: keep-alive.*\[DONE\]/s);
  const page = await ask();
  expect([page.status, await page.text()]).toEqual([502, "<html>"]);
  // Without `manual`, `fetch` would follow the redirect and hide the 302. The request goes to
  // another service, yet meets use 6, because all services share one rule book.
  expect((await ask({}, "lm-studio", { redirect: "manual" })).status).toBe(302);
});

test("sends one byte at a time", async () => {
  await start([{ fault: "one-byte" }, { text: "ü" }]);
  const response = await ask();
  const sizes: number[] = [];
  for await (const chunk of response.body ?? []) sizes.push(chunk.length);
  const bytes = sizes.reduce((sum, size) => sum + size, 0);
  // Some bytes may still arrive together, so a tenth is left as slack: 200 bytes must come in more
  // than 180 chunks.
  expect(sizes.length).toBeGreaterThan(bytes * 0.9);
});

test("logs when a client hangs up and how many ask at once", async () => {
  await start([{ text: "one" }, { fault: "silence" }]);
  const leave = new AbortController();
  // `fetch` resolves once the headers are there, and `silence` keeps both replies open, so the two
  // still overlap when they are counted.
  await Promise.all([1, 2].map(() => ask({}, "llama-server", { signal: leave.signal })));
  expect(server.mostAtOnce("m")).toBe(2);
  leave.abort();
  // The server learns of the hang-up some time after the abort, hence the polling.
  await expect.poll(() => server.asked.every((request) => request.hungUp)).toBe(true);
});

test("a rule for a route changes what it answers, or only when", async () => {
  await start({
    models: [{ id: "big", context: 9000 }],
    rules: [
      { match: { route: "/health" }, reply: [{ fault: "loading" }] },
      { match: { route: "/props", use: 1 }, reply: [{ json: { total_slots: 4 } }] },
      { match: { route: "/props" }, reply: [{ wait: 5 }] },
    ],
  });
  const get = async (path: string) => {
    const response = await fetch(server.url("llama-server") + path);
    return { status: response.status, body: await response.json() };
  };
  expect(await get("/health")).toMatchObject({ status: 503 });
  expect((await get("/props")).body).toEqual({ total_slots: 4 });
  // A rule with nothing but a wait delays the route and then lets the service give its own answer,
  // here with the context of the scripted model.
  expect((await get("/props")).body).toMatchObject({
    default_generation_settings: { n_ctx: 9000 },
  });
  expect((await ask({ model: "small" })).status).toBe(404);
  // A text step cannot answer a route without a model. The error breaks the connection, so the
  // client's `fetch` rejects, and its message is kept as the complaint.
  server.rules.replace([{ match: { route: "/health" }, reply: [{ text: "no model here" }] }]);
  await expect(get("/health")).rejects.toThrow();
  expect(() => server.assertClean()).toThrow("needs a model's route");
});
