/*
 * Moves the head of a conversation, to another branch or to the point before one of the person's
 * messages. Both functions refuse with "busy" while the session runs, then write through the repo,
 * and emit the branch event last, so a write that fails announces nothing.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import { Refusal } from "@velmora/protocol/refusal";
import type { SessionRepo } from "../../sessions/session-repo.ts";

export interface BranchesDeps {
  readonly repo: Pick<SessionRepo, "getMessage" | "switchBranch" | "update">;
  readonly isRunning: (sessionId: string) => boolean;
  readonly emit: (sessionId: string, event: RunEvent) => void;
}

/** Goes on with another of the conversation's branches. */
export async function switchBranch(
  sessionId: string,
  messageId: string,
  { repo, isRunning, emit }: BranchesDeps,
): Promise<void> {
  if (isRunning(sessionId))
    throw new Refusal("busy", "Stop the response before switching branches");
  await repo.switchBranch(sessionId, messageId);
  emit(sessionId, { type: "branch" });
}

/** Goes back to before one of the person's messages. What came after stays as another branch. */
export async function rewindTo(
  sessionId: string,
  messageId: string,
  { repo, isRunning, emit }: BranchesDeps,
): Promise<void> {
  if (isRunning(sessionId)) throw new Refusal("busy", "Stop the response before rewinding");
  const message = await repo.getMessage(messageId);
  // An unknown id ends here too: without a message the optional chain gives undefined, which
  // differs from the session's id.
  if (message?.sessionId !== sessionId || message.role !== "user") {
    throw new Refusal("invalid_request", "Only your messages can be rewound to");
  }
  // With a chain A, B, C, rewinding to C makes B the head, so C itself leaves the current branch.
  await repo.update(sessionId, { headMessageId: message.parentId });
  emit(sessionId, { type: "branch" });
}
