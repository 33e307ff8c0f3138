/*
 * Turns one stored conversation into a short plain-text excerpt for a model. The session row is
 * checked first, then the branch's messages are filtered and rendered, a window is chosen around
 * an optional message id, and the pieces are joined under a header. Positions count only the
 * messages that survive the filters, so header, window and closing hint all speak of the same
 * list.
 */
import { type Message, messageText } from "@velmora/protocol/messages";
import { cutText } from "../cut-text.ts";
import { withoutBlocked } from "../sessions/blocked-messages.ts";
import type { SessionRepo } from "../sessions/session-repo.ts";
import { isTemporary } from "../sessions/temporary.ts";
import { type ToolOutput, textOutput } from "../tools/agent-tool.ts";
import { dayOf } from "./chat-search.ts";

export const CHAT_READ_MAX = 6;
const MESSAGE_CHARS = 3_000;
const BEFORE_DEFAULT = 2;
const AFTER_DEFAULT = 3;

export interface ChatReading {
  readonly userId: string;
  /** The conversation that asks, which has itself in view. */
  readonly excluded: string;
  readonly sessionId: string;
  /** The message to read around; without it the reading begins at the start. */
  readonly around?: string;
  readonly before?: number;
  readonly after?: number;
}

interface Shown extends Pick<Message, "id" | "role" | "createdAt"> {
  readonly text: string;
}

/** Shows the model a few messages of one of the person's past conversations. */
export async function readChat(
  sessions: Pick<SessionRepo, "getRow" | "branch">,
  reading: ChatReading,
): Promise<ToolOutput> {
  const { userId, excluded, sessionId, around } = reading;
  const session = await sessions.getRow(sessionId);
  // A missing row fails the first comparison. Conversations with a parent are refused too, even
  // the person's own.
  const isReadable =
    session?.userId === userId &&
    session.parentSessionId === null &&
    session.id !== excluded &&
    !isTemporary(session);
  if (!session || !isReadable) {
    // The same for all of them: nobody can find out which conversations others have.
    const refusal = `There is no past chat "${sessionId}" you can read. Use a session id from ChatSearch.`;
    return textOutput(refusal, true);
  }

  const { messages } = await sessions.branch(sessionId);
  // Empty texts can only be dropped after rendering. A message with nothing but tool calls stays,
  // since its `[used …]` line counts as text.
  const shown = withoutBlocked(messages)
    .filter(({ kind, role }) => kind === "normal" && role !== "tool")
    .map(({ id, role, createdAt, parts }) => ({ id, role, createdAt, text: rendered(parts) }))
    .filter(({ text }) => text !== "");
  // This is -1 both without `around` and for an id that the filters dropped or the branch lacks;
  // `missed` tells the two cases apart.
  const center = shown.findIndex(({ id }) => id === around);
  const [start, end] = windowOf(shown.length, center, reading);

  const title = session.title || "Untitled";
  const about = `session: ${session.id}, ${session.mode}, ${dayOf(session.createdAt)}`;
  // `start` counts from 0 and `end` is exclusive, so a window of 2 to 8 is shown as "3–8".
  const place = end > start ? `${start + 1}–${end}` : "none";
  const header = `Chat "${title}" (${about}): messages ${place} of ${shown.length}.`;
  const missed =
    around !== undefined && center < 0
      ? " The message asked for is not on this chat's current branch, so this starts at the beginning."
      : "";
  const blocks = shown.slice(start, end).map(blockOf);
  // Reading on with `before` 0 repeats the last message and, by default, adds up to three after
  // it.
  const later = shown.length - end;
  const more = `[${later} later message${later > 1 ? "s" : ""}: call ChatRead again with around set to the last id above and before set to 0 to read on.]`;
  return textOutput([header + missed, ...blocks, ...(later > 0 ? [more] : [])].join("\n\n"));
}

/** From which message, and up to which, the reading goes; never more than six. */
function windowOf(
  count: number,
  center: number,
  { before = BEFORE_DEFAULT, after }: Pick<ChatReading, "before" | "after">,
): [start: number, end: number] {
  // With no center `before` means nothing, and `after` becomes the number of messages to show, at
  // least one.
  if (center < 0) return [0, Math.min(count, clamp(after ?? CHAT_READ_MAX, 1, CHAT_READ_MAX))];
  // `before` is served first and `after` gets what is left beside the center: 4 before and 5 after
  // become 4 + 1 + 1. What the start of the chat cuts off isn't made up below: center 1 with the
  // defaults gives messages 0 to 4.
  const above = clamp(before, 0, CHAT_READ_MAX - 1);
  const below = clamp(after ?? AFTER_DEFAULT, 0, CHAT_READ_MAX - 1 - above);
  return [Math.max(0, center - above), Math.min(count, center + below + 1)];
}

const clamp = (value: number, least: number, most: number) =>
  Math.min(Math.max(value, least), most);

function rendered(parts: Message["parts"]): string {
  const tools = new Set(parts.flatMap((part) => (part.type === "tool_call" ? [part.name] : [])));
  const used = tools.size > 0 ? `[used ${[...tools].join(", ")}]` : "";
  // The tools line goes last, so a long message loses it first. The note about the cut is added
  // afterwards and comes on top of the limit.
  const text = [messageText(parts).trim(), used].filter((line) => line !== "").join("\n");
  if (text.length <= MESSAGE_CHARS) return text;
  const head = cutText(text, MESSAGE_CHARS);
  return `${head}\n[… ${text.length - head.length} more characters left out]`;
}

const blockOf = ({ id, role, createdAt, text }: Shown) =>
  `### ${role === "user" ? "Person" : "Assistant"} · ${dayOf(createdAt)} · id ${id}\n${text}`;
