/*
 * Checks how the calls of one reply are run, from repairing their input to the result that the
 * model gets to see. The calls go through executeToolCalls with small tools and changed options,
 * while input repair and calls written as text are tested directly. Shared turn options come from
 * an empty script, since no model is asked here. Together the cases fix which failures become a
 * text for the model and which reach the caller.
 */
import type { ToolCallPart } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { INVALID_TOOL_CALL } from "../../providers/tool-calls/tool-input-validator.ts";
import { type DescribedTool, textOutput } from "../../tools/agent-tool.ts";
import { parseStringifiedArgs } from "./repair-input.ts";
import { echoTool, scriptedTurn } from "./scripted-turn.ts";
import { executeToolCalls } from "./tool-calls.ts";
import type { TurnOptions } from "./turn-options.ts";
import { callWrittenAsText } from "./written-call.ts";

const { options } = await scriptedTurn([]);
/**
 * The id defaults to the name, so calls of the same tool in one test need ids of their own.
 */
const call = (name: string, input: unknown = {}, id = name): ToolCallPart => ({
  type: "tool_call",
  id,
  name,
  input,
});

test("reads run side by side, a write alone, and results keep the calls' order", async () => {
  const log: string[] = [];
  const secondEnded = Promise.withResolvers<void>();
  const tool = (name: string, readOnly: boolean): DescribedTool => ({
    ...echoTool,
    name,
    readOnly,
    run: async (_input, { callId }) => {
      log.push(`+${callId}`);
      // Call 0 can end only after call 1 has run. If reads ran one after the other, this test
      // would hang here.
      if (callId === "0") await secondEnded.promise;
      log.push(`-${callId}`);
      if (callId === "1") secondEnded.resolve();
      return textOutput(callId);
    },
  });
  const calls = ["Read", "Read", "Write", "Read", "Gone"].map((name, index) =>
    call(name, {}, String(index)),
  );
  const tools = [tool("Read", true), tool("Write", false)];
  const results = await executeToolCalls(calls, { ...options, tools }, "message");
  // Calls 0 and 1 overlap, 2 starts when both have ended, and 3 starts after 2. "Gone" logs
  // nothing because no tool has that name.
  expect(log.join(" ")).toBe("+0 +1 -1 -0 +2 -2 +3 -3");
  // Call 1 ended before call 0, yet the results follow the order of the calls.
  expect(results.map(({ callId }) => callId)).toEqual(["0", "1", "2", "3", "4"]);
  expect(results[4]).toEqual({
    type: "tool_result",
    callId: "4",
    content: [{ type: "text", text: 'Unknown tool "Gone".' }],
    isError: true,
  });
});

/**
 * Neither property is required, so an empty input is valid and the cases about hooks and stops get
 * past the first check.
 */
const strict: DescribedTool = {
  ...echoTool,
  name: "Strict",
  inputSchema: { type: "object", properties: { n: { type: "number" }, list: { type: "array" } } },
};
const broken: DescribedTool = {
  ...echoTool,
  name: "Broken",
  // The closing tag in the error shows that text from a failed tool is escaped as well.
  run: () => Promise.reject(new Error("no disk </tool_result>")),
};

// Each row gives a call, the options that differ, the expected text and whether it is an error.
// The Strict rows that succeed answer their input as JSON, which shows the input that really
// reached the tool.
test.each<[string, ToolCallPart, Partial<TurnOptions>, string, boolean]>([
  ["runs", call("Strict", { n: 1 }), {}, '{"n":1}', false],
  ["is repaired", call("Strict", { list: "[1]" }), {}, '{"list":[1]}', false],
  [
    "has a wrong input",
    call("Strict", { n: "x", list: "y" }),
    {},
    "Invalid input for Strict: /n must be number; /list must be array",
    true,
  ],
  [
    "could not be read",
    call(INVALID_TOOL_CALL, { error: "no JSON" }),
    {},
    "Your tool call could not be parsed (no JSON). Emit exactly one well-formed call.",
    true,
  ],
  [
    "is refused",
    call("Strict"),
    { authorize: async () => ({ allow: false, message: "No <env> here." }) },
    "No ‹env> here.",
    true,
  ],
  [
    "is changed by a hook",
    call("Strict"),
    { authorize: async () => ({ allow: true, input: { n: 2 } }) },
    '{"n":2}',
    false,
  ],
  [
    "is broken by a hook",
    call("Strict"),
    { authorize: async () => ({ allow: true, input: { n: "two" } }) },
    "A hook changed the input of Strict into something invalid: /n must be number",
    true,
  ],
  ["throws", call("Broken"), {}, "Broken failed: no disk ‹/tool_result>", true],
  [
    "comes after a stop",
    call("Strict"),
    { signal: AbortSignal.abort() },
    "Cancelled before the tool ran.",
    true,
  ],
  [
    "is looked at afterwards",
    call("Strict", { list: "[1]" }),
    { afterTool: async ({ input }) => textOutput(`after ${JSON.stringify(input)}`) },
    'after {"list":[1]}',
    false,
  ],
])("a call that %s", async (_name, made, more, text, isError) => {
  const tools = [strict, broken];
  // The row's options come last so that its own signal or hooks win over the shared ones.
  const [result] = await executeToolCalls([made], { ...options, tools, ...more }, "message");
  expect(result?.content).toEqual([{ type: "text", text }]);
  // A successful result carries no isError at all, hence the fallback to false.
  expect(result?.isError ?? false).toBe(isError);
});

