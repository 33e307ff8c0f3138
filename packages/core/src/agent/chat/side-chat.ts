import type { Message } from "@velmora/protocol/messages";
import type { Effort } from "@velmora/protocol/models";
import type { Mode } from "@velmora/protocol/settings";
import { escapeTags } from "@velmora/protocol/tags";
import { cutText } from "../../cut-text.ts";
import { renderNote, type TemplateOverrides } from "../../prompts/template.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import { isConnectorTool } from "../../tools/connector-tool.ts";
import { leaveOut, renderReadable } from "../compaction/summary-transcript.ts";

/**
 * A side chat is asked beside a main session, without interrupting it. It only reads, and with every
 * request it is shown the main conversation as it stands.
 */

/** Marks a side chat among the session's overrides; a child session without it is a sub-agent. */
export const SIDE_CHAT_KEY = "sideChat";
export const SIDE_CHAT_EFFORT: Effort = "low";

const SIDE_CHAT_TOOLS: readonly string[] = ["Read", "Glob", "Grep", "WebSearch", "WebFetch"];
const TITLE_CHARS = 80;
/** In less room than this, the newest message isn't worth showing in pieces. */
const LEAST_PIECE_CHARS = 200;

export function isSideChat(session: Pick<SessionRow, "parentSessionId" | "overrides">): boolean {
  return session.parentSessionId !== null && session.overrides[SIDE_CHAT_KEY] === true;
}

export function sideChatTitle(question: string): string {
  const title = question.replace(/\s+/g, " ").trim();
  return title.length > TITLE_CHARS ? `${cutText(title, TITLE_CHARS - 1)}…` : title;
}

export function sideChatTools<Tool extends Pick<AgentTool, "name" | "readOnly">>(
  mode: Mode,
  tools: readonly Tool[],
): Tool[] {
  return tools.filter(
    ({ name, readOnly }) =>
      readOnly &&
      (isConnectorTool({ name }) || SIDE_CHAT_TOOLS.includes(name)) &&
      !(mode === "chat" && name === "Read"),
  );
}

/** The main conversation as one text: how it began, and as much of its end as there is room for. */
export function mainTranscript(messages: readonly Message[], maxChars: number): string {
  const [oldest, ...later] = renderReadable(messages);
  if (oldest === undefined) return "";
  const first = leaveOut(oldest, Math.floor(maxChars / 4));
  const newest = lastBlocks(later, maxChars - first.length);
  const missing = later.length - newest.length;
  const gap = `[… ${missing} earlier ${missing === 1 ? "message" : "messages"} left out …]`;
  return [first, ...(missing > 0 ? [gap] : []), ...newest].join("\n\n");
}

function lastBlocks(blocks: readonly string[], maxChars: number): string[] {
  const taken: string[] = [];
  let room = maxChars;
  for (const block of blocks.toReversed()) {
    if (block.length > room) {
      if (taken.length === 0 && room > LEAST_PIECE_CHARS) taken.push(leaveOut(block, room));
      break;
    }
    taken.push(block);
    room -= block.length + 2;
  }
  return taken.reverse();
}

/** The note that shows the main conversation to the side chat's model. */
export function sideChatNote(
  title: string,
  running: boolean,
  transcript: string,
  overrides: TemplateOverrides,
): string {
  const vars = {
    title: escapeTags(title),
    running: running ? "yes" : "",
    transcript,
    empty: transcript ? "" : "yes",
  };
  return renderNote("notes/side-chat", vars, overrides);
}

/** Puts the note in front of the newest question, in a copy. */
export function withSideChatNote(history: readonly Message[], note: string): Message[] {
  const newest = history.findLastIndex(({ role, kind }) => role === "user" && kind === "normal");
  return history.map((message, index) =>
    index === newest
      ? { ...message, parts: [{ type: "context", text: note }, ...message.parts] }
      : message,
  );
}
