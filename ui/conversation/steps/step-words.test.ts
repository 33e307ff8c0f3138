/*
 * Checks the words that steps are told in: the summary of a run, the label of what happens now,
 * the line of a single step, and the counts of notices, failures and changed lines. Small builders
 * make calls, results, steps and notices with just enough in them, and most tests compare whole
 * phrases. A change to one wording therefore shows up here as a failed comparison.
 */
import type { Notice, ToolCallPart, ToolResultPart } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import type { StepItem, ToolStep } from "../transcript-types.ts";
import { backgroundCommandsText } from "./background-tasks.ts";
import { currentStepLabel } from "./current-step-label.ts";
import { describeToolStep } from "./describe-tool-step.ts";
import { displayedToolCall } from "./displayed-tool-call.ts";
import { folderLabel, pathExtension, relativeToRoot } from "./file-paths.ts";
import { noticeSummaries } from "./notice-summaries.ts";
import { changedLineCounts, failedStepCount } from "./step-counts.ts";
import { summarizeToolCalls } from "./summarize-tool-calls.ts";
import { toolImageLabel } from "./tool-image-label.ts";

/**
 * Paths in the calls are built below this folder, so the expected phrases show them shortened.
 */
const root = "/home/ada/shop";
/**
 * The id is the tool's name, so a test can point at a waiting call by that name; two calls of one
 * tool share an id.
 */
const call = (name: string, input: object = {}): ToolCallPart => ({
  type: "tool_call",
  id: name,
  name,
  input,
});
const result = (text: string, isError = false): ToolResultPart => ({
  type: "tool_result",
  callId: "",
  content: [{ type: "text", text }],
  isError,
});
/**
 * By default a step neither runs nor has a result. `more` is spread last and so wins over the
 * defaults.
 */
const step = (toolCall: ToolCallPart, more: Partial<ToolStep> = {}): ToolStep => ({
  ...{ kind: "tool", key: toolCall.name, call: toolCall, running: false, since: 0 },
  ...more,
});
const notice = (from: Notice): StepItem => ({ kind: "notice", key: "n", notice: from });
const message = (relation: "session" | "parent" | "sub-agent") =>
  notice({
    kind: "message",
    text: "Hi",
    from: { sessionId: "s", title: "Shop", relation, mode: "code" },
  });

const read = (path: string) => call("Read", { file_path: `${root}/${path}` });

// The same file read twice is named once, while different files are counted. Glob and Grep add up
// although a command stands between them, and the phrase keeps the place of the first. The
// computer's uses are its actions, 3 + 2 = 5, not its two calls. "toString" is also a property
// that plain objects inherit, so a careless lookup by tool name would find a function there.
test.each<[string, ToolCallPart[]]>([
  ["Read report.txt", [read("a/report.txt"), read("a/report.txt")]],
  ["Read 2 files, ran a command", [read("a.txt"), read("b.txt"), call("Bash")]],
  ["Searched the code 2 times, ran a command", [call("Glob"), call("Bash"), call("Grep")]],
  [
    "Used the computer 5 times",
    [3, 2].map((n) => call("ComputerAction", { actions: Array(n).fill({}) })),
  ],
  ["Listed the folder, used a_tool", [call("ListedFolder", { file_path: root }), call("a_tool")]],
  ["Read 2 pages", [call("Browser", { action: "find" }), call("Browser", { action: "read" })]],
  ["Used the browser once", [call("Browser", { action: "click" })]],
  ["Used toString", [call("toString")]],
  ["", []],
])("a run of calls is summarised as %j", (summary, calls) => {
  expect(summarizeToolCalls(calls, root)).toBe(summary);
});

test("what runs is told before what ran last, and who is waited for", () => {
  const label = (steps: StepItem[], pending: string | null = null) =>
    currentStepLabel(steps, root, pending);
  const thinking: StepItem = { kind: "thinking", key: "t", text: "Hm", active: true };
  const reading = step(read("src/app.ts"), { running: true });
  // The running read wins although the thinking stands after it and is active too.
  expect(label([reading, thinking])).toBe("Reading src/app.ts");
  expect(label([thinking])).toBe("Thinking");
  expect(label([])).toBe("Working");
  // The root with a slash at its end still means the folder itself, and a finished step is still
  // told in the running form.
  expect(label([step(call("Read", { file_path: `${root}/` }))])).toBe("Looking through the folder");
  // The third argument matches the call's id, which turns the label into a request.
  expect(label([step(call("OpenApp", { app: "Notes" }))], "OpenApp")).toBe(
    "Asking to use your computer",
  );
  expect(label([message("parent")])).toBe("Reading a message from the parent session");
  expect(label([step(call("mcp__github__search"))])).toBe("Using a connector");
});

