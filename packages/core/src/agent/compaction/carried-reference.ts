import { unescapeAttr } from "@velmora/protocol/escape-attr";
import type { Message, Part, ToolCallPart, ToolResultPart } from "@velmora/protocol/messages";
import { cutText } from "../../cut-text.ts";
import { isPlainObject } from "../../json-path.ts";
import { approvedMode } from "../../permissions/approved-mode.ts";

const CARRIED_SKILL_CHARS = 8_000;
const CARRIED_SKILLS = 3;
const CARRIED_FILES = 10;

/** What a compaction leaves in reach of the model besides the summary. */
export interface CarriedReference {
  /** The last plan that the person approved. */
  readonly plan: string | null;
  /** The skills loaded last, the latest at the end. */
  readonly skills: readonly { readonly name: string; readonly text: string }[];
  /** The paths of the files read last, the latest at the end. */
  readonly files: readonly string[];
}

export function carriedReference(messages: readonly Message[]): CarriedReference {
  const calls = new Map<string, ToolCallPart>();
  const skills = new Map<string, string>();
  const files = new Map<string, true>();
  let plan: string | null = null;
  for (const part of messages.flatMap((message): Part[] => message.parts)) {
    if (part.type === "tool_call") {
      calls.set(part.id, part);
      const path = part.name === "Read" && inputText(part, "file_path");
      if (path) putLast(files, path, true);
    } else if (part.type === "tool_result" && !part.isError) {
      const call = calls.get(part.callId);
      if (call?.name === "ExitPlanMode" && approvedMode(resultText(part))) {
        plan = inputText(call, "plan") ?? plan;
      }
      const skill = call?.name === "Skill" && inputText(call, "skill");
      if (skill) putLast(skills, skill, resultText(part));
    } else if (part.type === "context") {
      // A skill that a slash command loaded.
      const [, name, text] = /^<skill name="([^"]*)">\n(.*)\n<\/skill>$/s.exec(part.text) ?? [];
      if (name !== undefined && text !== undefined) putLast(skills, unescapeAttr(name), text);
    }
  }
  return {
    plan,
    skills: [...skills]
      .slice(-CARRIED_SKILLS)
      .map(([name, text]) => ({ name, text: cutText(text, CARRIED_SKILL_CHARS) })),
    files: [...files.keys()].slice(-CARRIED_FILES),
  };
}

/** A text among a call's arguments, which are whatever the model wrote. */
export function inputText({ input }: ToolCallPart, name: string): string | undefined {
  const value = isPlainObject(input) ? input[name] : undefined;
  return typeof value === "string" ? value : undefined;
}

const resultText = ({ content }: ToolResultPart) =>
  content.map((item) => (item.type === "text" ? item.text : "")).join("");

function putLast<Value>(map: Map<string, Value>, key: string, value: Value): void {
  map.delete(key);
  map.set(key, value);
}
