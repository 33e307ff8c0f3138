import type { Todo } from "@velmora/protocol/domain";
import type { Guidance } from "@velmora/protocol/effort";
import { escapeAttr } from "@velmora/protocol/escape-attr";
import { type ContextPart, type Message, messageText } from "@velmora/protocol/messages";
import { isPlanMode, type Mode, PermissionMode } from "@velmora/protocol/settings";
import { escapeTags } from "@velmora/protocol/tags";
import type { LocalDate } from "../agent/context/local-date.ts";
import { cutText } from "../cut-text.ts";
import { approvedMode, PERMISSION_MODE_LABELS } from "../permissions/approved-mode.ts";
import { effortNote, type Ultracode, ultracodeNote } from "./effort-notes.ts";
import { NoteDraft } from "./note-draft.ts";
import { type Note, type NoteState, notesWith, turnsSince } from "./note-state.ts";
import { renderNote, type TemplateOverrides } from "./template.ts";
import { openTodos } from "./todo-notes.ts";

/** How things stand for the coming run. */
export interface TurnFacts {
  readonly mode: Mode;
  readonly date: LocalDate;
  readonly model: { readonly ref: string; readonly name: string };
  /** Null outside Code, where people choose no mode. */
  readonly permissionMode: PermissionMode | null;
  /** The skills that the model may load. */
  readonly skills: readonly { readonly name: string; readonly description: string }[];
  readonly connectors: readonly string[];
  /** The names of the offered tools. */
  readonly tools: readonly string[];
  /** The hash of the system prompt's safeguards; empty without any. */
  readonly safeguards: string;
  readonly research: boolean;
  readonly coop?: CoopFacts;
  /** The models that each generation tool can use, where the tool is offered. */
  readonly imageModels?: string;
  readonly videoModels?: string;
  readonly audioModels?: string;
  /** The share of the context window in use, 0 when nobody has measured it. */
  readonly contextFill: number;
  readonly gitSnapshot?: () => Promise<RepositoryFacts | null>;
  readonly todos: readonly Todo[];
  readonly ultracode: Ultracode;
  /** The effort to ask for in words, when the model can't be sent it. */
  readonly effort: Guidance | null;
  readonly terminal?: boolean;
}

export interface CoopFacts {
  /** Changes whenever who takes part, their names or their roles do. */
  readonly roster: string;
  readonly people: string;
  readonly host: string;
}

export interface RepositoryFacts {
  readonly branch: string;
  readonly defaultBranch: string;
  /** How many files have changes. */
  readonly changed: number;
  /** Of the newest commits. */
  readonly subjects: readonly string[];
}

const REFRESHER_TURNS = 30;
const REFRESHER_FILL = 0.6;
const SUBJECT_CHARS = 100;

const PERMISSION_NOTES = {
  auto: "permission-auto",
  default: "permission-ask",
  acceptEdits: "permission-accept-edits",
  bypassPermissions: "permission-bypass",
} as const;

/**
 * What the model has to know before the person's new message: each fact that differs from what it
 * was told (`prior`), and reminders that are due. Null when there is nothing to say or to remember.
 */
export async function turnNote(
  facts: TurnFacts,
  prior: NoteState,
  history: readonly Message[],
  overrides: TemplateOverrides,
): Promise<Note | null> {
  const draft = new NoteDraft(prior, facts.tools, overrides);
  announceDate(draft, facts);
  await announceRepository(draft, facts);
  announceModel(draft, facts);
  announcePermissionMode(draft, facts);
  announceSkills(draft, facts);
  announceConnectors(draft, facts);
  announceSafeguards(draft, facts);
  if (facts.research) draft.note("research");
  announceSurface(draft, facts);
  announcePeople(draft, facts);
  announceMediaModels(draft, facts);
  draft.add(ultracodeNote(facts.ultracode, prior, history, overrides, facts.tools));
  draft.add(effortNote(facts.effort, prior, history, overrides, facts.tools));
  if (refresherDue(facts, history)) {
    const open = openTodos(facts.todos).map(({ content }) => content);
    draft.note("refresher", { open_tasks: open.join("; ") });
    draft.set("refresher", "1");
  }
  return draft.finish();
}

/** What a conversation's notes, and the plans that the person approved, have told the model. */
export function announcedState(history: readonly Message[]): NoteState {
  const state: Record<string, string> = {};
  const planCalls = new Set<string>();
  for (const part of history.flatMap((message) => message.parts)) {
    if (part.type === "context") Object.assign(state, part.state);
    if (part.type === "tool_call" && part.name === "ExitPlanMode") planCalls.add(part.id);
    if (part.type === "tool_result" && !part.isError && planCalls.has(part.callId)) {
      const mode = approvedMode(messageText(part.content));
      if (mode) state.permissionMode = mode;
    }
  }
  return state;
}

/**
 * Whether the model needs a reminder of how the conversation began: once for each stretch between
 * summaries, and outside Code also after many turns.
 */
function refresherDue(
  { mode, contextFill }: Pick<TurnFacts, "mode" | "contextFill">,
  history: readonly Message[],
): boolean {
  const isReminded = history.some((message) => notesWith(message, "refresher").length > 0);
  const isSummarized = history[0]?.kind === "compaction_summary";
  if (!isReminded && (isSummarized || contextFill >= REFRESHER_FILL)) return true;
  return mode !== "code" && turnsSince(history, "refresher") >= REFRESHER_TURNS;
}

