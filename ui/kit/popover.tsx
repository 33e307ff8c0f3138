/*
 * Joins Base UI's popover parts into one component that takes its trigger as a prop and its
 * content as children. Open state is the caller's when `open` is given and Base UI's otherwise;
 * `onOpenChange` hears of changes in both cases. The layer depends on whether it is rendered
 * within a dialog.
 */
import { Popover as Kit } from "@base-ui/react/popover";
import { type ComponentProps, type ReactElement, use } from "react";
import { classNames } from "./class-names.ts";
import { InsideDialog } from "./modal-backdrop.tsx";
import {
  popoverPositionerClass,
  popupCollisionPadding,
  popupScrollClass,
  popupSurfaceClass,
  popupTransitionClasses,
} from "./popup-rules.ts";

export interface PopoverProps
  extends Omit<ComponentProps<typeof Kit.Popup>, "className" | "render"> {
  /** The button that opens it. */
  trigger: ReactElement;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  side?: ComponentProps<typeof Kit.Positioner>["side"];
  align?: ComponentProps<typeof Kit.Positioner>["align"];
  sideOffset?: number;
  className?: string;
}

/** A small surface at its button that may hold anything: fields, switches, text. */
export function Popover({
  trigger,
  open,
  onOpenChange,
  side = "bottom",
  align = "end",
  sideOffset = 4,
  className,
  ...rest
}: PopoverProps) {
  // Context follows the component tree, not the DOM, so this still holds although the popup is
  // portaled out of the dialog. Outside a dialog the popover takes the same layer as dialogs,
  // where later elements paint on top; inside one it keeps the popover layer.
  const isInDialog = use(InsideDialog);
  return (
    <Kit.Root open={open} onOpenChange={(next) => onOpenChange?.(next)}>
      <Kit.Trigger render={trigger} />
      <Kit.Portal>
        <Kit.Positioner
          side={side}
          align={align}
          sideOffset={sideOffset}
          collisionPadding={popupCollisionPadding}
          // Dialogs that open from it cover it, as they do all else in the window.
          className={classNames(popoverPositionerClass, !isInDialog && "z-(--vm-layout-z-modal)")}
        >
          <Kit.Popup
            {...rest}
            className={classNames(
              popupSurfaceClass,
              popupScrollClass,
              popupTransitionClasses,
              "max-w-(--available-width) p-3",
              className,
            )}
          />
        </Kit.Positioner>
      </Kit.Portal>
    </Kit.Root>
  );
}
