/*
 * Carries out a person's `/compact` while holding the session the way a turn does.
 * compactOnRequest takes the session and puts its status right afterwards, whatever happened, and
 * compact does the steps in between: check the limit and the model, record the command, summarize,
 * then measure what is left. Checks that can refuse come before the first write, so that most
 * refusals leave no mark in the conversation.
 */
import type { ContextUsage, RunEvent } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import { Refusal } from "@velmora/protocol/refusal";
import { ModelUnavailableError } from "../../providers/model-unavailable.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import { requireSession } from "../chat/require-session.ts";
import type { SessionModels } from "../chat/session-models.ts";
import { roomBudgets } from "../context/context-room.ts";
import type { RequestContext } from "../context/request-context.ts";
import type { RequestFrames } from "../context/request-frame.ts";
import type { ResolvedModel } from "../ports.ts";
import type { Notices } from "../runs/notices.ts";
import type { Runs } from "../runs/runs.ts";
import type { SessionStatuses } from "../runs/session-status.ts";
import type { UsageGate } from "../runs/usage-gate.ts";

export interface ManualCompactionDeps {
  readonly repo: Pick<SessionRepo, "getRow" | "history">;
  readonly runs: Pick<Runs, "hold" | "isCurrent" | "isRunning">;
  readonly usage: Pick<UsageGate, "limitError">;
  readonly models: Pick<SessionModels, "modelRef" | "resolveSessionModel">;
  readonly statuses: Pick<SessionStatuses, "set">;
  readonly addContextMessage: Notices["addContextMessage"];
  readonly requestContext: RequestFrames["requestContext"];
  /**
   * These options have no tail, so a manual compaction doesn't keep the newest messages as an
   * automatic one does.
   */
  readonly compactNow: (
    sessionId: string,
    options: {
      readonly signal: AbortSignal;
      readonly current: ResolvedModel;
      readonly summaryTokens: number;
      readonly focus?: string;
    },
  ) => Promise<boolean>;
  readonly forModel: (request: RequestContext) => Promise<Message[]>;
  readonly measure: (
    request: RequestContext,
    messages: readonly Message[],
  ) => Promise<ContextUsage>;
  readonly asking: (sessionId: string) => boolean;
  readonly emit: (sessionId: string, event: RunEvent) => void;
}

/** Summarizes a conversation because the person said `/compact`. It has the session like a turn. */
export async function compactOnRequest(
  sessionId: string,
  focus: string | undefined,
  deps: ManualCompactionDeps,
): Promise<void> {
  const { runs, statuses, asking, emit } = deps;
  // Checked before the hold, so a refusal doesn't disturb the turn that is running.
  if (runs.isRunning(sessionId)) throw new Refusal("busy", "Stop the response before compacting");
  await runs.hold(sessionId, async (signal) => {
    try {
      await compact(sessionId, focus, signal, deps);
    } finally {
      // After a Stop another turn may have the session, and its status must not be overwritten.
      if (runs.isCurrent(sessionId, signal)) {
        // compactNow ends its own pair of events, but a failure between the first event in compact
        // and that call would leave people with a compaction that never ends.
        emit(sessionId, { type: "compacting", active: false });
        await statuses.set(sessionId, asking(sessionId) ? "waiting" : "idle");
      }
    }
  });
}

async function compact(
  sessionId: string,
  focus: string | undefined,
  signal: AbortSignal,
  deps: ManualCompactionDeps,
): Promise<void> {
  const { repo, usage, models, statuses, emit } = deps;
  const session = await requireSession(repo, sessionId);
  const limit = await usage.limitError(session.userId);
  // The summary is a model request like any other, so the person's limit holds for it too.
  if (limit) throw new Refusal("limit_reached", limit.message);
  const ref = await models.modelRef(session);
  if (!ref) throw new ModelUnavailableError("No model available for compaction.");

  const history = await repo.history(sessionId);
  // A stop during the lookups above ends here, before anything is written.
  signal.throwIfAborted();
  // With an empty history, or only a summary in it, there is nothing to compact, and the command
  // isn't recorded either.
  if (history.some(({ kind }) => kind === "normal")) {
    const command = focus ? `/compact ${focus}` : "/compact";
    const notice = { kind: "command" as const, command };
    // The text is empty, so the command is there to be shown and gives the model nothing to read.
    // It is added before compactNow reads the history, which puts it ahead of the summary.
    await deps.addContextMessage(sessionId, { type: "context", text: "", notice });
  }
  await statuses.set(sessionId, "running");
  emit(sessionId, { type: "compacting", active: true });

  const current = await models.resolveSessionModel(session, ref);
  const request = await deps.requestContext(session, current, signal, false);
  // The summary's budget comes from the room left below the threshold once the fixed tokens are
  // taken off.
  const { summaryTokens } = roomBudgets(request.threshold - request.fixedTokens);
  // focus is left out altogether when there is none, not passed on as undefined.
  const options = { signal, current, summaryTokens, ...(focus !== undefined && { focus }) };
  if (!(await deps.compactNow(sessionId, options))) {
    throw new Refusal("invalid_request", "There is nothing to compact yet.");
  }
  // forModel runs again after the summary is stored, so the shortened conversation is what gets
  // measured.
  const context = await deps.measure(request, await deps.forModel(request));
  if (deps.runs.isCurrent(sessionId, signal)) emit(sessionId, { type: "context", context });
}
