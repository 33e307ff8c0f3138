/*
 * Draws a message's reactions as toggle buttons, each with its count and the names of those who
 * chose it. A click sends the opposite of this person's present choice through `setReaction`; the
 * bar keeps no state of its own and changes only when new `reactions` are passed in. Names and the
 * person's own id come from the co-op context.
 */
import { classNames } from "../../kit/class-names.ts";
import { Tooltip } from "../../kit/tooltip.tsx";
import type { MessageReaction } from "../reactions.ts";
import { useCoop } from "./coop-context.ts";
import { setReaction } from "./set-reaction.ts";

export interface ReactionsProps {
  sessionId: string;
  messageId: string;
  reactions: readonly MessageReaction[] | undefined;
}

/** The reactions that a message of a shared session has. */
export function ReactionBar({
  sessionId,
  messageId,
  reactions = [],
  align = "start",
}: ReactionsProps & { align?: "start" | "end" }) {
  const { shared, me, person } = useCoop();
  if (!shared || !reactions.length) return null;
  return (
    <div className={classNames("flex flex-wrap gap-1", align === "end" && "justify-end")}>
      {reactions.map(({ emoji, participants }) => {
        // While `me` is null no button is pressed, so a click asks to add the reaction.
        const isMine = me !== null && participants.includes(me);
        // This person is singled out first because `person` would give their real name where it is
        // known. If Ada and this person reacted, the text is "Ada, You".
        const names = participants.map((id) => (id === me ? "You" : person(id).name)).join(", ");
        return (
          <Tooltip key={emoji} content={names}>
            <button
              type="button"
              aria-pressed={isMine}
              aria-label={`${emoji} ${participants.length}: ${names}`}
              onClick={() => setReaction(sessionId, messageId, emoji, !isMine)}
              className={classNames(
                "flex h-6 items-center gap-1 rounded-full border px-2 text-sm tabular-nums hover:bg-fill-ghost-hover",
                isMine && "border-interactive bg-interactive-subtle text-interactive-text",
              )}
            >
              <span aria-hidden>{emoji}</span>
              {participants.length}
            </button>
          </Tooltip>
        );
      })}
    </div>
  );
}
