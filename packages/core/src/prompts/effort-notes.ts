import type { Guidance } from "@velmora/protocol/effort";
import type { Message } from "@velmora/protocol/messages";
import { type Note, type NoteState, notesWith, turnsSince } from "./note-state.ts";
import { renderNote, type TemplateOverrides } from "./template.ts";

const ULTRACODE_REMINDER_TURNS = 10;
const EFFORT_REMINDER_TURNS = 10;

export interface Ultracode {
  readonly on: boolean;
  readonly limits: { readonly maxSubagents: number; readonly maxReviewRounds: number };
}

/** Tells the model that Ultracode is on, again when a summary took the note's place, or off. */
export function ultracodeNote(
  { on, limits }: Ultracode,
  prior: NoteState,
  history: readonly Message[],
  overrides: TemplateOverrides,
  tools: readonly string[] = ["Agent"],
): Note | null {
  const vars = {
    maxSubagents: String(limits.maxSubagents),
    maxReviewRounds: String(limits.maxReviewRounds),
  };
  const note = (name: string, value: "on" | "off"): Note => ({
    text: renderNote(`notes/${name}`, vars, overrides, tools),
    state: { ultracode: value },
  });

  if (!on) return prior.ultracode === "on" ? note("ultracode-off", "off") : null;
  const full = note("ultracode-on", "on");
  const isTold = wasTold(history, "ultracode", "on", (text) => text.includes(full.text));
  if (prior.ultracode !== "on" || !isTold) return full;
  const isReminderDue = turnsSince(history, "ultracode") >= ULTRACODE_REMINDER_TURNS;
  return isReminderDue ? note("ultracode-still-on", "on") : null;
}

/** Asks in words for an effort that the model can't be sent; null asks for none. */
export function effortNote(
  level: Guidance | null,
  prior: NoteState,
  history: readonly Message[],
  overrides: TemplateOverrides,
  tools: readonly string[] = [],
): Note | null {
  const note = (name: string, effort: string): Note => ({
    text: renderNote(`notes/effort-${name}`, {}, overrides, tools),
    state: { effort },
  });

  if (!level) return (prior.effort ?? "none") === "none" ? null : note("normal", "none");
  const isDue =
    prior.effort !== level ||
    !wasTold(history, "effort", level, (text) => text !== "") ||
    turnsSince(history, "effort") >= EFFORT_REMINDER_TURNS;
  return isDue ? note(level, level) : null;
}

/** Whether the model can still read the note: a summary keeps the state, not the text. */
function wasTold(
  history: readonly Message[],
  key: string,
  value: string,
  matches: (text: string) => boolean,
): boolean {
  return history
    .filter((message) => message.kind !== "compaction_summary")
    .flatMap((message) => notesWith(message, key))
    .some((part) => part.state[key] === value && matches(part.text));
}
