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
  const messages = [
    trialMessage({ id: "a", parts: [...calls, call("still running", "Edit", { file_path: "b" })] }),
    trialMessage({ id: "t", role: "tool", parts: results }),
  ];
  const written = (root: string) => taskOutputFiles(messages, root).map(({ path }) => path);
  expect(written("/home/ada/bread")).toEqual(["out/table.csv", "notes.md"]);
  expect(written("C:\\bread")).toEqual(["notes.md", "a.txt"]);
});
