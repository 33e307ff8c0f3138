/*
 * Shows a delegated task as a card: a header button with title and status, and below it, while
 * open, the prompt and the nested transcript of the child session. The card decides whether the
 * task runs in the background and finds its entry in the shared task list; `SubAgentStatus` turns
 * that into words. Until the call has a child session, dots are all the status there is.
 */
import { Bot } from "lucide-react";
import { useContext, useState } from "react";
import { Badge } from "../../kit/badge.tsx";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { Icon } from "../../kit/icon.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import { ThinkingDots } from "../../kit/thinking-dots.tsx";
import type { ToolStep } from "../transcript-types.ts";
import { NestedTranscript } from "./nested-transcript.tsx";
import { BackgroundTasksContext, useVerboseOr } from "./step-contexts.ts";
import { SubAgentStatus } from "./sub-agent-status.tsx";
import { asRecord, asString } from "./tool-call-input.ts";

/** A task that the agent gave to another, with how it fares and all that it does. */
export function SubAgentCard({ step }: { step: ToolStep }) {
  const { call, result, running } = step;
  const [open, setOpen] = useState(useVerboseOr(false));
  const context = useContext(BackgroundTasksContext);
  // The input may be incomplete or misshapen; `asRecord` then gives an empty record, so taking it
  // apart can't throw.
  const { description, prompt, run_in_background } = asRecord(call.input);
  const child = call.childSessionId;
  // Asking for the background isn't enough: without a child session, or with a failed result, the
  // task is treated as one that the parent waits for, and its result decides how it ended.
  const inBackground = run_in_background === true && child !== undefined && !result?.isError;
  // Null means not in the background, undefined not listed yet. `SubAgentStatus` expects these two
  // the other way round, hence the conversion where `task` is passed on.
  const task = inBackground ? context?.tasks.find(({ sessionId }) => sessionId === child) : null;
  const title = asString(description) || "Sub-agent";
  return (
    <div className="overflow-hidden rounded-lg border border-border bg-surface text-base text-secondary">
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="flex min-h-9 w-full items-center gap-2 px-3 py-1.5 text-start hover:bg-fill-ghost-hover"
      >
        <Icon icon={Bot} />
        <span className="max-w-1/2 truncate font-name text-primary">{title}</span>
        {inBackground && <Badge>Background</Badge>}
        <span className="flex min-w-0 flex-1 items-center gap-2">
          {child ? (
            <SubAgentStatus
              sessionId={child}
              step={step}
              task={inBackground ? (task ?? null) : undefined}
            />
          ) : (
            running && <ThinkingDots />
          )}
        </span>
        <DisclosureChevron open={open} />
      </button>
      {open && (
        <div className="flex flex-col gap-3 border-t border-subtle px-3 py-3">
          <p className="line-clamp-3 whitespace-pre-wrap text-muted">{asString(prompt)}</p>
          {task && context?.open && (
            <TextButton
              aria-label={`View transcript: ${title}`}
              className="self-start"
              onClick={() => context.open?.(task.id)}
            >
              View transcript
            </TextButton>
          )}
          {child && <NestedTranscript sessionId={child} />}
        </div>
      )}
    </div>
  );
}
