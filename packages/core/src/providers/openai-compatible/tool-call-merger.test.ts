import { expect, test } from "vitest";
import { ToolCallMerger } from "./tool-call-merger.ts";

const fragment = (
  index: number | undefined,
  id: string | undefined,
  name?: string,
  args?: unknown,
) => ({ index, id, function: { name, arguments: args } });

const a = { name: "A", input: { x: 1 } };
const b = { name: "B", input: {} };

test.each([
  [
    "by their index, the last one first",
    [fragment(1, "b", "B"), fragment(0, "a", "A"), fragment(0, undefined, undefined, '{"x":1}')],
    [
      { id: "a", ...a },
      { id: "b", ...b },
    ],
  ],
  [
    "by their id, or as the latest call's, without an index",
    [
      fragment(undefined, "a", "A"),
      fragment(undefined, undefined, undefined, '{"x"'),
      fragment(undefined, "b", "B"),
      fragment(undefined, "a", undefined, ":1}"),
    ],
    [
      { id: "a", ...a },
      { id: "b", ...b },
    ],
  ],
  [
    "by a new name, without an index and an id",
    [fragment(undefined, undefined, "A", { x: 1 }), fragment(undefined, "null", "B", "")],
    [
      { id: expect.stringMatching(/^call_/), ...a },
      { id: expect.stringMatching(/^call_/), ...b },
    ],
  ],
  [
    "apart although they share an id",
    [fragment(0, "a", "A", '{"x":1}'), fragment(1, "a", "B")],
    [
      { id: "a", ...a },
      { id: expect.stringMatching(/^call_/), ...b },
    ],
  ],
  [
    "although all have the same index",
    [
      fragment(0, "a", "A", '{"x"'),
      fragment(0, undefined, undefined, ":1}"),
      fragment(0, "b", "B", "{"),
      fragment(0, undefined, undefined, "}"),
    ],
    [
      { id: "a", ...a },
      { id: "b", ...b },
    ],
  ],
  [
    "also when the name comes last or never",
    [
      fragment(0, undefined, undefined, '{"x":'),
      fragment(0, "a", "A", "1}"),
      fragment(1, "b", "", "{}"),
    ],
    [
      { id: "a", ...a },
      { id: "b", name: "", input: {} },
    ],
  ],
])("tells calls apart %s", (_, fragments, calls) => {
  const merger = new ToolCallMerger();
  const events = [...fragments.flatMap((each) => merger.add(each)), ...merger.finish()];
  const names = new Map<string, string>();
  const ended = [];
  for (const event of events) {
    if (event.type === "tool_call_start") names.set(event.id, event.name);
    if (event.type === "tool_call_delta") expect(names.has(event.id)).toBe(true);
    if (event.type !== "tool_call_end") continue;
    ended.push({ id: event.id, name: names.get(event.id), input: event.input });
  }
  expect(ended).toEqual(calls);
  expect(merger.size).toBe(0);
});
