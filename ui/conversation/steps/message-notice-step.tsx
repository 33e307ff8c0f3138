/*
 * Draws a message from another session as a line that opens to its sender and text. The sender's
 * relation picks both the words of the line and the link: a sub-agent opens through
 * BackgroundTasksContext, other senders through their session's route.
 */
import { Link } from "@tanstack/react-router";
import type { Notice } from "@velmora/protocol/messages";
import { MessageSquare } from "lucide-react";
import { useContext, useState } from "react";
import { tabSessionRoutes } from "../../client/tab-routes.ts";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { Icon } from "../../kit/icon.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import { BackgroundTasksContext, useVerboseOr } from "./step-contexts.ts";

type MessageNotice = Extract<Notice, { kind: "message" }>;

/**
 * Each relation needs an entry, as the line looks its words up without a fallback.
 */
const linkedSessionNames = {
  session: "another session",
  parent: "its parent session",
  "sub-agent": "a sub-agent",
};

/** A message from another session; it opens to the message and its sender. */
export function MessageNoticeStep({ notice }: { notice: MessageNotice }) {
  // The hook gives only the first state; from then on the clicks decide.
  const [open, setOpen] = useState(useVerboseOr(false));
  const { from, text } = notice;
  return (
    <div data-first="line" data-last="line" className="text-base text-muted">
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="flex min-h-6 max-w-full items-center gap-2 rounded-sm text-start hover:text-primary"
      >
        <Icon icon={MessageSquare} />
        <span className="truncate">
          Received a message from {linkedSessionNames[from.relation]}
        </span>
        <DisclosureChevron open={open} />
      </button>
      {open && (
        <div className="mt-1.5 ml-6 rounded-lg border border-border px-3 py-2">
          <p className="flex flex-wrap items-baseline gap-x-2">
            From <span className="text-primary">{from.title || "Untitled"}</span>
            <code className="font-mono text-sm wrap-anywhere">{from.taskId ?? from.sessionId}</code>
            <SenderLink from={from} />
          </p>
          <p className="mt-1.5 wrap-anywhere whitespace-pre-wrap text-secondary select-text">
            {text}
          </p>
        </div>
      )}
    </div>
  );
}

function SenderLink({ from }: { from: MessageNotice["from"] }) {
  // Read before the branch, though only sub-agents use it, since hooks must not be called
  // conditionally.
  const context = useContext(BackgroundTasksContext);
  if (from.relation !== "sub-agent") {
    return (
      <Link
        to={tabSessionRoutes[from.mode]}
        params={{ sessionId: from.sessionId } as never}
        className="text-interactive-text hover:underline"
      >
        Open session
      </Link>
    );
  }
  const task = context?.tasks.find(({ id }) => id === from.taskId);
  // With no such task, no provider or nothing to open it with, the sender stays without a link.
  if (!task || !context?.open) return null;
  return <TextButton onClick={() => context.open?.(task.id)}>View transcript</TextButton>;
}
