/*
 * Shows a message's age on a button and the exact time in its tooltip; a click swaps the two.
 */
import { useState } from "react";
import { formatRelativeTime } from "../../client/time-format.ts";
import { Tooltip } from "../../kit/tooltip.tsx";
import { useHalfMinuteTicker } from "./half-minute-ticker.ts";

const absoluteFormat = new Intl.DateTimeFormat(undefined, {
  dateStyle: "medium",
  timeStyle: "short",
});

/** How long ago a message came; a click shows when exactly. */
export function MessageTime({ at }: { at: number }) {
  // Formatting depends on the current time, which React doesn't track, so this subscription is
  // what keeps the age from going stale.
  useHalfMinuteTicker();
  const [isAbsolute, setIsAbsolute] = useState(false);
  const texts = [formatRelativeTime(at), absoluteFormat.format(at)];
  // toReversed returns a copy, and the tooltip gets whichever text the button doesn't show.
  const [shown, other] = isAbsolute ? texts.toReversed() : texts;
  return (
    <Tooltip content={other}>
      <button
        type="button"
        className="rounded-sm px-1.5 py-0.5 hover:text-secondary"
        onClick={() => setIsAbsolute(!isAbsolute)}
      >
        {shown}
      </button>
    </Tooltip>
  );
}
