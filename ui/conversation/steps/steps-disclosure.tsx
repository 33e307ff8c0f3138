/*
 * Draws a run of steps as a clickable line with the verbose steps under it while open. Dots,
 * summary sentence and diff count are worked out anew from `steps` on each render, so the line
 * follows a run still under way. Open or closed is the one thing it remembers itself.
 */
import { useContext, useState } from "react";
import { DiffStat } from "../../kit/diff-stat.tsx";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import type { ActivityProps } from "./activity-steps.tsx";
import { DisclosureButton } from "./disclosure-button.tsx";
import { isStepRunning } from "./is-step-running.ts";
import { useVerboseOr, WorkspaceRootContext } from "./step-contexts.ts";
import { changedLineCounts, toolSteps } from "./step-counts.ts";
import { stepsSummaryText } from "./steps-summary-text.ts";
import { StepsWithImages } from "./steps-with-images.tsx";
import { VerboseSteps } from "./verbose-steps.tsx";

/** A run of steps as one line that opens to all of them in full, for the view of a single agent. */
export function StepsDisclosure({ steps }: ActivityProps) {
  // The hook runs on each render, but `useState` takes its value on the first one alone: a later
  // change of that value neither opens nor closes a mounted line.
  const [open, setOpen] = useState(useVerboseOr(false));
  const root = useContext(WorkspaceRootContext);
  const changed = changedLineCounts(toolSteps(steps));
  return (
    <div>
      <StepsWithImages steps={steps}>
        <DisclosureButton open={open} onToggle={() => setOpen(!open)}>
          {steps.some(isStepRunning) && <ThinkingDots />}
          <span className="truncate">{stepsSummaryText(steps, root, "Thought process")}</span>
          {changed.added + changed.removed > 0 && <DiffStat {...changed} />}
        </DisclosureButton>
      </StepsWithImages>
      {open && (
        <div className="mt-2 border-l-2 border-subtle pl-3.5">
          <VerboseSteps steps={steps} />
        </div>
      )}
    </div>
  );
}
