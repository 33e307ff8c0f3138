/*
 * Draws one line that tells how a background agent ended, with a button that opens its transcript
 * where that is possible.
 */
import type { Notice } from "@velmora/protocol/messages";
import { Bot } from "lucide-react";
import { useContext } from "react";
import { TextButton } from "../../kit/text-button.tsx";
import { NoticeLine } from "./notice-line.tsx";
import { BackgroundTasksContext } from "./step-contexts.ts";

const ends = { done: "finished", failed: "failed", stopped: "stopped" };

/** A background agent ended. */
export function AgentNoticeStep({ notice }: { notice: Extract<Notice, { kind: "agent" }> }) {
  const { taskId, title, status } = notice;
  const context = useContext(BackgroundTasksContext);
  // Undefined without a context, which hides the button just as an unlisted task does. The button
  // also needs `open`, which a context may lack.
  const isKnown = context?.tasks.some(({ id }) => id === taskId);
  return (
    <NoticeLine icon={Bot}>
      <span className="truncate">
        Background agent {ends[status]} · <span className="text-secondary">{title}</span>
      </span>
      {isKnown && context?.open && (
        <TextButton
          aria-label={`View transcript: ${title}`}
          className="shrink-0"
          onClick={() => context.open?.(taskId)}
        >
          View transcript
        </TextButton>
      )}
    </NoticeLine>
  );
}
