import { escapeAttr } from "@velmora/protocol/escape-attr";
import type { Message } from "@velmora/protocol/messages";
import { cutText } from "../cut-text.ts";
import type { JudgedCall } from "./permission-decision.ts";

type ReviewedMessage = Pick<Message, "role" | "kind" | "parts" | "author">;

export interface ReviewInput<Reviewed extends ReviewedMessage = ReviewedMessage> {
  /** The active branch of the session in which the person writes. */
  readonly conversation: readonly Reviewed[];
  /** The sub-agent's own messages, when the call is its. */
  readonly agent?: readonly ReviewedMessage[];
  readonly call: JudgedCall;
  /** Why the call is reviewed. */
  readonly reason: string;
  readonly cwd?: string;
  /** Who wrote a message of a shared session. */
  readonly authors?: (message: Reviewed) => { readonly name: string; readonly host: boolean };
}

/** How many of the person's messages the reviewer sees, and how many earlier actions. */
const REQUESTS = 10;
const ACTIONS = 30;

const MESSAGE_CHARS = 2_000;
const ACTION_CHARS = 400;
const PENDING_CHARS = 8_000;

/** Tools that only look, and would crowd out the actions that matter. */
const LOOKUPS: ReadonlySet<string> = new Set([
  ...["Read", "Glob", "Grep", "LS", "TodoWrite", "BashOutput"],
  ...["WebSearch", "Time", "Usage", "Screenshot", "ComputerApps"],
]);

/** What the reviewer of a call reads. Nothing in it can close a tag or open one. */
export function reviewInput<Reviewed extends ReviewedMessage>(
  input: ReviewInput<Reviewed>,
): string {
  const { conversation, agent, call, reason, cwd = "none", authors } = input;
  const requests = conversation
    .filter((message) => message.role === "user" && message.kind === "normal" && textOf(message))
    .slice(-REQUESTS)
    .map((message) => {
      const author = authors?.(message);
      const role = author?.host ? "host" : "guest";
      const attributes = author ? ` from="${escapeAttr(author.name)}" role="${role}"` : "";
      return `<message${attributes}>${messageText(message)}</message>`;
    });
  const task = agent?.find(({ role }) => role === "user");
  const pending = JSON.stringify(withoutPlea(call.name, call.input), null, 1);
  const sections = [
    `<project>${escapeText(cwd)}</project>`,
    `<person_messages>\n${requests.join("\n")}\n</person_messages>`,
    ...(agent ? [`<subagent_task>${task ? messageText(task) : ""}</subagent_task>`] : []),
    `<earlier_actions>\n${earlierActions(agent ?? conversation)}\n</earlier_actions>`,
    `<pending_action tool="${escapeAttr(call.name)}">\n${escapeText(clip(pending, PENDING_CHARS))}\n</pending_action>`,
    `<note>${escapeText(reason)}</note>`,
  ];
  return sections.join("\n\n");
}

const escapeText = (text: string) => text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");

const clip = (text: string, maxChars: number) =>
  text.length > maxChars ? `${cutText(text, maxChars)}…` : text;

const textOf = ({ parts }: ReviewedMessage) =>
  parts
    .flatMap((part) => (part.type === "text" ? [part.text] : []))
    .join("\n")
    .trim();

const messageText = (message: ReviewedMessage) => escapeText(clip(textOf(message), MESSAGE_CHARS));

function earlierActions(messages: readonly ReviewedMessage[]): string {
  const calls = messages
    .filter(({ role }) => role === "assistant")
    .flatMap(({ parts }) => parts)
    .filter((part) => part.type === "tool_call")
    .filter(({ name }) => !LOOKUPS.has(name))
    .slice(-ACTIONS);
  const lines = calls.map(({ name, input }) => {
    const written = JSON.stringify(withoutPlea(name, input)) ?? "";
    return escapeText(`- ${name} ${clip(written, ACTION_CHARS)}`);
  });
  return lines.length > 0 ? lines.join("\n") : "(none)";
}

/** The agent's own reason for an edit is no ground to allow it. */
function withoutPlea(toolName: string, input: unknown): unknown {
  const hasPlea = toolName === "Edit" || toolName === "Write";
  if (!hasPlea || typeof input !== "object" || input === null) return input;
  return { ...input, reason: undefined };
}