/** Goes with a summary and restates what the model would otherwise lose with the older messages. */
export function afterCompaction(
  carried: {
    readonly state: NoteState;
    /** The last plan that the person approved. */
    readonly plan: string | null;
    readonly skills: readonly { readonly name: string; readonly text: string }[];
    /** The paths of files read lately. */
    readonly files: readonly string[];
    /** Display names by model ref. */
    readonly models: ReadonlyMap<string, string>;
  },
  overrides: TemplateOverrides,
): ContextPart {
  const { plan, skills, files, models } = carried;
  // Without its mark, the next refresher falls due.
  const { refresher: _, ...state } = carried.state;
  const facts: string[] = [];
  if (state.model) {
    facts.push(`the model is ${models.get(state.model) ?? state.model} (${state.model})`);
  }
  const { data: mode } = PermissionMode.safeParse(state.permissionMode);
  if (mode) facts.push(`the permission mode is ${PERMISSION_MODE_LABELS[mode]}`);
  if (state.ultracode === "on") facts.push("Ultracode is on");
  facts.push("replies follow the language of the person's latest message");

  const vars = {
    state: escapeTags(facts.join("; ")),
    plan: escapeTags(plan ?? ""),
    skills: skills
      .map(({ name, text }) => `<skill name="${escapeAttr(name)}">\n${escapeTags(text)}\n</skill>`)
      .join("\n\n"),
    files: escapeTags(files.join(", ")),
  };
  return { type: "context", text: renderNote("notes/after-compaction", vars, overrides), state };
}

function announceDate(draft: NoteDraft, { date }: TurnFacts): void {
  if (draft.prior.date && draft.prior.date !== date.iso) draft.note("date", { date: date.long });
  draft.record("date", date.iso);
}

/** Told once in a session: the note calls itself a picture of the start. */
async function announceRepository(draft: NoteDraft, { gitSnapshot }: TurnFacts): Promise<void> {
  if (!gitSnapshot || draft.prior.git) return;
  const snapshot = await gitSnapshot().catch(() => null);
  if (snapshot) {
    const { branch, defaultBranch, changed, subjects } = snapshot;
    draft.note("git-snapshot", {
      branch,
      default: defaultBranch,
      changed: String(changed),
      subjects: subjects.map((subject) => `- ${shortened(subject)}`).join("\n"),
    });
  }
  draft.record("git", snapshot ? "sent" : "none");
}

function shortened(subject: string): string {
  return subject.length > SUBJECT_CHARS ? `${cutText(subject, SUBJECT_CHARS)}…` : subject;
}

function announceModel(draft: NoteDraft, { model }: TurnFacts): void {
  const previous = draft.prior.model;
  if (previous && previous !== model.ref) {
    draft.note("model", { model: model.name, ref: model.ref, previous });
  }
  draft.record("model", model.ref);
}

function announcePermissionMode(draft: NoteDraft, { permissionMode }: TurnFacts): void {
  if (!permissionMode) return;
  const { data: before } = PermissionMode.safeParse(draft.prior.permissionMode);
  if (permissionMode === "plan" || permissionMode === "planAuto") {
    const started = permissionMode === "plan" ? "plan-on" : "plan-auto-on";
    draft.note(before === permissionMode ? "plan-still-on" : started);
  } else if (before && isPlanMode(before)) {
    draft.note("plan-off", { mode: PERMISSION_MODE_LABELS[permissionMode] });
  } else if (before && before !== permissionMode) {
    draft.note(PERMISSION_NOTES[permissionMode]);
  }
  draft.record("permissionMode", permissionMode);
}

/** A skill that is gone stays known: it may come back, and nobody is told of it twice. */
function announceSkills(draft: NoteDraft, { skills }: TurnFacts): void {
  const known = namesIn(draft.prior.skills);
  const added = skills.filter(({ name }) => !known.includes(name));
  if (draft.prior.skills !== undefined && added.length > 0) {
    const list = added.map(({ name, description }) => `- ${name}: ${description}`).join("\n");
    draft.note("skills-added", { list });
  }
  draft.record("skills", sortedNames([...known, ...added.map(({ name }) => name)]));
}

function announceConnectors(draft: NoteDraft, { connectors }: TurnFacts): void {
  const before = namesIn(draft.prior.connectors);
  if (draft.prior.connectors !== undefined) {
    const on = connectors.filter((name) => !before.includes(name));
    const off = before.filter((name) => !connectors.includes(name));
    for (const name of on) draft.note("connector-on", { name });
    for (const name of off) draft.note("connector-off", { name });
  }
  draft.record("connectors", sortedNames(connectors));
}

const namesIn = (joined = "") => joined.split("\n").filter((name) => name !== "");

const sortedNames = (names: readonly string[]) => [...new Set(names)].sort().join("\n");

function announceSafeguards(draft: NoteDraft, { safeguards }: TurnFacts): void {
  const before = draft.prior.safeguards;
  if (before !== undefined && before !== safeguards) {
    draft.note(safeguards ? "safeguards-changed" : "workspace-settings-changed");
  }
  draft.record("safeguards", safeguards);
}

function announceSurface(draft: NoteDraft, { terminal = false }: TurnFacts): void {
  const wasTerminal = draft.prior.surface === "terminal";
  if (terminal === wasTerminal) return;
  draft.note(terminal ? "terminal-on" : "terminal-off");
  draft.set("surface", terminal ? "terminal" : "app");
}

function announcePeople(draft: NoteDraft, { coop }: TurnFacts): void {
  if (!coop || coop.roster === draft.prior.coop) return;
  draft.note("coop", { people: coop.people, host: coop.host });
  draft.set("coop", coop.roster);
}

function announceMediaModels(draft: NoteDraft, facts: TurnFacts): void {
  const lists = [
    ["imageModels", "image-models"],
    ["videoModels", "video-models"],
    ["audioModels", "audio-models"],
  ] as const;
  for (const [key, name] of lists) {
    const list = facts[key];
    if (list === undefined || list === draft.prior[key]) continue;
    draft.note(name, { list });
    draft.set(key, list);
  }
}
