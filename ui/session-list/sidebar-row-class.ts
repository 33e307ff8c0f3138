import { classNames } from "../kit/class-names.ts";

/** The look of a row of the sidebar; the one that leads to the page in view is marked. */
export const sidebarRowClass = (isCurrent = false, ...more: (string | false | undefined)[]) =>
  classNames(
    "flex h-8 w-full min-w-0 cursor-default items-center gap-0.5 rounded-md pr-2 pl-0.5 text-left select-none",
    isCurrent
      ? "bg-fill-ghost-selected text-primary"
      : "text-secondary hover:bg-fill-ghost-hover hover:text-primary",
    more,
  );
