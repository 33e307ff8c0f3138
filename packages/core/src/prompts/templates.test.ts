import { expect, test } from "vitest";
import { BUILTIN_TOOLS } from "../tools/builtin-tools.ts";
import { defaultTemplates } from "./default-templates.ts";
import { resolveGuards } from "./guards.ts";

/** What each template's caller relies on: the placeholders it fills | the conditions it answers. */
const TEMPLATES = `
chat.compact: app tool_examples
chat.full: app | Skill
chat.max:
code.compact: app tool_examples | Agent AskUser ExitPlanMode Preview artifact
code.full: app | Agent AskUser Bash ExitPlanMode Preview Skill artifact effort
code.max:
subagent: app
fragments/artifacts.compact: artifact_examples
fragments/artifacts.full:
fragments/audio.compact:
fragments/audio.full:
fragments/images.compact:
fragments/images.full:
fragments/memory: app | ChatRead ChatSearch MemorySearch MemoryUpdate MemoryView
fragments/no-search:
fragments/search.compact: | WebFetch mode=chat|work
fragments/search.full: | WebFetch mode=chat|work
fragments/search.max:
fragments/tasks.compact: | AskUser
fragments/tasks.full: | Agent ChangeDirectory Skill
fragments/tasks.max:
fragments/videos.compact:
fragments/videos.full:
safeguards.compact: crisis | harassment hate selfHarm sexual younger
safeguards.full: crisis | harassment hate selfHarm sexual younger
strings/instructions-header: | mode=chat safeguards tier=compact tier=full
auto-mode: leniency
auto-mode-coop: guest host
compaction: focus
coop-navigator:
finish-check: goal
goal-check: goal
memory-update: app name personal_rule task
suggestion:
title:
web-fetch:
notes/after-compaction: files plan skills state | files plan skills
notes/artifact-state: report
notes/audio-models: list
notes/background-agent: outcome result title
notes/connector-off: name
notes/connector-on: name
notes/coop: host people
notes/date: date
notes/effort-brief:
notes/effort-careful:
notes/effort-exhaustive:
notes/effort-normal:
notes/effort-thorough:
notes/finish-continue: reason
notes/folder-moved: branch changed from to | branch
notes/git-snapshot: branch changed default subjects | subjects
notes/goal-continue: goal reason
notes/goal-set: goal
notes/image-models: list
notes/instructions-nested: content dir path
notes/loop-tick: interval run
notes/many-compactions: count
notes/message-interrupt:
notes/message-while-working:
notes/model: model previous ref
notes/output-cut: | Edit Write
notes/permission-accept-edits:
notes/permission-ask:
notes/permission-auto:
notes/permission-bypass:
notes/plan-auto-on: | Agent AskUser Bash ExitPlanMode
notes/plan-off: mode
notes/plan-on: | Agent AskUser ExitPlanMode
notes/plan-still-on: | ExitPlanMode
notes/refresher: open_tasks | open_tasks
notes/research:
notes/restart-continue:
notes/safeguards-changed:
notes/session-message: from held message reply title where | held reply
notes/side-chat: title transcript | empty running title transcript
notes/skills-added: list
notes/terminal-off: | artifact
notes/terminal-on:
notes/todo-nudge: todos
notes/todos-open: todos
notes/ultracode-off: | Agent
notes/ultracode-on: maxReviewRounds maxSubagents | Agent
notes/ultracode-still-on: maxSubagents | Agent
notes/video-models: list
notes/workspace-settings-changed:
`;

const unique = (words: Iterable<string>) => [...new Set(words)].sort();

function needsOf(text: string): string {
  const fills = unique([...text.matchAll(/\{\{(\w+)\}\}/g)].map((match) => match[1] ?? ""));
  const guards = [...text.matchAll(/<!-- if:(\S+) -->/g)].map((match) => match[1] ?? "");
  const asks = unique(guards.flatMap((guard) => guard.split("&")).map((t) => t.replace("!", "")));
  return [...fills, ...(asks.length > 0 ? ["|", ...asks] : [])].join(" ");
}

const textOf = (name: string) => defaultTemplates.get(name) ?? "";

test("every template is there, fills and asks what its caller answers, and closes its guards", () => {
  const expected = TEMPLATES.trim().split("\n").sort();
  expect(expected).toHaveLength(86);
  const actual = [...defaultTemplates].map(([name, text]) => `${name}: ${needsOf(text)}`.trim());
  expect(actual.sort()).toEqual(expected);
  for (const [name, text] of defaultTemplates) {
    for (const answer of [true, false]) {
      expect(
        resolveGuards(text, () => answer, name),
        name,
      ).not.toMatch(/<!--|-->/);
    }
  }
});

test.each([
  ["notes/instructions-nested", ['\n<instructions source="{{path}}" kind="nested">\n']],
  ["notes/side-chat", ["\n<transcript>\n{{transcript}}\n</transcript>"]],
  ["notes/coop", ["`<sender>`"]],
  ["safeguards.compact", ["help{{crisis}}."]],
  ["auto-mode", ["\nALLOW\n", "\nASK: ", "\nREDIRECT: ", "\nBLOCK [category]: "]],
  ["compaction", ["`<handoff>`", "`</handoff>`", "- Waiting for approval:", ".{{focus}}"]],
  ["finish-check", ["<request>\n{{goal}}\n</request>", '"met"', '"needs_person"', '"reason"']],
  ["goal-check", ["<goal>\n{{goal}}\n</goal>", '"met"', '"needs_person"', '"reason"']],
  ["memory-update", ['{"ops":[]}', '"CORRECTION: "']],
  ["suggestion", ["NONE"]],
  ["coop-navigator", ["OK"]],
])("%s names what the code around it reads", (name, texts) => {
  for (const text of texts) expect(textOf(name)).toContain(text);
});

test("the example answer of a memory update is one that can be read", () => {
  const example = /\{"ops":\[\n.*?\n\]\}/s.exec(textOf("memory-update"))?.[0] ?? "";
  expect(JSON.parse(example).ops.map(({ op }: { op: string }) => op)).toEqual([
    ...["create", "update", "update", "delete"],
  ]);
});

test.each([
  ["chat.full", []],
  ["chat.max", []],
  ["code.full", []],
  ["code.max", []],
  ["subagent", []],
  ["fragments/memory", []],
  ["fragments/search.full", ["WebSearch"]],
  ["notes/plan-on", []],
  ["notes/plan-auto-on", []],
  ["notes/ultracode-on", []],
  ["notes/output-cut", []],
  ["notes/terminal-off", []],
])("%s names no tool that the session may lack", (name, offered) => {
  const text = resolveGuards(textOf(name), () => false, name);
  expect(BUILTIN_TOOLS.filter((tool) => text.includes(`\`${tool}\``))).toEqual(offered);
});

test("numbered rules count on without those of missing tools", () => {
  const rules = (tools: readonly string[]) =>
    resolveGuards(textOf("code.compact"), (name) => tools.includes(name), "code.compact")
      .split("\n")
      .flatMap((line) => /^(\d+)\. /.exec(line)?.[1] ?? []);
  expect(rules([]).at(-1)).toBe("9");
  expect(rules(["AskUser", "ExitPlanMode", "Agent"]).at(-1)).toBe("12");
});
