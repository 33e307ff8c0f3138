/*
 * Chooses what to draw for a message made of context parts: a step for an agent, message or moved
 * notice, a user bubble for a command, and otherwise the muted text of the parts.
 */
import type { Message } from "@velmora/protocol/messages";
import { AgentNoticeStep } from "../steps/agent-notice-step.tsx";
import { FolderMovedNotice } from "../steps/folder-moved-notice.tsx";
import { MessageNoticeStep } from "../steps/message-notice-step.tsx";
import { lineBlockAttrs } from "./block-spacing.ts";
import { CommandText } from "./command-text.tsx";
import { userBubbleClass } from "./user-bubble-class.ts";

/** A message that nobody typed: what stands for it in the transcript. */
export function ContextMessage({ message }: { message: Message }) {
  const notes = message.parts.filter((part) => part.type === "context");
  // Quote and area notices don't decide the form, so with a quote first and a command second the
  // command is drawn.
  const notice = notes.find(
    ({ notice }) => notice && notice.kind !== "quote" && notice.kind !== "area",
  )?.notice;
  switch (notice?.kind) {
    case "agent":
      return <AgentNoticeStep notice={notice} />;
    case "message":
      return <MessageNoticeStep notice={notice} />;
    case "moved":
      return <FolderMovedNotice notice={notice} />;
    case "command":
      return (
        <div className="flex justify-end">
          <div className={userBubbleClass}>
            <CommandText text={notice.command} />
          </div>
        </div>
      );
    default: {
      // Joins the text of all context parts, also those whose notice was passed over above; if
      // only whitespace results, nothing is drawn.
      const text = notes.map(({ text }) => text).join("\n");
      if (!text.trim()) return null;
      return (
        <p {...lineBlockAttrs} className="whitespace-pre-wrap text-muted">
          {text}
        </p>
      );
    }
  }
}
