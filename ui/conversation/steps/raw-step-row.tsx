/*
 * Draws a step as a button that unfolds its raw details. Notices take another way: a renderer from
 * the context draws them, without a button. Tool calls are headed by their name and the first text
 * of their input, thinking by a headline. Whether the row is open is its own state, while the
 * clock comes in from the parent.
 */
import { useContext, useState } from "react";
import { formatElapsed } from "../../client/format-elapsed.ts";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import { firstStringValue } from "../first-string-value.ts";
import type { StepItem } from "../transcript-types.ts";
import { isStepRunning } from "./is-step-running.ts";
import { RawStepDetails } from "./raw-step-details.tsx";
import { useVerboseOr } from "./step-contexts.ts";
import { NoticeStepRendererContext } from "./step-renderers.ts";
import { thinkingHeadline } from "./thinking-headline.ts";
import { ThinkingText } from "./thinking-text.tsx";

interface Props {
  readonly step: StepItem;
  /**
   * Must be on the same clock as the step's `since`: 5000 here and 2000 there give an elapsed
   * 3000.
   */
  readonly now: number;
}

/** One step of an open group, which opens to all that is known of it. */
export function RawStepRow({ step, now }: Props) {
  const renderNotice = useContext(NoticeStepRendererContext);
  // The verbose view only sets the first state; a row that is already mounted doesn't follow a
  // later change of view.
  const [open, setOpen] = useState(useVerboseOr(false));
  // Stands after the hooks, since React needs the same hooks in the same order on each render.
  if (step.kind === "notice") return <div className="px-3 py-1.5">{renderNotice(step)}</div>;
  // TypeScript narrows `step` through this constant, which lets the branches below read `call` or
  // `text` without a cast.
  const isTool = step.kind === "tool";
  return (
    <div>
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="flex min-h-8 w-full items-center gap-2 px-3 py-1 text-start hover:bg-fill-ghost-hover"
      >
        <span className="min-w-0 flex-1 truncate">
          {isTool ? (
            <>
              {step.call.name}{" "}
              <span className="text-muted">{firstStringValue(step.call.input)}</span>
            </>
          ) : (
            thinkingHeadline(step.text) || "Thought process"
          )}
        </span>
        {isStepRunning(step) && <ThinkingDots />}
        {isTool && step.running && (
          <span className="text-muted tabular-nums">{formatElapsed(now - step.since)}</span>
        )}
        {isTool && step.result?.isError && <span className="text-danger-text">Failed</span>}
        <DisclosureChevron open={open} />
      </button>
      {open && (
        <div className="px-3 pt-1 pb-3">
          {isTool ? (
            <RawStepDetails call={step.call} result={step.result} />
          ) : (
            <ThinkingText text={step.text} />
          )}
        </div>
      )}
    </div>
  );
}
