/*
 * Draws a card whose header is one wide button and whose content folds out below it. It holds no
 * open state: a press only calls `onToggle`, and the parent decides what `open` becomes. The
 * children are mounted only while the card is open, so what was typed into them is gone after
 * closing.
 */
import { type ReactNode, useId } from "react";
import { Badge } from "../../kit/badge.tsx";
import { Icon, type IconSource } from "../../kit/icon.tsx";

interface ModeCardProps {
  icon: IconSource;
  title: string;
  description: string;
  /**
   * Only adds the badge; the card can still be pressed.
   */
  current: boolean;
  /** What a press leads to; told while the card is closed. */
  action: string | undefined;
  open: boolean;
  onToggle: () => void;
  /** What the open card asks. */
  children: ReactNode;
}

export function ModeCard({
  icon,
  title,
  description,
  current,
  action,
  open,
  onToggle,
  children,
}: ModeCardProps) {
  // Several cards can share a page, so the ids that the button's name and description point to
  // need a prefix of their own.
  const id = useId();
  return (
    <div className="rounded-lg border border-border">
      <button
        type="button"
        aria-expanded={open}
        aria-labelledby={`${id}-title`}
        aria-describedby={`${id}-description`}
        onClick={onToggle}
        className="flex w-full items-start gap-3 rounded-lg px-3.5 py-3 text-left transition-colors hover:bg-fill-ghost-hover"
      >
        <Icon icon={icon} className="mt-0.5 text-secondary" />
        <span className="min-w-0 flex-1">
          <span id={`${id}-title`} className="flex items-center gap-2 font-name">
            {title} {current && <Badge tone="accent">In use</Badge>}
          </span>
          <span id={`${id}-description`} className="block text-sm text-muted">
            {description}
          </span>
        </span>
        {action && !open && <span className="text-interactive-text">{action}</span>}
      </button>
      {open && <div className="border-t border-subtle px-3.5 py-3.5">{children}</div>}
    </div>
  );
}