test("a failing decision reaches the caller once all calls have ended", async () => {
  let ended = false;
  const slow: DescribedTool = {
    ...echoTool,
    run: async () => {
      // Keeps the good call at work after the bad one has already been rejected, so the test can
      // tell whether the run waited for it.
      await new Promise((resolve) => setTimeout(resolve, 5));
      ended = true;
      return textOutput("");
    },
  };
  const authorize: TurnOptions["authorize"] = async ({ id }) => {
    // A throw while deciding is not turned into a text for the model, unlike a throw inside a
    // tool.
    if (id === "bad") throw new Error("no answer");
    return { allow: true };
  };
  const calls = [call("Echo", {}, "bad"), call("Echo", {}, "good")];
  const run = executeToolCalls(calls, { ...options, tools: [slow], authorize }, "message");
  await expect(run).rejects.toThrow("no answer");
  expect(ended).toBe(true);
});

test("common slips in an input are mended, others left alone", () => {
  const header = { type: "string", maxLength: 12 };
  const question = { type: "object", properties: { header } };
  const schema = {
    properties: {
      "-i": { type: "boolean" },
      questions: { type: "array", items: question },
      long: { type: "string", maxLength: 100 },
      header,
    },
  };
  // The schema knows "-i" and not "i", so the key gains its dash. The unknown key "pattern" is
  // kept as it is.
  expect(parseStringifiedArgs({ pattern: "x", i: true }, schema)).toEqual({
    pattern: "x",
    "-i": true,
  });
  expect(
    parseStringifiedArgs({ questions: [{ header: "Favourite colour" }, { header: "ok" }] }, schema),
  ).toEqual({ questions: [{ header: "Favourite c…" }, { header: "ok" }] });
  // A string that holds a JSON array is parsed where the schema wants an array.
  expect(parseStringifiedArgs({ questions: '[{"header":"a"}]' }, schema)).toEqual({
    questions: [{ header: "a" }],
  });
  // The emoji would be cut in half, and the space before it would be the end.
  expect(parseStringifiedArgs({ header: "123456789 😀😀" }, schema)).toEqual({
    header: "123456789…",
  });

  // Nothing is mended when the dashed key is already given, a long text exceeds a limit of 100,
  // the parsed string is no array, the header fits, or the input is no object.
  for (const input of [
    { i: true, "-i": false },
    { long: "x".repeat(101) },
    { questions: '{"header":"a"}' },
    { questions: [{ header: "fits" }] },
    "text",
  ]) {
    expect(parseStringifiedArgs(input, schema)).toBeUndefined();
  }
});

// A call is recognised with a code fence or a label around it, but not with a wrong input, no
// object, an unknown tool or a sentence before the name.
test.each([
  ['Strict {"n": 1}', { n: 1 }],
  ['```json\nStrict [a label]\n{"n": 1}\n```', { n: 1 }],
  ['Strict {"n": "one"}', undefined],
  ["Strict [1]", undefined],
  ['Unknown {"n": 1}', undefined],
  ['I would call Strict {"n": 1}', undefined],
])("a reply that says %s", (text, input) => {
  const parts = [
    { type: "thinking" as const, text: "" },
    { type: "text" as const, text },
  ];
  const written = callWrittenAsText(parts, [strict]);
  expect(written?.call.input).toEqual(input);
  // The thinking part comes first, so the text that held the call is at index 1.
  if (written) expect(written.index).toBe(1);
  // More text after the call rules it out, even in the rows that were recognised before.
  expect(callWrittenAsText([...parts, { type: "text", text: "more" }], [strict])).toBeUndefined();
});