// Verb and target are joined by a space even when the target is empty, hence "Clicked " with a
// space at its end and two spaces before "(2 of 3 done)". The read counts its two numbered lines
// but not the remark after the blank one. In the last case the input is a bare string instead of
// an object, and the line must still come out.
test.each<[string, ToolCallPart, string | null]>([
  [
    "Read src/app.ts (2 lines)",
    read("src/app.ts"),
    "  9\ta\n 10\tb\n\n[Showing lines 9-10 of 20.]",
  ],
  ["Searched for TODO in src", call("Grep", { pattern: "TODO", path: `${root}/src` }), null],
  [
    "Updated the task list  (2 of 3 done)",
    call("TodoWrite", {
      todos: ["completed", "completed", "pending"].map((status) => ({ status })),
    }),
    null,
  ],
  ["Saved out/logo.png", call("SaveImage", { file_path: `${root}/out/logo.png` }), "Saved it."],
  ["Stopped 2 background tasks", call("TaskStop", { task_ids: ["a", "b"] }), null],
  ["2 actions: Clicked, Pressed Enter", actions("left_click", "key"), null],
  ["Clicked ", actions("left_click"), null],
  ["Messaged a sub-agent ", call("SendMessage", { to: "agent:1" }), null],
  ["Opening http://localhost:3000/ (in the Browser pane)", preview("localhost:3000"), null],
  ["mcp__x__find bread", call("mcp__x__find", { limit: 3, query: "bread" }), null],
  ["Edit ", { ...call("Edit"), input: "half an inp" }, null],
])("a step's line reads %j", (line, toolCall, text) => {
  const { verb, target, meta } = describeToolStep(toolCall, text, root);
  expect(`${verb} ${target}${meta ? ` (${meta})` : ""}`).toBe(line);
});

/**
 * Has to be a function declaration: the table above calls it before this line is reached, which
 * works by hoisting and would throw with a `const`.
 */
function actions(...names: string[]) {
  return call("ComputerAction", {
    actions: names.map((action) => ({ action, text: "Enter" })),
  });
}
function preview(page: string) {
  return call("Preview", { page });
}

test("messages and finished agents are counted by where they came from", () => {
  const agent = { kind: "agent", taskId: "t", title: "Tests", status: "done", sessionId: "a" };
  // The two messages from sessions are apart in the list and still become one phrase.
  const steps = [message("session"), message("sub-agent"), message("session")];
  expect(noticeSummaries([...steps, notice(agent as Notice)])).toEqual([
    "2 messages from other sessions",
    "a message from a sub-agent",
    "a background agent finished",
  ]);
});

test("a failed command counts once, and edits count their lines", () => {
  const bash = call("Bash");
  // Three of the five count: the command with both an error flag and exit code 2, the one with
  // only exit code 1, and the failed read. Exit code 0 and a missing result don't.
  const steps = [
    step(bash, { result: result("no\n\nExit code 2.", true) }),
    step(bash, { result: result("no\n\nExit code 1.") }),
    step(bash, { result: result("yes\n\nExit code 0.") }),
    step(call("Read"), { result: result("There is no such file.", true) }),
    step(bash),
  ];
  expect(failedStepCount(steps)).toBe(3);
  // The edit puts two lines in place of one, the first write adds 2, and the failed write adds
  // nothing: 4 added, 1 removed. The line break at the end of "1\n2\n" makes no third line.
  const edits = [
    step(call("Edit", { old_string: "a\nb\nc", new_string: "a\nx\ny\nc" })),
    step(call("Write", { content: "1\n2\n" })),
    step(call("Write", { content: "1\n2\n" }), { result: result("The disk is full.", true) }),
  ];
  expect(changedLineCounts(edits)).toEqual({ added: 4, removed: 1 });
});

test("a read of a picture is a look at it", () => {
  const image = { type: "image", mime: "image/png", blob: "ab" } as const;
  // `content` is replaced as a whole, so the image is the only part of the answer.
  const looked = step(read("a.png"), { result: { ...result(""), content: [image] } });
  expect(displayedToolCall(looked).name).toBe("ViewedImage");
});

test("paths are shown below their folder", () => {
  // "shopping" begins with the letters of "shop", so a match has to end at a separator and not
  // just at the same prefix.
  expect(relativeToRoot("/home/ada/shopping/list", root)).toBe("/home/ada/shopping/list");
  expect(relativeToRoot("C:\\shop\\a.ts", "C:\\shop")).toBe("a.ts");
  // The first four are all ways to name the folder itself, the empty path among them.
  expect(["~/", ".", "", root, `${root}/src/`].map((path) => folderLabel(path, root))).toEqual([
    ...Array(4).fill("the folder"),
    "src",
  ]);
  // Only the last ending counts, in lower case. A name without a dot stands for itself, and ".env"
  // keeps its dot.
  expect(["a/B.TS", "Makefile", ".env", "a.tar.gz"].map(pathExtension)).toEqual([
    "ts",
    "makefile",
    ".env",
    "gz",
  ]);
});

test("small words", () => {
  // The server's part of the name is cut off, and what is left of a screenshot tool's name shrinks
  // to one word.
  expect(toolImageLabel("mcp__shots__full-page_screenshot")).toBe("Screenshot");
  expect(toolImageLabel("mcp__x__render_chart")).toBe("Render chart");
  // The first number is what completed, the second what still runs; a zero is left out of the
  // phrase.
  expect(backgroundCommandsText(1, 2)).toBe("1 background command completed, 2 running");
  expect(backgroundCommandsText(0, 1)).toBe("1 background command running");
});
