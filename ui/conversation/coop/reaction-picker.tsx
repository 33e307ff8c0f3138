/*
 * Offers the fixed set of reactions in a popover, with those this person has already given shown
 * as pressed. Picking one again takes it back: each button sends the opposite of `isMine` through
 * `setReaction`, and its look follows once new `reactions` come in.
 */
import { REACTIONS } from "@velmora/protocol/coop";
import { SmilePlus } from "lucide-react";
import { IconButton } from "../../kit/icon-button.tsx";
import { Popover } from "../../kit/popover.tsx";
import { useCoop } from "./coop-context.ts";
import type { ReactionsProps } from "./reaction-bar.tsx";
import { setReaction } from "./set-reaction.ts";

export function ReactionPicker({ sessionId, messageId, reactions = [] }: ReactionsProps) {
  const { shared, ended, me } = useCoop();
  // Once co-op has ended nothing more can be picked, although the reaction bar still shows what
  // the message has.
  if (!shared || ended) return null;
  // Needs a known `me`; without one, each emoji counts as not chosen.
  const isMine = (emoji: string) =>
    me !== null &&
    reactions.some((reaction) => reaction.emoji === emoji && reaction.participants.includes(me));
  return (
    <Popover
      aria-label="React"
      side="top"
      align="start"
      trigger={<IconButton size="xs" icon={SmilePlus} label="React" />}
    >
      <div className="flex gap-0.5">
        {REACTIONS.map((emoji) => (
          <button
            key={emoji}
            type="button"
            aria-label={emoji}
            aria-pressed={isMine(emoji)}
            onClick={() => setReaction(sessionId, messageId, emoji, !isMine(emoji))}
            className="grid size-8 place-items-center rounded-md text-lg hover:bg-fill-ghost-hover aria-pressed:bg-interactive-subtle"
          >
            {emoji}
          </button>
        ))}
      </div>
    </Popover>
  );
}
