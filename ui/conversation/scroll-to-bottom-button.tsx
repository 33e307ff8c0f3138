/*
 * Draws a round floating button with an arrow, centred near the bottom of its positioned ancestor,
 * and leaves the scrolling itself to `onClick`.
 */
import { ArrowDown } from "lucide-react";
import { Button } from "../kit/button.tsx";
import { classNames } from "../kit/class-names.ts";
import { Icon } from "../kit/icon.tsx";
import { ThinkingDots } from "../kit/thinking-dots.tsx";

export interface ScrollToBottomButtonProps {
  onClick: () => void;
  /**
   * Widens the button from `w-8` to `w-14` for the dots beside the arrow, and changes the label
   * too.
   */
  working?: boolean;
}

export function ScrollToBottomButton({ onClick, working = false }: ScrollToBottomButtonProps) {
  return (
    <Button
      floating
      aria-label={working ? "Scroll to bottom, still working" : "Scroll to bottom"}
      onClick={onClick}
      className={classNames(
        "absolute bottom-3 left-1/2 z-10 h-8 -translate-x-1/2 rounded-full px-0",
        working ? "w-14" : "w-8",
      )}
    >
      <span className="flex items-center gap-1.5">
        {working && <ThinkingDots />}
        <Icon icon={ArrowDown} />
      </span>
    </Button>
  );
}
