/*
 * Sends requests through a scripted model server and checks the Responses format from outside: the
 * order of events, the refusals, and the variants that the ChatGPT backend and Copilot make of it.
 * Most cases go through ask, which starts a server with one rule, lays the given fields over a
 * valid body and reads the whole reply. The server is a shared variable, so that one hook can
 * close it after each test.
 */
import { afterEach, expect, test } from "vitest";
import type { JsonObject } from "./json.ts";
import { type ModelServer, startModelServer } from "./model-server.ts";
import type { Step } from "./script.ts";

/**
 * Holds only the latest server. A test that starts a second one must close the first itself, since
 * the hook can no longer reach it.
 */
let server: ModelServer;
afterEach(() => server.close());

const hello = { type: "message", role: "user", content: [{ type: "input_text", text: "Hello" }] };
const call = { type: "function_call", call_id: "c1", name: "Read", arguments: "{}" };
const output = { type: "function_call_output", call_id: "c1", output: "" };
const reasoning = { type: "reasoning", id: "rs_1", summary: [], encrypted_content: "abc" };

async function ask(
  body: JsonObject,
  reply: Step[] = [],
  url = "https://api.openai.com/v1/responses",
  headers = {},
) {
  server = await startModelServer({ rules: [{ reply }] });
  // The defaults pass all checks, so a refused case fails because of the fields it lays over them.
  const whole = { model: "gpt-5.5", input: [hello], stream: true, store: false, ...body };
  const response = await server.fetch(url, {
    method: "POST",
    headers: { authorization: "Bearer key", ...headers },
    body: JSON.stringify(whole),
  });
  return { status: response.status, headers: response.headers, text: await response.text() };
}

function eventsOf(text: string) {
  // Picks the data lines alone; the event lines repeat the type that the JSON holds already.
  return [...text.matchAll(/^data: (.*)$/gm)].map((match) => JSON.parse(match[1] ?? ""));
}

test("plays each step as an output item", async () => {
  // The blank line makes two summary parts. The usage step produces no event of its own and shows
  // up only in the last one.
  const { text } = await ask({}, [
    { thinking: "One\n\nTwo" },
    { text: "No.", refusal: true },
    { call: "Read", args: { a: 1 }, id: "c1", pieces: 20 },
    { usage: { input: 50, cached: 20, output: 7, reasoning: 3 } },
  ]);
  const events = eventsOf(text);
  // One row holds the start of the reply and the first summary part. The arguments are seven
  // characters with pieces set to 20, and one delta is expected.
  expect(events.map((event) => event.type.replace("response.", ""))).toEqual([
    ...["created", "output_item.added", "reasoning_summary_part.added"],
    ...["reasoning_summary_text.delta", "reasoning_summary_part.added"],
    ...["reasoning_summary_text.delta", "output_item.done"],
    ...["output_item.added", "refusal.delta", "output_item.done"],
    ...["output_item.added", "function_call_arguments.delta", "function_call_arguments.done"],
    ...["output_item.done", "completed"],
  ]);
  expect(events.at(-2).item).toMatchObject({ call_id: "c1", arguments: '{"a":1}' });
  expect(events.at(-1).response.usage).toMatchObject({ input_tokens: 50, output_tokens: 7 });
});

// Each row reaches one check. Bad shapes and unknown fields such as max_tokens stop at the schema;
// unpaired calls, outputs and reasoning at the look through the items; temperature and effort at
// the model's own rules, where gpt-5.5 is the default model.
test.each<[problem: string, body: JsonObject]>([
  ["No tool output found for function call c1", { input: [hello, call] }],
  ["No tool call found", { input: [hello, output] }],
  ["without its required following item", { input: [hello, reasoning, hello] }],
  ["not persisted", { input: [{ type: "reasoning", summary: [] }, call, output] }],
  ["JSON object", { input: [{ ...call, arguments: "" }, output] }],
  ["non-empty", { input: [{ ...hello, content: [{ type: "input_text", text: "" }] }] }],
  ["temperature", { temperature: 1 }],
  ["reasoning.effort", { model: "gpt-4o", reasoning: { effort: "low" } }],
  ["max_tokens", { max_tokens: 100 }],
])("refuses what the real API refuses: %s", async (problem, body) => {
  const { status, text } = await ask(body);
  expect([status, text]).toEqual([400, expect.stringContaining(problem)]);
});

test("the ChatGPT backend takes fewer fields and tells the plan's usage", async () => {
  const url = "https://chatgpt.com/backend-api/codex/responses";
  const account = { "chatgpt-account-id": "a" };
  const good = await ask({ instructions: "Be kind." }, [{ text: "Hi" }], url, account);
  expect(eventsOf(good.text).at(-1).type).toBe("response.completed");
  expect(good.headers.get("x-codex-primary-used-percent")).toBe("12");
  // The next ask overwrites the variable, so this server has to be closed first.
  await server.close();
  // A limit of 100 is valid in the ordinary Responses schema, so this refusal belongs to the
  // backend alone.
  const body = { instructions: "Be kind.", max_output_tokens: 100 };
  expect((await ask(body, [], url, account)).text).toContain("max_output_tokens");
});

test("Copilot serves each model on its own endpoints and chooses one itself", async () => {
  // The model lists only /responses, which is why the same model is refused on /chat/completions
  // and served on the other path.
  const models = [{ id: "gpt-5.5", entry: { supported_endpoints: ["/responses"] } }];
  server = await startModelServer({ models, rules: [{ reply: [{ text: "Hi" }] }] });
  const post = async (path: string, body: JsonObject) => {
    const headers = {
      authorization: "Bearer token",
      "editor-version": "vscode/1.95.0",
      "x-interaction-id": "one",
      "x-github-api-version": "2026-08-01",
    };
    const init = { method: "POST", headers, body: JSON.stringify(body) };
    const response = await server.fetch(`https://api.githubcopilot.com${path}`, init);
    return { status: response.status, text: await response.text() };
  };
  const body = { model: "gpt-5.5", stream: true };
  expect(await post("/chat/completions", { ...body, messages: [hello] })).toMatchObject({
    status: 400,
    text: expect.stringContaining("not accessible"),
  });
  expect(await post("/responses", { ...body, store: false, input: [hello] })).toMatchObject({
    status: 200,
  });
  // With a single model on the server, the automatic choice can only be that one.
  const auto = await post("/auto", { prompt: "Hello", tier: "balance" });
  expect(JSON.parse(auto.text)).toMatchObject({ selected_model: { id: "gpt-5.5" } });
});
