/*
 * Tests both directions of tool calling in plain text. For the way back, a made adapter streams
 * pieces of text through `withPromptedTools`, and the events are gathered into the plain text, the
 * calls and the last event. For the way out, `promptedRequest` is given a history with calls and
 * results, and the rewritten messages and system prompt are compared. The tests of replies share
 * one tool, whose strict schema lets wrong arguments show up as errors.
 */
import type { StopReason } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { madeMessage } from "../../sessions/made-message.ts";
import type { ChatRequest, ModelAdapter, StreamEvent } from "../model-adapter.ts";
import { promptedRequest, withPromptedTools } from "./prompted-tools.ts";
import { INVALID_TOOL_CALL } from "./tool-input-validator.ts";

/**
 * The spaces around the description are there to be trimmed, which the last test checks. With
 * `path` required and no other property allowed, an input of `{"file":1}` breaks two rules at
 * once.
 */
const tools = [
  {
    name: "Read",
    description: " Reads a file. ",
    inputSchema: {
      $schema: "https://json-schema.org/draft/2020-12/schema",
      type: "object",
      properties: { path: { type: "string" } },
      required: ["path"],
      additionalProperties: false,
    },
  },
];

function request(options: Partial<ChatRequest> = {}): ChatRequest {
  const { signal } = new AbortController();
  return { model: "m", system: [], messages: [], maxOutputTokens: 9, signal, tools, ...options };
}

/** The text, the calls and the end of a reply that the model writes in these pieces. */
async function reply(pieces: string[], reason: StopReason = "end") {
  // Each piece becomes a text event of its own, so the array decides where the parser sees the
  // text cut.
  const adapter: ModelAdapter = {
    type: "ollama",
    listModels: async () => [],
    health: async () => ({ ok: true, latencyMs: 1, warnings: [] }),
    async *stream() {
      for (const delta of pieces) yield { type: "text", delta };
      yield { type: "finish", reason };
    },
  };
  const events: StreamEvent[] = [];
  for await (const event of withPromptedTools(adapter).stream(request())) events.push(event);
  // Names come from the start events and inputs from the end events. They are paired by position
  // below, which holds as long as calls end in the order in which they start.
  const names = events.flatMap((event) => (event.type === "tool_call_start" ? [event.name] : []));
  const inputs = events.flatMap((event) => (event.type === "tool_call_end" ? [event.input] : []));
  return {
    text: events.map((event) => (event.type === "text" ? event.delta : "")).join(""),
    calls: names.map((name, at) => [name, inputs[at]]),
    end: events.at(-1),
  };
}

const read = [["Read", { path: "a.md" }]];
const json = '{"name":"Read","arguments":{"path":"a.md"}}';

test("a call is found however its text is cut, and nothing after it counts", async () => {
  const whole = `Let me see. 1 < 2 <tool_call>${json}</tool_call> Result: <tool_call>${json}</tool_call>`;
  // The text comes whole, then character by character, then cut right after each `<tool_`, so that
  // an opening tag is split over two pieces.
  for (const pieces of [[whole], [...whole], whole.split(/(?<=<tool_)/)]) {
    // The lone `<` in "1 < 2" stays text. "Result:" and the second call are dropped, and the
    // adapter's reason "end" has become "tool_use".
    expect(await reply(pieces)).toEqual({
      text: "Let me see. 1 < 2 ",
      calls: read,
      end: { type: "finish", reason: "tool_use" },
    });
  }
  // The beginning of a tag that is never completed is ordinary text, so it must still come out
  // when the reply ends.
  expect(await reply(["1 ", "<", "tool"])).toMatchObject({
    text: "1 <tool",
    end: { reason: "end" },
  });
});

