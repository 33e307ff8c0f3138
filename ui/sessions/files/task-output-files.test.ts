/*
 * Checks which written paths count as a folder's output, and in what order. The first test mixes
 * repeated, outside, failed and unanswered writes; the second has the session move between two
 * folders and back.
 */
import type { Part } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { call, trialMessage } from "../../conversation/trial-messages.ts";
import { taskOutputFiles } from "./task-output-files.ts";

test("a task’s files are those that it wrote in its folder, the newest last", () => {
  const paths = [
    "notes.md",
    "/home/ada/bread/out/./table.csv",
    "notes.md",
    "../x.txt",
    "/home/ada/bread-old/a.txt",
    "/etc/hosts",
    "failed.txt",
    "C:\\bread\\a.txt",
  ];
  const calls = paths.map((file_path, index) => call(`${index}`, "Write", { file_path }));
  const results = calls.map(
    (_, index): Part => ({
      type: "tool_result",
      callId: `${index}`,
      content: [],
      ...(paths[index] === "failed.txt" && { isError: true }),
    }),
  );
  // The Edit call has no result among the parts, so its file must not show up yet.
  const messages = [
    trialMessage({ id: "a", parts: [...calls, call("still running", "Edit", { file_path: "b" })] }),
    trialMessage({ id: "t", role: "tool", parts: results }),
  ];
  const written = (root: string) => taskOutputFiles(messages, root).map(({ path }) => path);
  // The second write of notes.md moves it behind table.csv. "bread-old" starts with the root's
  // text but has no separator after it, so it is left out.
  expect(written("/home/ada/bread")).toEqual(["out/table.csv", "notes.md"]);
  expect(written("C:\\bread")).toEqual(["notes.md", "a.txt"]);
});

test("what was written before a move stays in the folder that the session left", () => {
  const write = (id: string, file_path: string) => [
    trialMessage({ id: `a${id}`, parts: [call(id, "Write", { file_path })] }),
    trialMessage({
      id: `t${id}`,
      role: "tool",
      parts: [{ type: "tool_result", callId: id, content: [] }],
    }),
  ];
  // A move is a notice inside a user message. Its "from" root is what tells where the earlier
  // relative paths belonged.
  const move = (from: string, to: string) => {
    const folder = (root: string) => ({ workspaceId: root, root });
    const notice = { kind: "moved", from: folder(from), to: folder(to) } as const;
    return trialMessage({ id: to, role: "user", parts: [{ type: "context", text: "", notice }] });
  };
  const messages = [
    ...write("1", "bread.md"),
    move("/bread", "/tides"),
    ...write("2", "tides.md"),
    move("/tides", "/bread"),
    ...write("3", "rye.md"),
  ];
  const written = (root: string) => taskOutputFiles(messages, root).map(({ path }) => path);
  expect(written("/bread")).toEqual(["bread.md", "rye.md"]);
});
