import type { SessionSummary } from "@velmora/protocol/domain";
import { escapeTags } from "@velmora/protocol/tags";
import { renderNote, type TemplateOverrides } from "../../prompts/template.ts";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { requireSession } from "../chat/require-session.ts";
import type { ResolvedModel } from "../ports.ts";
import type { Notices } from "./notices.ts";

/** What a check finds of a turn that has ended. */
export interface GoalVerdict {
  readonly met: boolean;
  /** Only the person can do or give what is missing. */
  readonly needsPerson: boolean;
  readonly reason: string;
}

/** Judges whether a turn did what it was to do. */
export interface GoalChecks {
  /** Whether a turn that no goal was set for is checked. */
  finishChecked(session: SessionRow): Promise<boolean>;
  /** Null when no verdict could be had. */
  checkGoal(
    session: SessionRow,
    model: ResolvedModel,
    goal: string | null,
    signal: AbortSignal,
  ): Promise<GoalVerdict | null>;
  /** Whether the model's last reply ends by asking the person something. */
  endsAsking(session: SessionRow, signal: AbortSignal): Promise<boolean>;
}

export interface SetGoalDeps {
  readonly repo: Pick<SessionRepo, "getRow" | "update">;
  readonly notices: Pick<Notices, "tell">;
  readonly promptOverrides: () => TemplateOverrides;
  readonly sessionChanged: (summary: SessionSummary) => void;
}

/** Sets what the session works towards, and tells its model; null clears it. */
export async function setGoal(
  sessionId: string,
  goal: string | null,
  deps: SetGoalDeps,
): Promise<void> {
  const { repo, notices, promptOverrides, sessionChanged } = deps;
  const session = await requireSession(repo, sessionId);
  const { goal: _, ...others } = session.overrides;
  const overrides = goal ? { ...others, goal } : others;
  const summary = await repo.update(sessionId, { overrides });
  if (goal) {
    const text = renderNote("notes/goal-set", { goal: escapeTags(goal) }, promptOverrides());
    await notices.tell(sessionId, { type: "context", text });
  }
  sessionChanged(summary);
}
