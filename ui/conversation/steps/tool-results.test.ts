/*
 * Checks that the texts which tools produce can be read back by the interface code that parses and
 * describes them. File, search and shell tools run against a trial workspace, and their output
 * goes through the same functions that the step views use. The web search runs its real tool over
 * a stubbed service, and the message test builds its sentence with the shared helper. A change of
 * wording on either side therefore fails here.
 */
import type { SearchResult } from "@velmora/core/agent/tool-services";
import { createFileTools } from "@velmora/core/tools/code/file-tools";
import { createSearchTools } from "@velmora/core/tools/code/search-tools";
import { createBashTools } from "@velmora/core/tools/code/shell-tools";
import { createWebSearchTool } from "@velmora/core/tools/info/web-search-tool";
import { trialCall } from "@velmora/core/tools/trial-call";
import { trialWorkspace } from "@velmora/core/workspaces/trial-workspace";
import type { ToolResultPart } from "@velmora/protocol/messages";
import { parseSendMessageResult, sentSentence } from "@velmora/protocol/tool-texts";
import { expect, test } from "vitest";
import { editDiffRows } from "../diff/line-diff.ts";
import type { ToolStep } from "../transcript-types.ts";
import { backgroundTaskId } from "./background-tasks.ts";
import { parseBashResult } from "./command-result.ts";
import { describeToolStep } from "./describe-tool-step.ts";
import { displayedToolCall } from "./displayed-tool-call.ts";
import { parseSearchResults } from "./search-results.ts";

/** Runs the real tools, so that a sentence can't change on one side alone. */
async function realTools() {
  // The counts expected below rest on these files: "two" stands once in a.ts and twice in b.ts,
  // and a.ts has five lines.
  const workspace = await trialWorkspace({
    "src/a.ts": "one\ntwo\nthree\nfour\nfive\n",
    "src/b.ts": "two\ntwo\n",
    "empty/x/y": "",
  });
  const tools = [
    ...createFileTools(workspace),
    ...createSearchTools(workspace),
    ...createBashTools(workspace),
  ];
  const { root } = workspace;
  // Wraps the output in a finished step, as a transcript would hold it, and adds the described
  // line to what the tool returned.
  const run = async (name: string, input: object) => {
    const output = await trialCall(tools, name, input);
    const call = { type: "tool_call", id: "c", name, input } as const;
    const { content, edit } = output;
    const result: ToolResultPart = {
      type: "tool_result",
      callId: "c",
      content: [...content],
      edit,
    };
    const step: ToolStep = {
      ...{ kind: "tool", key: "c", since: 0, running: false },
      call,
      result,
    };
    // Empty parts are dropped, so a missing target or meta leaves no stray separator.
    const { verb, target, meta } = describeToolStep(displayedToolCall(step), output.text, root);
    return { ...output, result, line: [verb, target, meta].filter(Boolean).join(" | ") };
  };
  return { root, run };
}

test("searches and reads are told with what they found", async () => {
  const { root, run } = await realTools();
  // The three searches for "two" differ only in output mode: by default the 2 files are counted,
  // then 3 matches in them, then 3 lines. The last call reads a folder, which has to be told as a
  // listing.
  const lines = [
    await run("Glob", { pattern: "src/*.ts" }),
    await run("Glob", { pattern: "*.md" }),
    await run("Grep", { pattern: "two" }),
    await run("Grep", { pattern: "two", output_mode: "count" }),
    await run("Grep", { pattern: "two", output_mode: "content" }),
    await run("Grep", { pattern: "ten" }),
    await run("Read", { file_path: `${root}/src/a.ts` }),
    await run("Read", { file_path: `${root}/src` }),
  ];
  expect(lines.map(({ line }) => line)).toEqual([
    "Searched for | src/*.ts | 2 files",
    "Searched for | *.md | no files",
    "Searched for | two | 2 files",
    "Searched for | two | 3 matches in 2 files",
    "Searched for | two | 3 lines",
    "Searched for | ten | no matches",
    "Read | src/a.ts | 5 lines",
    "Listed | src | 2 items",
  ]);
});

