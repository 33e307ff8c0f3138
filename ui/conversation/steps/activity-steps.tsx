import { useContext } from "react";
import type { StepItem } from "../transcript-types.ts";
import { TranscriptViewContext } from "../transcript-view.ts";
import { CompactSteps } from "./compact-steps.tsx";
import { StepsOpenContext } from "./step-contexts.ts";
import { VerboseSteps } from "./verbose-steps.tsx";

/** How a transcript draws a run of steps. */
export interface ActivityProps {
  readonly steps: readonly StepItem[];
  /** It is the newest thing of a turn that goes on. */
  readonly live?: boolean;
  readonly turnSince?: number | undefined;
}

/** The steps of Code sessions and nested transcripts, as much of them as the person wants to see. */
export function ActivitySteps({ steps, live = false, turnSince }: ActivityProps) {
  const view = useContext(TranscriptViewContext);
  if (view === "verbose") return <VerboseSteps steps={steps} />;
  return (
    <CompactSteps steps={steps} live={live} thinking={view === "thinking"} turnSince={turnSince} />
  );
}

/** The same for Cowork tasks, where edits and commands start closed. */
export function TaskSteps(props: ActivityProps) {
  return (
    <StepsOpenContext value={false}>
      <ActivitySteps {...props} />
    </StepsOpenContext>
  );
}
