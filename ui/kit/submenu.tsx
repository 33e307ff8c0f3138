/*
 * A menu row that opens a further menu at its side, built from the kit's submenu parts. The row
 * shares its classes and body with other menu rows and adds the hint and a chevron at its end. The
 * popup is rendered through a portal, outside the parent popup's box, and takes the shared menu
 * look. It has to stand inside a kit menu, whose state the submenu root joins.
 */
import { Menu as Kit } from "@base-ui/react/menu";
import { ChevronRight } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";
import { menuPopupClass } from "./menu.tsx";
import { MenuItemBody } from "./menu-item-body.tsx";
import { menuRowClass, popoverPositionerClass, popupCollisionPadding } from "./popup-rules.ts";

export interface SubmenuProps {
  /**
   * A plain string is also given to the trigger as the text that typing is matched against; for
   * any other node the trigger gets undefined and falls back on its own default.
   */
  label: ReactNode;
  icon?: IconSource;
  /** What is chosen in it, told at the row's end. */
  hint?: ReactNode;
  /**
   * Goes to the submenu root, so it holds for the submenu as a whole and not just for the row's
   * look.
   */
  disabled?: boolean;
  /** Of the popup. */
  className?: string;
  /**
   * Added after the shared row classes and the highlight that stays while the popup is open.
   */
  triggerClassName?: string;
  /** On the popup. */
  onKeyDown?: ComponentProps<typeof Kit.Popup>["onKeyDown"];
  /** Its items. */
  children: ReactNode;
}

export function Submenu({
  label,
  icon,
  hint,
  disabled,
  className,
  triggerClassName,
  onKeyDown,
  children,
}: SubmenuProps) {
  return (
    <Kit.SubmenuRoot disabled={disabled}>
      <Kit.SubmenuTrigger
        label={typeof label === "string" ? label : undefined}
        className={classNames(
          menuRowClass,
          "data-popup-open:bg-fill-ghost-hover",
          triggerClassName,
        )}
      >
        <MenuItemBody icon={icon}>{label}</MenuItemBody>
        {hint && <span className="max-w-32 truncate pl-2 text-sm text-muted">{hint}</span>}
        <Icon icon={ChevronRight} className="-mr-1 text-muted" />
      </Kit.SubmenuTrigger>
      <Kit.Portal>
        <Kit.Positioner
          side="inline-end"
          align="start"
          sideOffset={0}
          alignOffset={-4}
          collisionPadding={popupCollisionPadding}
          className={popoverPositionerClass}
        >
          <Kit.Popup onKeyDown={onKeyDown} className={classNames(menuPopupClass, className)}>
            {children}
          </Kit.Popup>
        </Kit.Positioner>
      </Kit.Portal>
    </Kit.SubmenuRoot>
  );
}
