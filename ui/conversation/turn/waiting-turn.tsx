import { messageText } from "@velmora/protocol/messages";
import { memo, type RefCallback } from "react";
import { classNames } from "../../kit/class-names.ts";
import type { TranscriptGroup } from "../transcript-types.ts";
import { userBubbleClass } from "./user-bubble-class.ts";

export interface WaitingTurnProps {
  group: TranscriptGroup;
  /** What tells when the turn comes near. */
  ref: RefCallback<HTMLElement>;
}

/**
 * The bare text of a turn that is far from what is in view: it takes about the turn's room, and the browser's
 * search and screen readers find it.
 */
export const WaitingTurn = memo(function WaitingTurn({ group, ref }: WaitingTurnProps) {
  const isOwn = group.kind === "user";
  const messages = group.kind === "assistant" ? group.messages : [group.message];
  const text = messages.map(({ parts }) => messageText(parts)).join("\n\n");
  return (
    <div
      ref={ref}
      data-turn={turnKey(group)}
      data-last="actions"
      className={classNames(
        "flex flex-col pb-8 [contain-intrinsic-size:auto_160px] [content-visibility:auto]",
        isOwn && "items-end",
      )}
    >
      <p className={isOwn ? userBubbleClass : "vm-prose whitespace-pre-wrap"}>{text}</p>
    </div>
  );
});

export const turnKey = (group: TranscriptGroup): string =>
  (group.kind === "assistant" ? group.messages[0]?.id : group.message.id) ?? "";
