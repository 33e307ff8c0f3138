import type { SessionRow } from "../../sessions/session-row.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import { isSideChat } from "./side-chat.ts";

/** A chat that becomes a Cowork task as soon as its requests need tools. */
export const isMergedChat = ({ mode, temporary }: Pick<SessionRow, "mode" | "temporary">) =>
  mode !== "code" && !isTemporary({ temporary });

export const isSubagent = (session: Pick<SessionRow, "parentSessionId" | "overrides">) =>
  session.parentSessionId !== null && !isSideChat(session);

/** The session whose people see a session's questions: a sub-agent has nobody of its own. */
export function askerOf(session: Pick<SessionRow, "id" | "parentSessionId" | "overrides">): string {
  return isSideChat(session) ? session.id : (session.parentSessionId ?? session.id);
}
