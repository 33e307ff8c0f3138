/*
 * Draws steps one under another, each by its kind. With a Tasks pane at hand, neighbouring
 * background commands are first folded into groups, which are nested arrays in the list of items;
 * without one, each step stays an item of its own.
 */
import { useContext } from "react";
import type { StepItem, ToolStep as ToolStepItem } from "../transcript-types.ts";
import { BackgroundCommandsGroup } from "./background-commands-group.tsx";
import { NoticeStep } from "./notice-step.tsx";
import { BackgroundTasksContext } from "./step-contexts.ts";
import { ThinkingBlock } from "./thinking-block.tsx";
import { ToolStep } from "./tool-step.tsx";
import { isBackgroundBash } from "./whole-steps.ts";

/** Every step in full; commands in the background together, where a Tasks pane shows them one by one. */
export function VerboseSteps({ steps }: { steps: readonly StepItem[] }) {
  const hasTasksPane = useContext(BackgroundTasksContext)?.open !== undefined;
  const items: (StepItem | ToolStepItem[])[] = [];
  for (const step of steps) {
    // Looking at just the newest item keeps the order: two background commands, a notice and a
    // third command give a group of two, the notice and a group of one.
    const last = items.at(-1);
    if (!hasTasksPane || step.kind !== "tool" || !isBackgroundBash(step)) items.push(step);
    else if (Array.isArray(last)) last.push(step);
    else items.push([step]);
  }
  return (
    <div className="flex flex-col gap-2">
      {items.map((item) =>
        Array.isArray(item) ? (
          <BackgroundCommandsGroup key={item[0]?.key} steps={item} />
        ) : (
          <WholeStep key={item.key} step={item} />
        ),
      )}
    </div>
  );
}

function WholeStep({ step }: { step: StepItem }) {
  switch (step.kind) {
    case "thinking":
      return <ThinkingBlock text={step.text} active={step.active} />;
    case "notice":
      return <NoticeStep step={step} />;
    case "tool":
      return <ToolStep step={step} />;
  }
}
