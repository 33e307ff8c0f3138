/*
 * Shows a small text beside the element it wraps. That element itself becomes the trigger, so no
 * wrapper enters the layout. Whether it is open is held by `useTooltipOpen`: the kit reports its
 * wishes through `onOpenChange`, and blur or a press on the trigger calls `cancel`.
 */
import { Tooltip as Kit } from "@base-ui/react/tooltip";
import type { ReactElement, ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { popupCollisionPadding } from "./popup-rules.ts";
import { useTooltipOpen } from "./use-tooltip-open.ts";

export interface TooltipProps {
  /**
   * Meant for reading only: the popup takes no pointer events, and moving onto it doesn't keep it
   * open.
   */
  content: ReactNode;
  /** The element that the tooltip tells about; it takes a ref and all attributes. */
  children: ReactElement;
  side?: "top" | "bottom" | "left" | "right";
  align?: "start" | "center" | "end";
  /**
   * Wins over the held state, so a tooltip that is open closes as soon as this turns true.
   */
  disabled?: boolean;
  /** Milliseconds of hovering before it opens. */
  delay?: number;
}

export function Tooltip({
  content,
  children,
  side = "top",
  align = "center",
  disabled = false,
  delay = 500,
}: TooltipProps) {
  // The same `delay` goes to the hook and to the kit's trigger, so keep the two in step.
  const { open, onOpenChange, cancel } = useTooltipOpen(delay);
  return (
    <Kit.Root
      open={open && !disabled}
      onOpenChange={onOpenChange}
      disabled={disabled}
      disableHoverablePopup
    >
      <Kit.Trigger render={children} delay={delay} onBlur={cancel} onPointerDown={cancel} />
      <Kit.Portal>
        <Kit.Positioner
          side={side}
          align={align}
          sideOffset={6}
          collisionPadding={popupCollisionPadding}
          className="app-no-drag pointer-events-none z-(--vm-layout-z-tooltip)"
        >
          <Kit.Popup
            className={classNames(
              "w-max max-w-[min(20rem,var(--available-width))] rounded-sm bg-tooltip-bg px-2 py-1 text-sm font-medium text-tooltip-fg",
              "transition-opacity duration-100 data-ending-style:opacity-0 data-starting-style:opacity-0",
            )}
          >
            {content}
          </Kit.Popup>
        </Kit.Positioner>
      </Kit.Portal>
    </Kit.Root>
  );
}
