import type { Todo } from "@velmora/protocol/domain";
import { unescapeAttr } from "@velmora/protocol/escape-attr";
import type { Message, Part, ToolCallPart, ToolResultPart } from "@velmora/protocol/messages";
import { escapeTags } from "@velmora/protocol/tags";
import { cutToEnd, headTail } from "../../cut-text.ts";
import { isPlainObject } from "../../json-path.ts";

const CALL_CHARS = 1_000;
const RESULT_CHARS = 2_000;
const NOTE_CHARS = 1_000;

/** The tags around what a summarizing model reads, besides the ones that are always escaped. */
const SUMMARY_TAGS = ["state", "summary", "partial-summaries"];

/** Keeps a text from closing the block that it stands in. */
export const escapeForSummary = (text: string): string => escapeTags(text, SUMMARY_TAGS);

/** Cuts a text to its head and tail for a model that is only to get the gist. */
export const leaveOut = (text: string, maxChars: number): string =>
  headTail(text, maxChars, (chars) => `[… ${chars} characters left out …]`);

/** One message as a block of a transcript: who, and what they wrote or did. */
export function renderForSummary(message: Message): string {
  return blockOf(message, renderParts(message));
}

/** Like `renderForSummary`, but without the messages that have nothing to read. */
export function renderReadable(messages: readonly Message[]): string[] {
  return messages.flatMap((message) => {
    const text = renderParts(message);
    return text ? [blockOf(message, text)] : [];
  });
}

const blockOf = (message: Message, text: string) =>
  escapeForSummary(`${speakerOf(message)}: ${text}`);

const renderParts = ({ parts }: Message) =>
  parts
    .map(renderPart)
    .filter((text) => text !== "")
    .join("\n");

function speakerOf({ kind, role }: Message): string {
  if (kind === "compaction_summary") return "Earlier summary";
  return { user: "User", assistant: "Assistant", tool: "Tool" }[role];
}

function renderPart(part: Part): string {
  switch (part.type) {
    case "text":
      return part.text;
    case "tool_call":
      return `[called ${part.name} ${leaveOut(JSON.stringify(inputOf(part)), CALL_CHARS)}]`;
    case "tool_result":
      return renderResult(part);
    case "image":
      return "[image]";
    case "document":
      return `[document ${part.name}]`;
    case "context":
      return renderNote(part.text);
    case "thinking":
      return "";
  }
}

function inputOf({ name, input }: ToolCallPart): unknown {
  if (name !== "inline_visual" || !isPlainObject(input)) return input ?? {};
  // The rest is the drawing's code.
  return { title: input.title, description: input.description };
}

function renderResult({ content, isError }: ToolResultPart): string {
  const text = content.map((item) => (item.type === "text" ? item.text : "[image]")).join(" ");
  if (!isError) return `[result: ${leaveOut(text, RESULT_CHARS)}]`;
  // What went wrong stands at the end of what a command puts out.
  const end = text.length > RESULT_CHARS ? `[…] ${cutToEnd(text, RESULT_CHARS)}` : text;
  return `[result (error): ${end}]`;
}

function renderNote(text: string): string {
  const [, skill] = /^<skill\s(?:[^>]*\s)?name="([^"]*)"/.exec(text) ?? [];
  if (skill !== undefined) return `[skill ${unescapeAttr(skill)} loaded]`;
  return text.trim() && `[note: ${leaveOut(text, NOTE_CHARS)}]`;
}

/** What must get through a compaction word for word. */
export interface CarriedState {
  /** What the person asked for in the current turn; null while the conversation still holds it. */
  readonly request: string | null;
  readonly todos: readonly Todo[];
  /** Paths that changed in the session. */
  readonly files: readonly string[];
  readonly skills: readonly string[];
}

/** Empty when there is nothing to carry over. */
export function renderState({ request, todos, files, skills }: CarriedState): string {
  const sections = [
    ["### The person's current request (verbatim)", request ?? ""],
    [
      "### Todo list",
      lines(todos.map(({ status, content }) => `${TODO_MARKS[status]} ${content}`)),
    ],
    ["### Files changed in this session", lines(files)],
    ["### Skills loaded earlier (load them again with the Skill tool when needed)", lines(skills)],
  ];
  return sections
    .filter(([, body]) => body !== "")
    .map((section) => section.join("\n"))
    .join("\n\n");
}

const TODO_MARKS: Readonly<Record<Todo["status"], string>> = {
  completed: "[x]",
  in_progress: "[~] (in progress)",
  pending: "[ ]",
};

const lines = (entries: readonly string[]) => entries.map((entry) => `- ${entry}`).join("\n");
