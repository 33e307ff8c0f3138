/*
 * Draws a step by its kind: a notice stands plain, while tool calls and thinking share
 * `OpeningRow`, a button that unfolds its content. Tool steps have a component of their own, so
 * the ticker and the folder's root are only asked for where they are used. `compactToolRow`
 * supplies the words and the detail, to which the elapsed time is added while the call runs.
 */
import { type ReactNode, useContext, useState } from "react";
import { formatElapsed } from "../../client/format-elapsed.ts";
import { useNowTicker } from "../../client/use-now-ticker.ts";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import type { StepItem, ToolStep } from "../transcript-types.ts";
import { compactToolRow } from "./compact-tool-row.tsx";
import { isStepRunning } from "./is-step-running.ts";
import { NoticeStep } from "./notice-step.tsx";
import { WorkspaceRootContext } from "./step-contexts.ts";
import { ThinkingText } from "./thinking-text.tsx";

/** One row of the compact list of steps. */
export function StepRow({ step }: { step: StepItem }) {
  if (step.kind === "notice") {
    return (
      <div className="px-3 py-1">
        <NoticeStep step={step} />
      </div>
    );
  }
  if (step.kind === "tool") return <ToolStepRow step={step} />;
  return (
    <OpeningRow running={isStepRunning(step)} label="Thinking">
      <ThinkingText text={step.text} />
    </OpeningRow>
  );
}

function ToolStepRow({ step }: { step: ToolStep }) {
  const root = useContext(WorkspaceRootContext);
  const now = useNowTicker(step.running);
  const { label, extra, detail } = compactToolRow(step, root);
  // Only seen when the row has no `extra` of its own, since `extra || failed` takes the first that
  // is there.
  const failed = step.result?.isError && <span className="text-danger-text">Failed</span>;
  return (
    <OpeningRow
      running={step.running}
      label={label}
      extra={
        <>
          {step.running && (
            <span className="shrink-0 text-muted tabular-nums">
              {formatElapsed(now - step.since)}
            </span>
          )}
          {extra || failed}
        </>
      }
    >
      {detail}
    </OpeningRow>
  );
}

interface RowProps {
  readonly running: boolean;
  readonly label: string;
  readonly extra?: ReactNode;
  /**
   * Mounted only while the row is open, so any state inside it is lost when the row closes.
   */
  readonly children: ReactNode;
}

function OpeningRow({ running, label, extra, children }: RowProps) {
  // Rows here start closed even in the verbose view, which this state doesn't ask about.
  const [open, setOpen] = useState(false);
  return (
    <div>
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="flex min-h-8 w-full items-center gap-2 px-3 py-1 text-start hover:bg-fill-ghost-hover"
      >
        {running && <ThinkingDots />}
        <span className="min-w-0 flex-1 truncate">{label}</span>
        {extra}
        <DisclosureChevron open={open} />
      </button>
      {open && <div className="px-3 pt-1 pb-3">{children}</div>}
    </div>
  );
}
