/*
 * Wraps Base UI's menu so that menus share one popup look and one row layout. A caller nests a
 * trigger and `MenuContent` in `MenuRoot`; the content portals and positions the popup, and the
 * rows are its children. Item, checkbox, radio and switch rows take their classes from `rowClass`
 * and their left part from `MenuItemBody`, then add their own mark at the end. Whether a menu is
 * open or a row is checked is left to Base UI and the caller, so nothing here keeps state.
 */
import { Menu as Kit } from "@base-ui/react/menu";
import { Check } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { classNames } from "./class-names.ts";
import type { IconSource } from "./icon.tsx";
import { MenuItemBody } from "./menu-item-body.tsx";
import {
  menuRowClass,
  menuRowWithDescriptionClass,
  popoverPositionerClass,
  popupCollisionPadding,
  popupScrollClass,
  popupSurfaceClass,
  popupTransitionClasses,
} from "./popup-rules.ts";

export const MenuRoot = Kit.Root;
export const MenuTrigger = Kit.Trigger;
export const MenuGroup = Kit.Group;
export const MenuRadioGroup = Kit.RadioGroup;

/**
 * Base UI also accepts a function as `className`; narrowing it to a string lets the wrappers join
 * it with their own classes.
 */
type Styled<Props> = Omit<Props, "className"> & { className?: string };

interface RowProps {
  icon?: IconSource;
  /** A line of help below the label. */
  description?: ReactNode;
}

/**
 * Only a truthy description switches the row to top alignment and its own padding; `MenuItemBody`
 * tests it the same way, so class and content agree.
 */
const rowClass = (description: ReactNode, ...more: (string | false | undefined)[]) =>
  classNames(menuRowClass, description && menuRowWithDescriptionClass, more);

/** The look of a menu's popup, also for submenus and lists that aren't menus. */
export const menuPopupClass = classNames(
  popupSurfaceClass,
  popupScrollClass,
  popupTransitionClasses,
  "min-w-48",
);

export interface MenuContentProps extends Styled<ComponentProps<typeof Kit.Popup>> {
  side?: ComponentProps<typeof Kit.Positioner>["side"];
  align?: ComponentProps<typeof Kit.Positioner>["align"];
  sideOffset?: number;
  alignOffset?: number;
  /** What the menu stands at, if not at its trigger. */
  anchor?: ComponentProps<typeof Kit.Positioner>["anchor"];
}

export function MenuContent({
  side = "bottom",
  align = "start",
  sideOffset = 4,
  alignOffset = 0,
  anchor,
  className,
  ...rest
}: MenuContentProps) {
  // With `anchor` undefined, Base UI places the popup at the trigger. The remaining props reach
  // the popup, not the positioner.
  return (
    <Kit.Portal>
      <Kit.Positioner
        side={side}
        align={align}
        sideOffset={sideOffset}
        alignOffset={alignOffset}
        anchor={anchor}
        collisionPadding={popupCollisionPadding}
        className={popoverPositionerClass}
      >
        <Kit.Popup {...rest} className={classNames(menuPopupClass, className)} />
      </Kit.Positioner>
    </Kit.Portal>
  );
}

export interface MenuItemProps extends Styled<ComponentProps<typeof Kit.Item>>, RowProps {
  /** The keys that do the same, at the row's end. */
  shortcut?: ReactNode;
  danger?: boolean;
}

export function MenuItem({
  icon,
  description,
  shortcut,
  danger = false,
  className,
  children,
  ...rest
}: MenuItemProps) {
  return (
    <Kit.Item {...rest} className={rowClass(description, danger && "text-danger-text", className)}>
      <MenuItemBody icon={icon} description={description}>
        {children}
      </MenuItemBody>
      {shortcut && <span className="pl-2 text-sm text-muted">{shortcut}</span>}
    </Kit.Item>
  );
}

const checkMark = <Check aria-hidden size={16} strokeWidth={2} className="text-interactive-text" />;
/**
 * The box stays when the indicator inside it is absent, so a label keeps its width whether or not
 * its row is ticked.
 */
const markBox = "grid size-5 shrink-0 place-items-center";

export type MenuCheckboxItemProps = Styled<ComponentProps<typeof Kit.CheckboxItem>> & RowProps;

export function MenuCheckboxItem({
  icon,
  description,
  className,
  children,
  ...rest
}: MenuCheckboxItemProps) {
  return (
    <Kit.CheckboxItem {...rest} className={rowClass(description, className)}>
      <MenuItemBody icon={icon} description={description}>
        {children}
      </MenuItemBody>
      <span className={markBox}>
        <Kit.CheckboxItemIndicator>{checkMark}</Kit.CheckboxItemIndicator>
      </span>
    </Kit.CheckboxItem>
  );
}

export type MenuRadioItemProps = Styled<ComponentProps<typeof Kit.RadioItem>> & RowProps;

/** One of several: choosing it closes the menu, while ticking a checkbox item leaves it open. */
export function MenuRadioItem({
  icon,
  description,
  closeOnClick = true,
  className,
  children,
  ...rest
}: MenuRadioItemProps) {
  // Base UI leaves the menu open after a radio choice by default, so closing has to be asked for
  // explicitly.
  return (
    <Kit.RadioItem
      {...rest}
      closeOnClick={closeOnClick}
      className={rowClass(description, className)}
    >
      <MenuItemBody icon={icon} description={description}>
        {children}
      </MenuItemBody>
      <span className={markBox}>
        <Kit.RadioItemIndicator>{checkMark}</Kit.RadioItemIndicator>
      </span>
    </Kit.RadioItem>
  );
}

/** A checkbox item that draws a switch: for what takes effect at once and stays on. */
export function MenuSwitchItem({
  icon,
  description,
  className,
  children,
  ...rest
}: MenuCheckboxItemProps) {
  // The checkbox item carries the checked state for assistive technology, so the drawn switch is
  // hidden from it. `group/switch` lets track and knob follow the item's `data-checked`. At
  // default spacing the track is 32px wide with 2px padding and the knob is 14px: moved by 14px it
  // ends at 2 + 14 + 14 = 30, leaving the same 2px at the right.
  return (
    <Kit.CheckboxItem {...rest} className={rowClass(description, "group/switch", className)}>
      <MenuItemBody icon={icon} description={description}>
        {children}
      </MenuItemBody>
      <span
        aria-hidden
        className="ml-2 flex h-[18px] w-8 shrink-0 items-center rounded-full bg-switch-track p-0.5 transition-colors group-data-checked/switch:bg-interactive"
      >
        <span className="size-3.5 rounded-full bg-switch-knob shadow-raised transition-transform group-data-checked/switch:translate-x-3.5" />
      </span>
    </Kit.CheckboxItem>
  );
}

export function MenuSeparator({ className }: { className?: string }) {
  return (
    <Kit.Separator className={classNames("mx-2.5 my-1 h-px bg-(--vm-border-subtle)", className)} />
  );
}

export function MenuGroupLabel({
  className,
  ...rest
}: Styled<ComponentProps<typeof Kit.GroupLabel>>) {
  return (
    <Kit.GroupLabel
      {...rest}
      className={classNames("px-2.5 pt-1.5 pb-1 text-xs font-medium text-muted", className)}
    />
  );
}
