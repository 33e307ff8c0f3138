/*
 * Draws a run of steps as one line that opens to a list, with the steps meant to be seen in full
 * below it. While the run is live the line names the current step and counts the time; afterwards
 * it sums up what was done, with failures and changed lines. `CompactSteps` holds the open state
 * and hands it to whichever line is shown.
 */
import { useContext, useState } from "react";
import { formatElapsed } from "../../client/format-elapsed.ts";
import { useNowTicker } from "../../client/use-now-ticker.ts";
import { DiffStat } from "../../kit/diff-stat.tsx";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import type { StepItem } from "../transcript-types.ts";
import { currentStepLabel } from "./current-step-label.ts";
import { DisclosureButton } from "./disclosure-button.tsx";
import type { FolderRoot } from "./file-paths.ts";
import { PendingApprovalCallContext, WorkspaceRootContext } from "./step-contexts.ts";
import { changedLineCounts, failedStepCount, toolSteps } from "./step-counts.ts";
import { stepListClass } from "./step-list-class.ts";
import { StepRow } from "./step-row.tsx";
import { stepsSummaryText } from "./steps-summary-text.ts";
import { StepsWithImages } from "./steps-with-images.tsx";
import { VerboseSteps } from "./verbose-steps.tsx";
import { isShownInFull } from "./whole-steps.ts";

interface Props {
  readonly steps: readonly StepItem[];
  readonly live: boolean;
  /** Thoughts and notices are shown in full too. */
  readonly thinking: boolean;
  readonly turnSince?: number | undefined;
}

/** A run of steps as one line that opens to a list; a few kinds of step always stand below it in full. */
export function CompactSteps({ steps, live, thinking, turnSince }: Props) {
  // Held here and not in the lines, so a list that was opened while the run was live stays open
  // when the summary takes the live line's place.
  const [open, setOpen] = useState(false);
  const root = useContext(WorkspaceRootContext);
  const toggle = () => setOpen(!open);
  // Both filters ask the same question, so a step lands in exactly one of the two lists and keeps
  // its order there. If the compact list is empty, no line is drawn, not even for a live run.
  const inFull = steps.filter((step) => isShownInFull(step, thinking));
  const compact = steps.filter((step) => !isShownInFull(step, thinking));
  return (
    <div className="flex flex-col gap-2">
      {compact.length > 0 && (
        <div>
          <StepsWithImages steps={compact}>
            {live ? (
              <LiveLine steps={compact} open={open} onToggle={toggle} turnSince={turnSince} />
            ) : (
              <CompactStepsSummary steps={compact} root={root} open={open} onToggle={toggle} />
            )}
          </StepsWithImages>
          {open && <CompactStepList steps={compact} />}
        </div>
      )}
      {inFull.length > 0 && <VerboseSteps steps={inFull} />}
    </div>
  );
}

interface LineProps {
  readonly steps: readonly StepItem[];
  readonly open: boolean;
  readonly onToggle: () => void;
}

/**
 * The clock ticks for as long as this line is mounted. As a component of its own, it keeps those
 * renders away from the steps shown in full.
 */
function LiveLine({ steps, open, onToggle, turnSince }: LineProps & Pick<Props, "turnSince">) {
  const root = useContext(WorkspaceRootContext);
  const pendingCallId = useContext(PendingApprovalCallContext);
  const now = useNowTicker(true);
  // Without a start of the turn, time counts from the first tool step. A run of thoughts alone
  // then shows no time.
  const since = turnSince ?? toolSteps(steps)[0]?.since;
  // A status role is a polite live region by default; switching that off keeps the ticking time
  // from being read out again and again.
  return (
    <div role="status" aria-live="off">
      <DisclosureButton open={open} onToggle={onToggle}>
        <ThinkingDots />
        <span className="truncate">{currentStepLabel(steps, root, pendingCallId)}</span>
        {since !== undefined && (
          <span className="text-muted tabular-nums">{formatElapsed(now - since)}</span>
        )}
      </DisclosureButton>
    </div>
  );
}

export function CompactStepsSummary(props: LineProps & { readonly root: FolderRoot }) {
  const { steps, root, open, onToggle } = props;
  const tools = toolSteps(steps);
  const failed = failedStepCount(tools);
  // The counts cover the compact steps alone, since those shown in full aren't passed in. With no
  // lines added or removed the stat is left out.
  const changed = changedLineCounts(tools);
  return (
    <DisclosureButton open={open} onToggle={onToggle}>
      <span className="truncate">{stepsSummaryText(steps, root, "Thought it over")}</span>
      {failed > 0 && <span className="shrink-0">({failed} failed)</span>}
      {changed.added + changed.removed > 0 && <DiffStat {...changed} />}
    </DisclosureButton>
  );
}

export function CompactStepList({ steps }: { steps: readonly StepItem[] }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for the fields of a form
    <div role="group" aria-label="Steps" className={stepListClass}>
      {steps.map((step) => (
        <StepRow key={step.key} step={step} />
      ))}
    </div>
  );
}