// An array is the list of calls expected, a pattern is the error expected. The readable rows vary
// the form: a code fence, "parameters" or "input" for "arguments", arguments as a JSON string, and
// JSON without quotes or closing brackets.
test.each([
  ["```json\n%s\n```".replace("%s", json), read],
  ['{"name":"Read","parameters":{"path":"a.md"}}', read],
  ['{"name":"Read","arguments":"{\\"path\\":\\"a.md\\"}"}', read],
  ["{name: 'Read', input: {path: 'a.md'", read],
  ["}{", /^The tool call is not valid JSON \(.+\)\.$/],
  ['{"tool":"Read"}', /^The tool call has no "name"\.$/],
  ['{"name":"Read","arguments":[1]}', /^"arguments" must be a JSON object\.$/],
  ['{"name":"Write"}', /^Unknown tool "Write"\. Available tools: Read\.$/],
  [
    '{"name":"Read","arguments":{"file":1}}',
    /^Invalid arguments for "Read": \/ .+; \/ .+\("file"\)\.$/,
  ],
])("the call %s", async (body, result) => {
  // The line breaks around the body are missing from the `raw` expected below, so they don't count
  // as part of the call.
  const { calls } = await reply([`<tool_call>\n${body}\n</tool_call>`]);
  if (Array.isArray(result)) expect(calls).toEqual(result);
  else
    expect(calls).toEqual([
      [INVALID_TOOL_CALL, { error: expect.stringMatching(result), raw: body }],
    ]);
});

test("a call without its end counts unless the reply was cut", async () => {
  const open = [`<tool_call>${json}`];
  expect(await reply(open)).toMatchObject({ calls: read, end: { reason: "tool_use" } });
  // The JSON is complete here, yet the call is refused: after the token limit an unclosed call
  // can't be told from a shortened one.
  expect((await reply(open, "max_tokens")).calls).toEqual([
    [
      INVALID_TOOL_CALL,
      { error: "The tool call was cut off by the output token limit.", raw: json },
    ],
  ]);
  expect(await reply(open, "aborted")).toMatchObject({ calls: [], end: { reason: "aborted" } });
  // `open` holds a single string, so the template gives just that string. A closed call is kept
  // even when the reply then fails, but the reason stays "error".
  const failed = await reply([`${open}</tool_call>`], "error");
  expect(failed).toMatchObject({ calls: read, end: { reason: "error" } });
});

test("the model reads its tools, its own calls and their results as text", () => {
  const image = { type: "image", mime: "image/png", blob: "0" } as const;
  // This can't be parsed, so it shows that an unreadable call goes back word for word and not as
  // new JSON.
  const raw = "{name: oops";
  const messages = [
    madeMessage("user", [{ type: "text", text: "Go" }]),
    madeMessage("assistant", [
      { type: "tool_call", id: 'c"1', name: "Read", input: { path: "a.md" } },
    ]),
    madeMessage("tool", [
      {
        type: "tool_result",
        callId: 'c"1',
        content: [{ type: "text", text: "no such file" }, image],
        isError: true,
      },
    ]),
    madeMessage("user", [{ type: "text", text: "Again" }]),
    madeMessage("assistant", [
      { type: "tool_call", id: "c2", name: INVALID_TOOL_CALL, input: { raw } },
    ]),
  ];
  const prompted = promptedRequest(
    request({ messages, system: [{ text: "Be kind.", cache: true }] }),
  );
  // The tool's message takes the user's role and joins with the user message after it: five
  // messages become four. The image follows the result's text as a part of its own.
  expect(prompted.messages.map(({ role, parts }) => [role, parts])).toEqual([
    ["user", [{ type: "text", text: "Go" }]],
    ["assistant", [{ type: "text", text: `<tool_call>${json}</tool_call>` }]],
    [
      "user",
      [
        {
          type: "text",
          text: '<tool_result name="Read" id="c&quot;1" error="true">\nno such file\n</tool_result>',
        },
        image,
        { type: "text", text: "Again" },
      ],
    ],
    ["assistant", [{ type: "text", text: `<tool_call>${raw}</tool_call>` }]],
  ]);
  // Joining adds parts to a message of the output; the caller's own tool message must keep its
  // single part.
  expect(messages[2]?.parts).toHaveLength(1);
  expect(prompted.tools).toBeUndefined();
  expect(prompted.system[1]?.text).toMatch(
    /^# Tools\n\n.*\n\n### Read\nReads a file\.\nArguments JSON Schema: \{"\$schema".*\}$/s,
  );
  // Without tools on offer the system prompt gains nothing, but the history is still turned into
  // text.
  const untold = promptedRequest(request({ messages, toolChoice: "none" }));
  expect(untold.system).toEqual([]);
  expect(untold.messages).toEqual(prompted.messages);
});
