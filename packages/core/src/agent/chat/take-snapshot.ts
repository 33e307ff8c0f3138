import type { BackgroundTask, OutboxMessage, SessionSnapshot } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import { toSummary } from "../../sessions/session-row.ts";
import type { SessionEvents } from "./events.ts";
import { requireSession } from "./require-session.ts";

const MAX_REPEATS = 3;

export interface SnapshotDeps {
  readonly repo: Pick<SessionRepo, "branch" | "getRow" | "reactions">;
  readonly events: Pick<SessionEvents, "reply" | "snapshot" | "version">;
  readonly isShared: (sessionId: string) => boolean;
  readonly runStartedAt: (sessionId: string) => number | undefined;
  readonly tasks: (sessionId: string) => BackgroundTask[];
  readonly outbox: (sessionId: string) => readonly OutboxMessage[];
}

/**
 * A session's whole state for a client that follows its events from now on. What changed in the store
 * while it was read is read again, so that the state belongs to the number it carries.
 */
export async function takeSnapshot(
  sessionId: string,
  deps: SnapshotDeps,
): Promise<SessionSnapshot> {
  const { events } = deps;
  let version = events.version(sessionId);
  let stored = await readStored(sessionId, deps);
  for (let again = 0; again < MAX_REPEATS && events.version(sessionId) !== version; again++) {
    version = events.version(sessionId);
    stored = await readStored(sessionId, deps);
  }

  // No waiting from here on: all that is in memory belongs to the same moment.
  const { session, branch, reactions } = stored;
  const runStartedAt = deps.runStartedAt(sessionId) ?? null;
  const last = branch.messages.at(-1);
  const isStreaming =
    runStartedAt !== null && last?.role === "assistant" && last.stopReason === null;
  return {
    session: toSummary(session),
    messages: withLiveParts(branch.messages, events.reply(sessionId)),
    siblings: branch.siblings,
    streamingMessageId: isStreaming ? last.id : null,
    pending: session.pending && {
      kind: session.pending.kind,
      id: session.pending.id,
      payload: session.pending.payload,
    },
    todos: session.todos,
    tasks: deps.tasks(sessionId),
    outbox: [...deps.outbox(sessionId)],
    ...(reactions && { reactions }),
    runStartedAt,
    ...events.snapshot(sessionId),
  };
}

async function readStored(sessionId: string, { repo, isShared }: SnapshotDeps) {
  const session = await requireSession(repo, sessionId);
  const branch = await repo.branch(sessionId);
  const reactions = isShared(sessionId) ? await repo.reactions(sessionId) : undefined;
  return { session, branch, reactions };
}

/** The stored message lags behind the reply that streams. */
function withLiveParts(messages: Message[], reply: ReturnType<SessionEvents["reply"]>): Message[] {
  if (!reply) return messages;
  return messages.map((message) =>
    message.id === reply.messageId
      ? { ...message, parts: structuredClone([...reply.parts]) }
      : message,
  );
}
