import { expect, test } from "vitest";
import { call, madeMessage, result } from "../../sessions/made-message.ts";
import { answerDanglingToolCalls } from "./dangling-calls.ts";

test("every tool call gets a result, in the message where providers look for it", () => {
  const calls = [call("1"), call("2"), call("3")];
  const history = [
    madeMessage("assistant", calls, { id: "a" }),
    madeMessage("tool", [result("2", "done")], { id: "b" }),
    madeMessage("assistant", [call("4")], { id: "c", author: "me" }),
    madeMessage("user", "Stop", { id: "d" }),
    madeMessage("assistant", [call("5")], { id: "e" }),
  ];
  const before = structuredClone(history);
  const answered = answerDanglingToolCalls(history);
  expect(
    answered.map(({ id, parts }) => [
      id,
      ...parts.flatMap((part) => (part.type === "tool_result" ? part.callId : [])),
    ]),
  ).toEqual([
    ["a"],
    ["b", "2", "1", "3"],
    ["c"],
    ["c:cancelled", "4"],
    ["d"],
    ["e"],
    ["e:cancelled", "5"],
  ]);
  expect(answered[3]).toMatchObject({
    role: "tool",
    parentId: "c",
    author: "me",
    parts: [{ isError: true, content: [{ text: "Cancelled before the tool ran." }] }],
  });
  expect(history).toEqual(before);
});
