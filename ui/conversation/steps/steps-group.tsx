/*
 * Shows a run of steps as one button line, with the raw rows below it while open. As long as a
 * step runs, the line names that step and counts the time; once none does, it lists the tools
 * used, the extras from context and the number of failures. One clock value feeds both the line
 * and the rows, so their times agree.
 */
import { useContext, useState } from "react";
import { formatElapsed } from "../../client/format-elapsed.ts";
import { useNowTicker } from "../../client/use-now-ticker.ts";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import type { StepItem } from "../transcript-types.ts";
import { DisclosureButton } from "./disclosure-button.tsx";
import { isStepRunning } from "./is-step-running.ts";
import { RawStepRow } from "./raw-step-row.tsx";
import { useVerboseOr } from "./step-contexts.ts";
import { toolSteps } from "./step-counts.ts";
import { stepListClass } from "./step-list-class.ts";
import { StepSummaryExtrasContext } from "./step-renderers.ts";
import { StepsWithImages } from "./steps-with-images.tsx";
import { capitalized } from "./summarize-tool-calls.ts";
import { thinkingHeadline } from "./thinking-headline.ts";

interface Props {
  readonly steps: readonly StepItem[];
  /** When the running turn began. */
  readonly turnSince?: number | undefined;
}

/** A run of steps as one line: what runs, and afterwards which tools were used. */
export function StepsGroup({ steps, turnSince }: Props) {
  const [open, setOpen] = useState(useVerboseOr(false));
  const extras = useContext(StepSummaryExtrasContext);
  // Of several steps running at once, the newest names the line.
  const running = steps.findLast(isStepRunning);
  // The turn's start wins over the tool's own. A running step that isn't a tool has no start to
  // fall back on, so without `turnSince` no time is shown.
  const since = turnSince ?? (running?.kind === "tool" ? running.since : undefined);
  const now = useNowTicker(running !== undefined && since !== undefined);
  return (
    <div>
      <StepsWithImages steps={steps}>
        <DisclosureButton open={open} onToggle={() => setOpen(!open)}>
          {running ? (
            <>
              <ThinkingDots />
              <span className="truncate">{runningName(running)}</span>
              {since !== undefined && (
                <span className="text-muted tabular-nums">{formatElapsed(now - since)}</span>
              )}
            </>
          ) : (
            <GroupSummary steps={steps} extras={extras(steps)} />
          )}
        </DisclosureButton>
      </StepsWithImages>
      {open && (
        <div className={stepListClass}>
          {steps.map((step) => (
            <RawStepRow key={step.key} step={step} now={now} />
          ))}
        </div>
      )}
    </div>
  );
}

/**
 * An empty headline is falsy, so a thinking step without readable text yet falls through to
 * "Thinking…", as other kinds of step do.
 */
function runningName(step: StepItem): string {
  if (step.kind === "tool") return step.call.name;
  return (step.kind === "thinking" && thinkingHeadline(step.text)) || "Thinking…";
}

function GroupSummary({ steps, extras }: { steps: readonly StepItem[]; extras: string[] }) {
  const tools = toolSteps(steps);
  // A set keeps the order of first use: Read, Bash, Read gives "Used Read, Bash".
  const names = [...new Set(tools.map(({ call }) => call.name))];
  const failed = tools.filter(({ result }) => result?.isError).length;
  // An empty list rather than an empty string, so that extras alone don't start with a comma.
  const used = names.length > 0 ? [`Used ${names.join(", ")}`] : [];
  return (
    <>
      <span className="truncate">{capitalized([...used, ...extras].join(", "))}</span>
      {failed > 0 && <span className="shrink-0 text-danger-text">· {failed} failed</span>}
    </>
  );
}