test("a command's output is parted from how it ended", async () => {
  const { run } = await realTools();
  const bash = async (command: string, options = {}) =>
    parseBashResult((await run("Bash", { command, ...options })).text);
  expect(await bash("exit 3")).toEqual({ output: "", exitCode: 3, note: null });
  // The output itself contains a line that looks like the closing one. Taking it for the end would
  // report 9 instead of 0 and cut off the "b".
  expect(await bash("printf 'a\\n\\nExit code 9.\\n\\nb'; cd src")).toEqual({
    ...{ output: "a\n\nExit code 9.\n\nb", exitCode: 0, note: null },
  });
  // What was printed before the time limit is kept; a killed command has no exit code, and 300 ms
  // reads as 0.3s.
  expect(await bash("echo begun; sleep 30", { timeout: 300 })).toEqual({
    ...{ output: "begun", exitCode: null, note: "Timed out after 0.3s; the command was killed." },
  });
  // The ID parsed from the result must be the one that the text names.
  const started = await run("Bash", { command: "true", run_in_background: true });
  expect(started.text).toContain(`ID ${backgroundTaskId(started.result)}.`);
  expect(parseBashResult("no end").output).toBe("no end");
});

test("an edit is shown in its place in the file", async () => {
  const { root, run } = await realTools();
  const file_path = `${root}/src/a.ts`;
  // "hr" lies inside "three", so the edit leaves "t" before it and "ee" after it.
  const { edit } = await run("Edit", { file_path, old_string: "hr", new_string: "H\nR" });
  // Whole lines are expected although only part of one was replaced: "three" becomes "tH" and
  // "Ree". The file grows by a line, so "four" moves from 4 to 5; `oldLine` keeps the earlier
  // number.
  expect(editDiffRows("hr", "H\nR", edit)).toEqual([
    { kind: "context", text: "one", line: 1, oldLine: 1 },
    { kind: "context", text: "two", line: 2, oldLine: 2 },
    { kind: "remove", text: "three", line: 3 },
    { kind: "add", text: "tH", line: 3 },
    { kind: "add", text: "Ree", line: 4 },
    { kind: "context", text: "four", line: 5, oldLine: 4 },
    { kind: "context", text: "five", line: 6, oldLine: 5 },
  ]);
});

test("a web search reads back as its results", async () => {
  // Noon UTC falls on the same day in nearly all time zones, so the expected day hardly depends on
  // where the test runs.
  const published = "2026-12-20T12:00:00Z";
  // The second result has no date, so its source is expected in that place. The first one's
  // extract must not turn up in its row.
  const found: SearchResult[] = [
    { title: "Rye", url: "https://www.a.example/rye", snippet: "Sour.", published, extract: "X" },
    { title: "Wheat", url: "https://b.example", snippet: "", source: "Blog" },
  ];
  // Without a note the spread adds nothing, so the key is absent rather than undefined.
  const search = async (results: SearchResult[], note?: string) => {
    const answer = { results, engine: "Web", cached: true, ...(note && { note }) };
    const service = { search: async () => answer };
    const tool = createWebSearchTool({ now: () => Date.parse(published), service });
    return parseSearchResults((await trialCall([tool], "WebSearch", { query: "bread" })).text);
  };
  expect(await search(found, "Only two engines answered.")).toEqual({
    rows: [
      {
        ...{ title: "Rye", url: "https://www.a.example/rye", host: "a.example", snippet: "Sour." },
        published: expect.stringContaining("Dec 20, 2026"),
      },
      {
        ...{ title: "Wheat", url: "https://b.example", host: "b.example", snippet: "" },
        published: "Blog",
      },
    ],
    ...{ via: "Web", cached: true, note: "Only two engines answered." },
  });
  // With no results, neither the engine nor the cached flag survives, though the service reported
  // both.
  expect(await search([])).toEqual({ rows: [], via: null, cached: false, note: null });
});

test("a sent message tells to whom, even to a session with quotes in its name", () => {
  // The quotes inside the title must not end it early, and what follows the sentence becomes the
  // status.
  const text = `${sentSentence("a sub-agent", 'The "best" one', "agent:1")} It reads it soon.`;
  expect(parseSendMessageResult(text)).toEqual({
    ...{ kind: "a sub-agent", title: 'The "best" one', id: "agent:1", status: "It reads it soon." },
  });
  // Text of another form, such as an error, gives null rather than a half-filled result.
  expect(parseSendMessageResult("There is no such session.")).toBeNull();
});
