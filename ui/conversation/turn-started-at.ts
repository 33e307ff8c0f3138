import type { SessionState } from "./session-state.ts";

/** When the running turn began: with the person's message, or when the run was taken up again. */
export function turnStartedAt(
  state: Pick<SessionState, "messages" | "runStartedAt">,
): number | undefined {
  const sentAt = state.messages.findLast(
    ({ role, kind }) => role === "user" && kind === "normal",
  )?.createdAt;
  if (state.runStartedAt === null) return sentAt;
  return Math.max(state.runStartedAt, sentAt ?? 0);
}
