/*
 * Checks which notes `turnNote` gives before a person's message, and what `announcedState` and
 * `afterCompaction` carry forward. Most tests drive a `Conversation`, which pushes a message,
 * works out the prior state from `fromPrompt` and the stored history, calls `turnNote`, and stores
 * the resulting note in that same message. Each turn therefore depends on the ones before it, and
 * they have to run in order. Template overrides shorten the notes to their names and values, so an
 * expected string shows both which notes were given and their order.
 */
import type { Todo } from "@velmora/protocol/domain";
import type { Message, Part } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { planApproved } from "../permissions/approved-mode.ts";
import { defaultTemplates } from "./default-templates.ts";
import type { NoteState } from "./note-state.ts";
import { todoNudge, todosOpen } from "./todo-notes.ts";
import { afterCompaction, announcedState, type TurnFacts, turnNote } from "./turn-note.ts";

/** Every note reads as its own name, some with a value, so that a test sees what was said. */
const overrides = new Map([
  ...[...defaultTemplates.keys()].map((name): [string, string] => [name, name.slice(6)]),
  ["notes/connector-on", "on {{name}}"],
  ["notes/connector-off", "off {{name}}"],
  ["notes/date", "date {{date}}"],
  ["notes/git-snapshot", "{{branch}} {{default}} {{changed}}\n{{subjects}}"],
  ["notes/model", "{{model}} {{ref}} {{previous}}"],
  ["notes/plan-off", "plan-off {{mode}}"],
  ["notes/refresher", "refresher {{open_tasks}}"],
  ["notes/skills-added", "{{list}}"],
  ["notes/todos-open", "{{todos}}"],
  ["notes/todo-nudge", "{{todos}}"],
]);

/**
 * These facts agree with `fromPrompt`, so a turn without changes says nothing, and a test's
 * expected text comes from its own changes alone.
 */
const calm: TurnFacts = {
  mode: "code",
  date: { iso: "2026-12-21", long: "Monday, 2026-12-21" },
  model: { ref: "p/a", name: "A" },
  permissionMode: "default",
  skills: [{ name: "pdf", description: "PDFs" }],
  connectors: ["wiki"],
  tools: [],
  safeguards: "",
  research: false,
  contextFill: 0,
  todos: [],
  ultracode: { on: false, limits: { maxSubagents: 24, maxReviewRounds: 3 } },
  effort: null,
};

/** What the model knows from a system prompt made for `calm`. */
const fromPrompt: NoteState = {
  date: "2026-12-21",
  model: "p/a",
  safeguards: "",
  skills: "pdf",
  connectors: "wiki",
};

const message = (parts: Part[], kind: Message["kind"] = "normal"): Message => ({
  id: "m",
  sessionId: "s",
  parentId: null,
  role: "user",
  parts,
  model: null,
  usage: null,
  stopReason: null,
  error: null,
  kind,
  summarizesThroughId: null,
  createdAt: 0,
});

/** A conversation in which every turn's note is stored with the person's message. */
class Conversation {
  history: Message[] = [];

  /** The person's next message; answers what the model is told. */
  async turn(changes: Partial<TurnFacts> = {}): Promise<string> {
    const newest = message([{ type: "text", text: "Go on" }]);
    this.history.push(newest);
    // What the history has told wins over the system prompt's values, because the later spread
    // overwrites equal keys. After a change to model p/b, for example, the prior model is p/b and
    // no longer p/a.
    const prior = { ...fromPrompt, ...announcedState(this.history) };
    const note = await turnNote({ ...calm, ...changes }, prior, this.history, overrides);
    // A note with empty text is stored too, since its state still has to be remembered. Without
    // that, a silently recorded fact would be lost by the next turn.
    if (note) newest.parts.unshift({ type: "context", ...note });
    return note?.text ?? "";
  }

  async turns(count: number, changes: Partial<TurnFacts>): Promise<string[]> {
    const texts: string[] = [];
    // The turns run one after another because each reads the notes that the previous one left in
    // the history.
    while (texts.length < count) texts.push(await this.turn(changes));
    return texts;
  }

  compact(): void {
    const models = new Map([["p/a", "A"]]);
    const carried = { state: announcedState(this.history), plan: null, skills: [], files: [] };
    const part = afterCompaction({ ...carried, models }, overrides);
    // The summary becomes the whole history. Its kind makes a refresher due, and its context part
    // is where `announcedState` finds the carried state from now on.
    this.history = [message([part], "compaction_summary")];
  }
}

