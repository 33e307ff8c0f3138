/*
 * Draws the line of one edit and, once opened, its EditStepDetail below. The line counts come from
 * the call alone, so they do not wait for a result; the failure and navigator marks do.
 */
import { useContext, useMemo, useState } from "react";
import { DiffStat } from "../../kit/diff-stat.tsx";
import { navigatorNotes } from "../coop/navigator-notes.ts";
import type { ToolStep } from "../transcript-types.ts";
import { EditStepDetail } from "./edit-step-detail.tsx";
import { editVerb } from "./edit-verb.ts";
import { PathStepHeader } from "./path-step-header.tsx";
import { StepsOpenContext, useVerboseOr } from "./step-contexts.ts";
import { editLineCounts } from "./step-counts.ts";
import { asRecord, asString, toolResultPlainText } from "./tool-call-input.ts";

/**
 * A failed call's text is an error message, so it is not searched for notes.
 */
export const hasNavigatorNotes = ({ result }: ToolStep): boolean =>
  result !== undefined &&
  !result.isError &&
  navigatorNotes(toolResultPlainText(result)).notes.length > 0;

/** A file that was edited or written, with its change. */
export function EditStep({ step }: { step: ToolStep }) {
  // Only the first value counts: a later change of the context leaves the step as the reader has
  // it.
  const [open, setOpen] = useState(useVerboseOr(useContext(StepsOpenContext)));
  // Depends on the call and not on the step, so a new step object around the same call does not
  // count the lines again.
  const counts = useMemo(() => editLineCounts(step.call), [step.call]);
  return (
    <div>
      <PathStepHeader
        open={open}
        onToggle={() => setOpen(!open)}
        running={step.running}
        verb={editVerb(step)}
        path={asString(asRecord(step.call.input).file_path)}
      >
        <DiffStat {...counts} />
        {step.result?.isError && <span className="text-danger-text">Failed</span>}
        {hasNavigatorNotes(step) && <span className="text-warning-text">Navigator note</span>}
      </PathStepHeader>
      {open && (
        <div className="mt-2">
          <EditStepDetail step={step} />
        </div>
      )}
    </div>
  );
}
