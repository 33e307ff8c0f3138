/*
 * Draws previous and next buttons around a one-based position such as 2/3. A click hands the
 * neighbour's id to switchToSibling, which resets the session from the snapshot that the server
 * returns.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import { IconButton } from "../../kit/icon-button.tsx";
import { switchToSibling } from "./reply-actions.ts";

export interface BranchSwitcherProps {
  sessionId: string;
  messageId: string;
  siblings: readonly string[] | undefined;
  disabled?: boolean;
}

/** Leads through the versions of a message. */
export function BranchSwitcher({
  sessionId,
  messageId,
  siblings = [],
  disabled = false,
}: BranchSwitcherProps) {
  // A missing list defaults to empty, so a message with no other version draws nothing here.
  if (siblings.length < 2) return null;
  const index = siblings.indexOf(messageId);
  // Looking past either end gives undefined, which disables that button: with three siblings and
  // index 2, siblings[3] is undefined.
  const step = (icon: typeof ChevronLeft, label: string, id: string | undefined) => (
    <IconButton
      size="xs"
      icon={icon}
      label={label}
      disabled={disabled || id === undefined}
      onClick={() => id !== undefined && switchToSibling(sessionId, id)}
    />
  );
  return (
    <span className="flex items-center tabular-nums">
      {step(ChevronLeft, "Previous version", siblings[index - 1])}
      {index + 1}/{siblings.length}
      {step(ChevronRight, "Next version", siblings[index + 1])}
    </span>
  );
}