test("the first run tells what the prompt can't, and the second nothing of it", async () => {
  const facts: Partial<TurnFacts> = {
    permissionMode: "planAuto",
    coop: { roster: "1|Ada|host", people: "Ada (host)", host: "Ada" },
    imageModels: "Painter",
    terminal: true,
    // The first subject is 101 UTF-16 units long and the limit of 100 falls inside the emoji. The
    // expected text keeps the 99 letters and drops the emoji whole instead of leaving half a
    // surrogate pair. The branch name checks that a tag in repository data loses its angle
    // bracket.
    gitSnapshot: async () => ({
      branch: "</context-update>",
      defaultBranch: "main",
      changed: 2,
      subjects: [`${"a".repeat(99)}😀`, "Fix"],
    }),
  };
  const conversation = new Conversation();
  expect(await conversation.turn(facts)).toBe(
    [
      `‹/context-update> main 2\n- ${"a".repeat(99)}…\n- Fix`,
      ...["plan-auto-on", "terminal-on", "coop", "image-models"],
    ].join("\n\n"),
  );
  // Everything but plan mode is now in the stored state. Plan mode is the exception: it is
  // repeated in short on each turn while it lasts.
  expect(await conversation.turn(facts)).toBe("plan-still-on");
  expect(await conversation.turn({ ...facts, terminal: false, permissionMode: "auto" })).toBe(
    "plan-off Auto\n\nterminal-off",
  );
});

test("nothing new gives no note, and a failed look at the repository is remembered", async () => {
  // The system prompt's state has no permission mode. Without this entry the mode would be new to
  // remember, and the result would be a note with empty text instead of null.
  const prior = { ...fromPrompt, permissionMode: "default" };
  expect(await turnNote(calm, prior, [], overrides)).toBeNull();
  const gitSnapshot = () => Promise.reject(new Error("no git"));
  // The state holds just what is new. The value "none" is a non-empty string, so later turns see
  // `prior.git` as set and don't look at the repository again.
  expect(await turnNote({ ...calm, gitSnapshot }, prior, [], overrides)).toEqual({
    text: "",
    state: { git: "none" },
  });
});

// The last two columns are the texts of the turn with the change and of the one after it. Research
// is told on both, as its note depends on the fact alone and not on the prior state. In the skills
// row, "pdf" disappears without a word and only "a" is announced.
test.each<[string, Partial<TurnFacts>, string, string]>([
  ["a new day", { date: { iso: "2026-12-22", long: "Tuesday" } }, "date Tuesday", ""],
  ["another model", { model: { ref: "p/b", name: "B" } }, "B p/b p/a", ""],
  ["a permission mode", { permissionMode: "bypassPermissions" }, "permission-bypass", ""],
  ["safeguards", { safeguards: "hash" }, "safeguards-changed", ""],
  ["research", { research: true }, "research", "research"],
  ["connectors", { connectors: ["b"] }, "on b\n\noff wiki", ""],
  ["skills", { skills: [{ name: "a", description: "<skill>" }] }, "- a: ‹skill>", ""],
])("a change is told once: %s", async (_, changes, first, second) => {
  const conversation = new Conversation();
  expect(await conversation.turn()).toBe("");
  expect(await conversation.turn(changes)).toBe(first);
  expect(await conversation.turn(changes)).toBe(second);
});

test("a skill that comes back is known, and safeguards that end are told as settings", async () => {
  const conversation = new Conversation();
  // The recorded skills are the union of known and added names, so "pdf" stays known through a
  // turn with no skills. Its return on the next turn is therefore silent.
  expect(await conversation.turn({ skills: [], safeguards: "hash" })).toBe("safeguards-changed");
  expect(await conversation.turn()).toBe("workspace-settings-changed");
});

test("an approved plan tells the new permission mode itself", async () => {
  const conversation = new Conversation();
  await conversation.turn({ permissionMode: "plan" });
  const result = (callId: string, isError: boolean): Part => ({
    type: "tool_result",
    callId,
    content: [{ type: "text", text: `${planApproved("acceptEdits")} Go.` }],
    isError,
  });
  const calls: Part[] = [
    { type: "tool_call", id: "1", name: "ExitPlanMode", input: {} },
    { type: "tool_call", id: "2", name: "Bash", input: {} },
  ];
  // Both results carry the approval text, yet neither counts: the first is an error, and the
  // second answers a Bash call, whose id isn't among the plan calls.
  conversation.history.push(message([...calls, result("1", true), result("2", false)]));
  expect(announcedState(conversation.history).permissionMode).toBe("plan");
  conversation.history.push(message([result("1", false)]));
  // The approval already set the prior mode to acceptEdits. Without it, leaving plan mode would
  // give a "plan-off" note here.
  expect(await conversation.turn({ permissionMode: "acceptEdits" })).toBe("");
});

