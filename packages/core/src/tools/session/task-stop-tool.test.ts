import { expect, test } from "vitest";
import { trialCall } from "../trial-call.ts";
import { createTaskStopTool } from "./task-stop-tool.ts";

test.each<[string[], object, boolean, string]>([
  [[], { all: true }, false, "No background task is running."],
  [["a", "b"], { all: true, task_id: "a" }, false, "Stopped Task a.\nStopped Task b."],
  [["a"], { task_id: "done" }, false, "Task done had already ended."],
  [
    ["a"],
    { task_ids: ["a", " gone "] },
    false,
    "Stopped Task a.\nThere is no background task gone. Running: a.",
  ],
  [[], { task_id: "gone" }, true, "There is no background task gone. None is running."],
  [
    ["a"],
    { task_id: " " },
    true,
    "Name the task to stop with `task_id` or `task_ids`, or pass `all: true` to stop every running one.",
  ],
])("with %j running, %j stops what it names", async (running, input, isError, text) => {
  const stopped: string[] = [];
  const tool = createTaskStopTool({
    running: async () => running,
    stop: async (_sessionId, id) => {
      stopped.push(id);
      return id === "gone" ? null : { title: `Task ${id}`, wasRunning: running.includes(id) };
    },
  });
  const output = await trialCall([tool], "TaskStop", input);
  expect([output.isError ?? false, output.text]).toEqual([isError, text]);
  expect(new Set(stopped).size).toBe(stopped.length);
});
