/*
 * Shows a sub-agent's work out of its own session: the model, the brief, the nested transcript
 * and, once it has ended, its status. The summary is the one-line form of the same session.
 */
import type { BackgroundTask } from "@velmora/protocol/domain";
import { useSessionState } from "../../conversation/session-stores.ts";
import { taskStatusLabel } from "../../conversation/steps/background-tasks.ts";
import { NestedTranscript } from "../../conversation/steps/nested-transcript.tsx";
import { useAgentTaskFacts, useModelName } from "./agent-task-facts.ts";
import { ExpandableText } from "./expandable-text.tsx";

export function AgentTaskSummary({ sessionId }: { sessionId: string }) {
  return <p className="text-muted text-sm">{useAgentTaskFacts(sessionId)}</p>;
}

/** A sub-agent's work from its brief on. */
export function AgentTaskView({ task }: { task: BackgroundTask }) {
  // The check sits in a component of its own because the hooks in `AgentWork` need a session id
  // and can't be called conditionally.
  if (!task.sessionId) return null;
  return <AgentWork task={task} sessionId={task.sessionId} />;
}

function AgentWork({ task, sessionId }: { task: BackgroundTask; sessionId: string }) {
  const { session, messages } = useSessionState(sessionId);
  const model = useModelName(session?.model);
  // The brief is the text of the first user message; parts of other types are dropped, and nothing
  // is shown until there is some text.
  const brief = messages
    .find(({ role }) => role === "user")
    ?.parts.flatMap((part) => (part.type === "text" ? [part.text] : []))
    .join("\n");
  return (
    <div className="flex flex-col gap-3 p-4">
      {model && <p className="text-muted text-sm">Model {model}</p>}
      {brief && <ExpandableText text={brief} />}
      <section aria-labelledby={`steps-${task.id}`}>
        <h3 id={`steps-${task.id}`} className="mb-2 font-semibold">
          Steps
        </h3>
        <NestedTranscript sessionId={sessionId} />
      </section>
      {task.status !== "running" && <p className="text-muted">{taskStatusLabel(task)}</p>}
    </div>
  );
}
