/*
 * Feeds made-up tool calls, results and context notes to carriedReference and checks what survives
 * a compaction: the last approved plan, the latest skills and the latest files. All parts sit in
 * one assistant message, since only their order counts.
 */
import type { Part } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { planApproved } from "../../permissions/approved-mode.ts";
import { call, madeMessage, result } from "../../sessions/made-message.ts";
import { carriedReference } from "./carried-reference.ts";

const carried = (...parts: Part[]) => carriedReference([madeMessage("assistant", parts)]);

test("the last approved plan is carried over", () => {
  const presented = (id: string, answer: string, isError?: true) => [
    call(id, "ExitPlanMode", { plan: `plan ${id}` }),
    result(id, answer, isError),
  ];
  const approved = `${planApproved("auto")} Start.`;
  // The third plan's result is an error and is skipped, so it doesn't clear the second.
  expect(
    carried(
      ...presented("1", approved),
      ...presented("2", approved),
      ...presented("3", "The person did not approve the plan.", true),
    ).plan,
  ).toBe("plan 2");
  expect(carried().plan).toBeNull();
});

test("the skills loaded last are carried over, each at its latest place", () => {
  const loaded = (id: string, skill: string, text: string) => [
    call(id, "Skill", { skill }),
    result(id, text),
  ];
  // The note that begins with "See" doesn't count, as the tag must open the text. The failed last
  // call doesn't move b to the end.
  const { skills } = carried(
    ...loaded("1", "a", "old a"),
    ...loaded("2", "b", "b"),
    { type: "context", text: '<skill name="R&amp;D">\nline 1\nline 2\n</skill>' },
    { type: "context", text: 'See <skill name="x">\nno\n</skill>' },
    ...loaded("3", "a", "a".repeat(9_000)),
    ...loaded("4", "c", "c"),
    call("5", "Skill", { skill: "b" }),
    result("5", "There is no skill", true),
  );
  // The order is b, R&D, a, c, and the last three stay. Reloading a replaced its old text.
  expect(skills.map(({ name, text }) => [name, text.length])).toEqual([
    ["R&D", 13],
    ["a", 8_000],
    ["c", 1],
  ]);
});

test("the files read last are carried over, each once", () => {
  const paths = [..."abcdefghijkl", "c"];
  const reads = paths.map((file_path, index) => call(`${index}`, "Read", { file_path }));
  // Reading c again moves it behind l, and of the 12 paths the oldest two, a and b, fall away. A
  // path that isn't a string is ignored.
  expect(carried(...reads, call("x", "Read", { file_path: 1 })).files.join("")).toBe("defghijklc");
});
