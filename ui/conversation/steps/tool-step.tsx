/*
 * Picks the component that draws one tool call, going by the name of the tool. Memory tools are
 * sorted out first by a set of names and go to the group view as a group of one. A name without a
 * case of its own falls to the generic step, and a few tools use that same step with a detail body
 * of their own.
 */
import type { ToolStep as ToolStepItem } from "../transcript-types.ts";
import { BashStep } from "./bash-step.tsx";
import { todosOf } from "./compact-tool-row.tsx";
import { EditStep } from "./edit-step.tsx";
import { GenericToolStep } from "./generic-tool-step.tsx";
import { MEMORY_TOOL_NAMES } from "./group-memory-steps.ts";
import { MemoryStepsGroup } from "./memory-steps-group.tsx";
import { PlanStep } from "./plan-step.tsx";
import { SentMessageDetail } from "./sent-message-detail.tsx";
import { SubAgentCard } from "./sub-agent-card.tsx";
import { TodoList } from "./todo-list.tsx";
import { toolResultPlainText } from "./tool-call-input.ts";
import { WebSearchResults } from "./web-search-results.tsx";

/** One tool's step in full. */
export function ToolStep({ step }: { step: ToolStepItem }) {
  const { call, result } = step;
  if (MEMORY_TOOL_NAMES.has(call.name)) return <MemoryStepsGroup steps={[step]} />;
  switch (call.name) {
    case "Bash":
      return <BashStep step={step} />;
    case "Edit":
    case "Write":
      return <EditStep step={step} />;
    case "ExitPlanMode":
      return <PlanStep step={step} />;
    case "Agent":
      return <SubAgentCard step={step} />;
    case "TodoWrite":
      return (
        <GenericToolStep step={step} detail={<TodoList todos={todosOf(step)} running={false} />} />
      );
    case "SendMessage":
      return <GenericToolStep step={step} detail={<SentMessageDetail step={step} />} />;
    // Before the result is there, the detail is undefined and the generic step stands without a
    // list of hits. An error result still goes through, marked as failed.
    case "WebSearch":
      return (
        <GenericToolStep
          step={step}
          detail={
            result && (
              <WebSearchResults
                text={toolResultPlainText(result)}
                failed={result.isError === true}
              />
            )
          }
        />
      );
    default:
      return <GenericToolStep step={step} />;
  }
}
