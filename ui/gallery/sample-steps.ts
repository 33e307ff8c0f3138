/*
 * Builds fixed lists of conversation steps for the gallery to render: a finished coding turn, the
 * same kind of turn still running, and a chat that uses memory. Tool steps come from one helper
 * that pairs a call with its result under a shared id, while thinking and notice entries are
 * written out as literals. Everything is made once, when the module loads, so ids follow the order
 * of evaluation and start times are relative to that moment. The lists share step objects, so
 * treat them as read-only.
 */
import type { ToolResultPart } from "@velmora/protocol/messages";
import type { StepItem, ToolStep } from "../conversation/transcript-types.ts";

/**
 * What a finished call gave back. Every field is optional, yet passing the object at all, even an
 * empty one, marks the step as finished.
 */
interface Outcome {
  readonly text?: string;
  readonly isError?: boolean;
  readonly edit?: ToolResultPart["edit"];
}

/**
 * Counts up across all lists, so no two calls to `step` share an id. The first is "call-1", as the
 * increment comes before the read.
 */
let made = 0;
/** A step of a made-up turn; without an outcome it still runs. */
function step(name: string, input: object, outcome?: Outcome): ToolStep {
  const id = `call-${++made}`;
  // Fills in for absent fields, so `{ text: "Updated." }` becomes a result with `isError` false
  // and no edit. Without an outcome these defaults go unused, because `result` is then undefined
  // and `running` is true.
  const { text = "", isError = false, edit } = outcome ?? {};
  return {
    ...{ kind: "tool", key: id, running: !outcome, since: Date.now() - 12_000 },
    call: { type: "tool_call", id, name, input },
    result: outcome && {
      ...{ type: "tool_result", callId: id, content: [{ type: "text", text }], isError, edit },
    },
  };
}

/**
 * Prefix of the absolute paths in the steps. It is exported so that the page can hand the same
 * folder to the step components as the workspace root; the two have to agree for paths to be
 * recognised as lying inside it.
 */
const root = "/home/mira/velmora";
export const sampleRoot = root;

export const thoughts =
  "**Reading the log writer**\nThe address of a failed token request carries the token. So masking has to happen where lines are written, not where the request is made.\n\n**Choosing a place**\nEvery caller goes through `writeLine`.";

/**
 * Made before the lists, so it takes "call-1" although it stands fourth in `workSteps`. `prefix`
 * and `suffix` hold the unchanged rest of the edited line: around the old string they give `
 * await appendFile(logFile, text + "\n");`, so all three must be changed together.
 */
const edit = step(
  "Edit",
  {
    file_path: `${root}/src/main/log.ts`,
    old_string: 'text + "\\n"',
    new_string: 'masked(text) + "\\n"',
    reason: "Secrets must not reach the log.",
  },
  {
    text: 'The file was changed.\n\n<navigator name="Jonas">\nQuery values in redirects too, please.\n</navigator>',
    edit: {
      ...{ line: 21, matches: 2, prefix: "  await appendFile(logFile, ", suffix: ");" },
      before: ["", "export async function writeLine(text: string) {"],
      after: ["}", ""],
    },
  },
);

export const workSteps: readonly StepItem[] = [
  { kind: "thinking", key: "t1", text: thoughts, active: false },
  step(
    "Grep",
    { pattern: "token", path: `${root}/src/main` },
    { text: "Found 3 files\nsrc/main/log.ts" },
  ),
  step("Read", { file_path: `${root}/src/main/log.ts` }, { text: "  1\timport\n  2\t\n" }),
  edit,
  step(
    "Write",
    {
      file_path: `${root}/src/main/log.test.ts`,
      content:
        'import { expect, test } from "vitest";\n\ntest("hides tokens", () => {\n  expect(1).toBe(1);\n});\n',
    },
    { text: "Created src/main/log.test.ts (5 lines)." },
  ),
  step(
    "Bash",
    { command: "npm test -- log | tail -20", description: "Run the tests of the log" },
    {
      text: "FAIL src/main/log.test.ts\n  expected 'a=1' to be 'a=<hidden>'\n\nExit code 1.",
      isError: true,
    },
  ),
  step(
    "Bash",
    { command: "cat > notes.md <<'EOF'\n# Log\n- masks *tokens*\nEOF\ngit add -A" },
    { text: "(no output)\n\nExit code 0." },
  ),
  step(
    "WebSearch",
    { query: "mask secrets in logs" },
    {
      text: "1. Keeping secrets out of logs\n   https://www.example.org/logs\n   Published: Dec 20, 2026 (3 days ago) · Example\n   Mask where lines are written, not where they are made.\n\n2. Redaction patterns\n   https://docs.example.com/redaction\n   A list of patterns.\n\n(via Web · 2 results · cached)",
    },
  ),
  step(
    "TodoWrite",
    {
      todos: [
        { content: "Mask tokens", status: "completed" },
        { content: "Add a test", activeForm: "Adding a test", status: "in_progress" },
        { content: "Look at redirects", status: "pending" },
      ],
    },
    { text: "Updated." },
  ),
  step(
    "SendMessage",
    { to: "s1", message: "The log masks tokens now." },
    { text: 'Sent to the session "Release notes" (id s1). It reads it after its turn.' },
  ),
  {
    kind: "notice",
    key: "n1",
    notice: { kind: "agent", taskId: "t", title: "Check the docs", status: "done", sessionId: "a" },
  },
  {
    kind: "notice",
    key: "n2",
    notice: {
      kind: "message",
      text: "Which version has it?",
      from: { sessionId: "s1", title: "Release notes", relation: "session", mode: "code" },
    },
  },
  step(
    "ExitPlanMode",
    { plan: "1. Mask values in `writeLine`\n2. Test it with a *redirect*" },
    { text: "Approved." },
  ),
];

/**
 * Takes entries 1 to 3 of the finished turn, Grep, Read and the edit, leaving out the thinking at
 * 0. Inserting a step near the start of `workSteps` shifts this choice. The last step has no
 * outcome and so still runs; its `output` is 40 equal lines, added by spreading since `step` has
 * no parameter for it.
 */
export const runningSteps: readonly StepItem[] = [
  ...workSteps.slice(1, 4),
  {
    ...step("Bash", { command: "npm test", description: "Run all tests" }),
    output: "✓ 214 tests\n".repeat(40),
  },
];

export const memorySteps: readonly StepItem[] = [
  step(
    "MemorySearch",
    { query: "bread" },
    {
      text: "Found 2:\n- id: m1 | topic | Baking\n  Bakes sourdough on weekends.\n- id: m2 | profile | Home\n  Lives in Lisbon.",
    },
  ),
  step("Time", {}, { text: "Now." }),
  step("MemoryUpdate", { op: "create" }, { text: 'Saved the memory "Baking" (id: m1).' }),
];
