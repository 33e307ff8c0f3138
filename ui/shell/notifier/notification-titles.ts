/*
 * Picks the wording of a notification's heading from the kind of session and from whether tasks
 * live among the chats.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import type { SessionNews } from "./session-changes.ts";

/**
 * Only a chat needs the second word: "Reply finished", but "Chat needs your input".
 */
const titles = (work: string, asking = work): Readonly<Record<SessionNews, string>> => ({
  finished: `${work} finished`,
  failed: `${work} failed`,
  input: `${asking} needs your input`,
});

/** A chat with a folder is a task where tasks live among the chats. */
export function notificationTitlesFor(
  { mode, workspaceId }: Pick<SessionSummary, "mode" | "workspaceId">,
  isUnifiedChat: boolean,
): Readonly<Record<SessionNews, string>> {
  // Comes first because a code session with a folder would otherwise pass for a task in the next
  // check.
  if (mode === "code") return titles("Code session");
  if (isUnifiedChat && (mode === "work" || workspaceId !== null)) return titles("Task");
  return mode === "work" ? titles("Cowork task") : titles("Reply", "Chat");
}
