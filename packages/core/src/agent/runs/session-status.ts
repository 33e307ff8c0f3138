import type { RunEvent, SessionStatus, SessionSummary } from "@velmora/protocol/domain";
import type { MessageError } from "@velmora/protocol/messages";
import { ModelUnavailableError } from "../../providers/model-unavailable.ts";
import { newMessage } from "../../sessions/new-message.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import { ContextLoopError } from "../compaction/compaction.ts";

export interface SessionStatusesDeps {
  readonly repo: Pick<SessionRepo, "appendMessage" | "get" | "patchQuietly">;
  readonly emit: (sessionId: string, event: RunEvent) => void;
  /** The number of the session's last event. */
  readonly seq: (sessionId: string) => number;
  readonly runStartedAt: (sessionId: string) => number | undefined;
  readonly sessionChanged: (summary: SessionSummary) => void;
  readonly now: () => number;
}

/** Stores and tells how a session's runs stand, and how they failed. */
export class SessionStatuses {
  readonly #deps: SessionStatusesDeps;

  constructor(deps: SessionStatusesDeps) {
    this.#deps = deps;
  }

  /** With `finished`, the session is marked as finished while nobody may have looked. */
  async set(sessionId: string, status: SessionStatus, finished = false): Promise<void> {
    const { repo, emit, seq, runStartedAt, sessionChanged, now } = this.#deps;
    const startedAt = status === "running" || status === "waiting" ? runStartedAt(sessionId) : null;
    try {
      await repo.patchQuietly(sessionId, {
        status,
        seq: seq(sessionId),
        ...(finished && { finishedUnseenAt: now() }),
      });
    } finally {
      // Also when the disk is full: windows would show a run that never ends.
      emit(sessionId, { type: "status", status, ...(startedAt && { runStartedAt: startedAt }) });
    }
    const summary = await repo.get(sessionId);
    if (summary) sessionChanged(summary);
  }

  /** Ends a turn with a reply that holds nothing but the error. */
  async failTurn(sessionId: string, error: MessageError): Promise<void> {
    const message = await this.#deps.repo.appendMessage(
      newMessage(sessionId, { role: "assistant", parts: [], stopReason: "error", error }),
    );
    this.#deps.emit(sessionId, { type: "message", message });
    this.failed(sessionId, message.id, error);
  }

  /** Tells that a reply ended with an error. */
  failed(sessionId: string, messageId: string, error: MessageError): void {
    const end = { messageId, usage: null, stopReason: "error", error };
    this.#deps.emit(sessionId, { type: "done", ...end });
  }
}

/** What people are told of a failure that ended a run. */
export function turnErrorOf(thrown: unknown): MessageError {
  if (thrown instanceof ContextLoopError) {
    const { message } = thrown;
    return { code: "context_loop", message, fix: "settings/models", retryable: false };
  }
  if (thrown instanceof ModelUnavailableError) {
    const { message, fix } = thrown;
    return { code: "no_model", message, fix, retryable: false };
  }
  const message = thrown instanceof Error ? thrown.message : "Something went wrong";
  return { code: "internal", message, retryable: true };
}
