/*
 * Pins down which values the message schemas accept, refuse or pass through unchanged, and how a
 * message's visible text is put together. Most refused values sit just past a limit whose accepted
 * neighbour is tested too, so a shifted bound fails on one side or the other.
 */
import { expect, test } from "vitest";
import { EditPlace, Message, messageText, Notice, Part, Usage } from "./messages.ts";

/**
 * The smallest full message: nullable fields are written out as null, and optional ones are left
 * out.
 */
const message = {
  id: "m1",
  sessionId: "s1",
  parentId: null,
  role: "user",
  parts: [{ type: "text", text: "Hello" }],
  model: null,
  usage: null,
  stopReason: null,
  error: null,
  kind: "normal",
  summarizesThroughId: null,
  createdAt: 1,
};

test("a message names everything that may be null, and drops what it doesn't know", () => {
  expect(Message.parse({ ...message, later: 1 })).toStrictEqual(message);
  // Nullable is not optional here: null passes, but a missing key is refused. Each round leaves
  // out one field, and its name labels a failure.
  for (const field of [
    "parentId",
    "model",
    "usage",
    "stopReason",
    "error",
    "summarizesThroughId",
  ]) {
    const { [field]: _, ...rest } = { ...message } as Record<string, unknown>;
    expect(Message.safeParse(rest).success, field).toBe(false);
  }
  expect(Message.safeParse({ ...message, stopReason: "paused" }).success).toBe(false);
});

test("what tools and providers wrote is kept as it is", () => {
  // Tool input and replay data have no fixed shape, so nested nulls and objects must come through
  // parsing untouched.
  const parts = [
    { type: "tool_call", id: "c1", name: "Edit", input: { deep: [null, { a: 1 }] } },
    { type: "thinking", text: "", replay: { signature: "x" }, redacted: true },
  ];
  expect(parts.map((part) => Part.parse(part))).toStrictEqual(parts);
});

// A tool result may hold text and images but no thinking. Runs, lines and matches count from 1,
// and tokens are whole numbers from 0.
test.each([
  [Part, { type: "video", blob: "b" }],
  [Part, { type: "tool_result", callId: "c", content: [{ type: "thinking", text: "" }] }],
  [Notice, { kind: "news" }],
  [Notice, { kind: "loop", loopId: "l", run: 0 }],
  [Notice, { kind: "quote", text: "" }],
  [Notice, { kind: "quote", text: "x".repeat(4001) }],
  [EditPlace, { line: 0, matches: 1 }],
  [EditPlace, { line: 1, matches: 0 }],
  [Usage, { input: -1, output: 0 }],
  [Usage, { input: 1.5, output: 0 }],
])("refused, case %#", (schema, value) => {
  expect(schema.safeParse(value).success).toBe(false);
});

test.each([
  [Notice, { kind: "quote", text: "x".repeat(4000) }],
  [EditPlace, { line: 1, matches: 1 }],
  [Usage, { input: 1, output: 0, durationMs: 1.5 }],
])("accepted, case %#", (schema, value) => {
  expect(schema.parse(value)).toStrictEqual(value);
});

test("the text of a message is its text parts, a blank line apart", () => {
  const text = (value: string): Part => ({ type: "text", text: value });
  const image: Part = { type: "image", mime: "image/png", blob: "b" };
  expect(messageText([text("One"), { type: "thinking", text: "Hm" }, text("Two")])).toBe(
    "One\n\nTwo",
  );
  // An empty text part still gets its separator, so the result ends in a blank line.
  expect(messageText([text("One"), text("")])).toBe("One\n\n");
  expect(messageText([image])).toBe("");
});