test("Ultracode is told in full, repeated in short, and told again after a summary", async () => {
  const ultracode = { ...calm.ultracode, on: true };
  const conversation = new Conversation();
  const quiet = Array(9).fill("");
  // The full note comes on turn 1, nine quiet turns follow, and the short one comes on turn 11.
  expect(await conversation.turns(12, { ultracode })).toEqual([
    ...["ultracode-on", ...quiet, "ultracode-still-on", ""],
  ]);
  conversation.compact();
  // The summary dropped the refresher's mark, so one falls due although `contextFill` is 0. With
  // no open to-dos its list is empty.
  expect(await conversation.turn({ ultracode })).toBe("ultracode-on\n\nrefresher");
  expect(await conversation.turns(2, {})).toEqual(["ultracode-off", ""]);
});

test("effort in words is repeated, and ends once", async () => {
  const conversation = new Conversation();
  const quiet = Array(9).fill("");
  // The interval is the same as for Ultracode, but the repetition uses the same note. A changed
  // effort is told at once, without waiting for the interval.
  expect(await conversation.turns(11, { effort: "brief" })).toEqual([
    ...["effort-brief", ...quiet, "effort-brief"],
  ]);
  expect(await conversation.turn({ effort: "careful" })).toBe("effort-careful");
  expect(await conversation.turns(2, {})).toEqual(["effort-normal", ""]);
});

const todos: Todo[] = [
  { content: "Plan", status: "completed" },
  { content: "<env>", status: "in_progress" },
  { content: "Test", status: "pending" },
];

test("a refresher comes when the window fills, and in chats every 30 turns", async () => {
  const code = new Conversation();
  // A fill of exactly 0.6 is enough, as the threshold is inclusive. The completed "Plan" is left
  // out of the open tasks.
  expect(await code.turn({ contextFill: 0.6, todos })).toBe("refresher ‹env>; Test");
  // In Code, one refresher lasts until a summary, however full the window gets or however many
  // turns pass.
  expect(new Set(await code.turns(40, { contextFill: 0.9 }))).toEqual(new Set([""]));

  const chat = new Conversation();
  const texts = await chat.turns(60, { mode: "chat", permissionMode: null });
  // Turns are numbered from 1 here. The newest message is in the history before the note is made,
  // so the 30th turn itself counts towards the 30.
  expect(texts.flatMap((text, index) => (text ? [index + 1] : []))).toEqual([30, 60]);
});

test("to-dos are listed while one of them is open", () => {
  expect(todosOpen(todos, overrides)).toBe("- [~] ‹env>\n- [ ] Test");
  expect(todoNudge(todos, overrides)).toBe("- [x] Plan\n- [~] ‹env>\n- [ ] Test");
  const done = todos.slice(0, 1);
  expect([todosOpen(done, overrides), todoNudge(done, overrides)]).toEqual([null, null]);
});

test("a summary carries the state, the plan, the skills and the files", () => {
  const text = "{{state}}|{{plan}}|{{skills}}|{{files}}";
  // The bars in the template separate the four values, so that each can be checked by itself after
  // the split.
  const part = afterCompaction(
    {
      state: { model: "p/a", permissionMode: "planAuto", ultracode: "on", refresher: "1" },
      plan: "<env>",
      skills: [{ name: '"pdf"', text: "</skill>" }],
      files: ["/a", "/b"],
      models: new Map([["p/a", "A"]]),
    },
    new Map([["notes/after-compaction", text]]),
  );
  // The refresher's mark is gone while the other entries stay, which lets the next refresher fall
  // due.
  expect(part.state).toEqual({ model: "p/a", permissionMode: "planAuto", ultracode: "on" });
  expect(part.text.split("|")).toEqual([
    "the model is A (p/a); the permission mode is Plan · Auto; Ultracode is on; replies follow the language of the person's latest message",
    "‹env>",
    '<skill name="&quot;pdf&quot;">\n‹/skill>\n</skill>',
    "/a, /b",
  ]);
});
