/** What every floating surface shares: its layer, its distance from the window's edges, its look. */

export const popoverPositionerClass = "app-no-drag z-(--vm-layout-z-popover) outline-none";

/** The window's upper edge is where titles and its own buttons are. */
export const popupCollisionPadding = { top: 40, right: 8, bottom: 8, left: 8 };

export const popupSurfaceClass =
  "rounded-lg border border-border bg-surface-popover p-1 text-base text-primary shadow-popover outline-none";

export const popupScrollClass = "max-h-(--available-height) overflow-y-auto overscroll-contain";

/** A popup comes out of its trigger, and goes faster than it came. */
export const popupTransitionClasses = [
  "transition-[opacity,translate] duration-140 ease-out",
  "data-starting-style:opacity-0 data-ending-style:opacity-0 data-ending-style:duration-80",
  "data-[side=bottom]:data-starting-style:-translate-y-1",
  "data-[side=top]:data-starting-style:translate-y-1",
  "data-[side=left]:data-starting-style:translate-x-1",
  "data-[side=inline-start]:data-starting-style:translate-x-1",
  "data-[side=right]:data-starting-style:-translate-x-1",
  "data-[side=inline-end]:data-starting-style:-translate-x-1",
];

/** One row of a menu or a list of options. */
export const menuRowClass = [
  "flex min-h-8 cursor-default items-center gap-2 rounded-md px-2.5 py-1.5 outline-none select-none",
  "data-highlighted:bg-fill-ghost-hover",
  "data-disabled:pointer-events-none data-disabled:opacity-40",
];

export const menuRowWithDescriptionClass = "items-start pt-1.5 pb-1.75";

export const backdropClass = [
  "app-no-drag fixed inset-0 z-(--vm-layout-z-modal) bg-backdrop",
  "transition-opacity duration-160 data-ending-style:opacity-0 data-starting-style:opacity-0",
];

export const dialogPopupClass = [
  "app-no-drag fixed top-1/2 left-1/2 z-(--vm-layout-z-modal) -translate-x-1/2 -translate-y-1/2",
  "max-h-[calc(100dvh-32px)] max-w-[calc(100vw-32px)] overflow-y-auto overscroll-contain",
  "rounded-[14px] bg-surface-popover text-base text-primary shadow-popover outline-none",
  "inset-ring inset-ring-(--vm-border-subtle) dark:inset-ring-border",
  "transition-[opacity,scale,filter] duration-160 ease-out data-ending-style:duration-100",
  "data-starting-style:scale-96 data-starting-style:opacity-0 data-starting-style:blur-xs",
  "data-ending-style:scale-96 data-ending-style:opacity-0 data-ending-style:blur-xs",
];
