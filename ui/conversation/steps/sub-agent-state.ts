import type { BackgroundTask } from "@velmora/protocol/domain";
import type { ToolResultPart } from "@velmora/protocol/messages";
import { SUB_AGENT_STOPPED } from "@velmora/protocol/tool-texts";
import type { SessionState } from "../session-state.ts";
import { queueText } from "../turn-status.ts";
import { describeToolStep } from "./describe-tool-step.ts";
import type { FolderRoot } from "./file-paths.ts";
import { toolResultPlainText } from "./tool-call-input.ts";

export type RunEnd = "done" | "failed" | "stopped";

/** How a sub-agent ended that its parent waited for; null while it works. */
export function subAgentResultState(result: ToolResultPart | undefined): RunEnd | null {
  if (!result) return null;
  if (!result.isError) return "done";
  return toolResultPlainText(result).startsWith(SUB_AGENT_STOPPED) ? "stopped" : "failed";
}

/** How a conversation's last run ended, by its last reply. */
export function sessionRunState({ session, messages }: SessionState): RunEnd | null {
  if (isWorking(session?.status)) return null;
  const reply = messages.findLast(({ role }) => role === "assistant");
  if (!reply) return null;
  if (reply.error) return "failed";
  return reply.stopReason === "aborted" ? "stopped" : "done";
}

export const isWorking = (status: string | undefined): boolean =>
  status === "running" || status === "waiting";

/**
 * How a sub-agent ended. `task` is undefined when its parent waited for it, and null for one in the
 * background that isn't listed yet.
 */
export function subAgentEnd(
  result: ToolResultPart | undefined,
  task: BackgroundTask | null | undefined,
  state: SessionState,
): RunEnd | null {
  if (task === undefined) return subAgentResultState(result);
  if (task === null) return sessionRunState(state);
  return task.status === "running" ? null : task.status;
}

const calls = ({ messages }: SessionState) =>
  messages
    .filter(({ role }) => role === "assistant")
    .flatMap(({ parts }) => parts.filter((part) => part.type === "tool_call"));

export const toolUseCount = (state: SessionState): number => calls(state).length;

/** What a sub-agent does right now. */
export function subAgentActivity(state: SessionState, root: FolderRoot): string {
  const { phase, queued, compacting, retryAttempt = 1 } = state;
  if (phase === "retrying") return `Connection interrupted. Retry ${retryAttempt} of 10`;
  if (queued !== null) return queueText(queued);
  if (compacting) return "Compacting conversation…";
  if (phase === "loading") return "Loading model…";
  if (phase === "reading") return "Reading context…";
  const last = calls(state).at(-1);
  if (!last) return "Working…";
  const { verb, target } = describeToolStep(last, null, root);
  return `${verb} ${target}`.trim();
}
