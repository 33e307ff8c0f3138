/*
 * Tells in a few words how a sub-agent ended or, while it works, what it does now. The state of
 * the child session supplies the activity and the count of tool uses; whether it has ended comes
 * from the step's result, the background task or the session's last reply, depending on `task`.
 */
import type { BackgroundTask } from "@velmora/protocol/domain";
import { useContext } from "react";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import { useSessionState } from "../session-stores.ts";
import type { ToolStep } from "../transcript-types.ts";
import { countLabel } from "./count-words.ts";
import { WorkspaceRootContext } from "./step-contexts.ts";
import { subAgentActivity, subAgentEnd, toolUseCount } from "./sub-agent-state.ts";

interface Props {
  readonly sessionId: string;
  readonly step: ToolStep;
  /** Absent when the parent waits for it; null for one in the background that isn't listed yet. */
  readonly task?: BackgroundTask | null | undefined;
}

/** How a sub-agent fares. */
export function SubAgentStatus({ sessionId, step, task }: Props) {
  const state = useSessionState(sessionId);
  const root = useContext(WorkspaceRootContext);
  const end = subAgentEnd(step.result, task, state);
  if (end === "failed") return <span className="text-danger-text">Failed</span>;
  if (end === "stopped") return <span className="text-muted">Stopped</span>;
  if (end === "done") {
    return (
      <span className="truncate text-muted">
        Done · {countLabel(toolUseCount(state), "tool use")}
      </span>
    );
  }
  // The parent waited, yet the step stopped without a result: there is no end to report and no
  // work to show. Background tasks skip this check, as their step doesn't tell whether they still
  // work.
  if (task === undefined && !step.running) return null;
  return (
    <>
      <ThinkingDots />
      <span className="truncate text-muted">{subAgentActivity(state, root)}</span>
    </>
  );
}
