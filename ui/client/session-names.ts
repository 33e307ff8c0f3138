import type { SessionSummary } from "@velmora/protocol/domain";

const nouns = { chat: "chat", work: "task", code: "session" } as const;

/** What people call a conversation of its kind. */
export const sessionNoun = ({ mode }: Pick<SessionSummary, "mode">) => nouns[mode];

export function sessionTitle(session: Pick<SessionSummary, "mode" | "title">): string {
  return session.title.trim() || `New ${sessionNoun(session)}`;
}
