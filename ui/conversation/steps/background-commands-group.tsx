/*
 * Draws background commands as one line of counts that opens to a list. The text of each step's
 * result yields a task id, and the context's task with that id gives the row its state and its
 * button.
 */
import { useContext, useState } from "react";
import { TextButton } from "../../kit/text-button.tsx";
import type { ToolStep } from "../transcript-types.ts";
import { backgroundCommandsText, backgroundTaskId, taskStatusLabel } from "./background-tasks.ts";
import { DisclosureButton } from "./disclosure-button.tsx";
import { BackgroundTasksContext, useVerboseOr } from "./step-contexts.ts";
import { stepListClass } from "./step-list-class.ts";
import { asRecord, asString } from "./tool-call-input.ts";

/** Commands that go on in the background, with where each of them stands. */
export function BackgroundCommandsGroup({ steps }: { steps: readonly ToolStep[] }) {
  // The hook's value is just the starting state; later renders keep what the person last chose.
  const [open, setOpen] = useState(useVerboseOr(false));
  const context = useContext(BackgroundTasksContext);
  const rows = steps.map((step) => {
    // Null until the result names a task, and then no task is found.
    const id = backgroundTaskId(step.result);
    return { step, task: context?.tasks.find((task) => task.id === id) };
  });
  // One task done, one running and one not found yet give 2 running, so the line reads "1
  // background command completed, 2 running".
  const running = rows.filter(({ task }) => !task || task.status === "running").length;
  return (
    <div>
      <DisclosureButton open={open} onToggle={() => setOpen(!open)}>
        {backgroundCommandsText(rows.length - running, running)}
      </DisclosureButton>
      {open && (
        <ul className={stepListClass}>
          {rows.map(({ step: { key, call, result }, task }) => {
            const { description, command } = asRecord(call.input);
            // The task's own status goes first. "Starting" covers both a call without a result and
            // a result whose task isn't in the list.
            const state = task ? taskStatusLabel(task) : result?.isError ? "Failed" : "Starting";
            return (
              <li key={key} className="flex min-h-8 items-center gap-3 px-3 py-1">
                <span className="min-w-0 flex-1 truncate">
                  {asString(description) || asString(command)}
                </span>
                <span className={task?.status === "failed" ? "text-danger-text" : "text-muted"}>
                  {state}
                </span>
                {task && context?.open && (
                  <TextButton onClick={() => context.open?.(task.id)}>View output</TextButton>
                )}
              </li>
            );
          })}
        </ul>
      )}
    </div>
  );
}
