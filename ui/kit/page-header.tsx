/*
 * Renders a draggable header whose side padding depends on where its split cell lies and whether
 * the sidebar is hidden.
 */
import type { ReactNode } from "react";
import { useSplitCell } from "../client/split-cell.ts";
import { useSidebarHidden } from "../client/use-sidebar-hidden.ts";
import { isMacDesktop } from "../client/window-kind.ts";
import { classNames } from "./class-names.ts";

/** A page's top bar. The window can be moved by it; its buttons are exempt. */
export function PageHeader({ children }: { children: ReactNode }) {
  const cell = useSplitCell();
  // Without a split cell the header counts as both first and last, so it gets the extra padding on
  // both sides when the sidebar is hidden.
  const isAtStart = useSidebarHidden() && (cell?.first ?? true);
  return (
    <header
      className={classNames(
        "app-drag flex h-(--vm-layout-header-height) shrink-0 items-center gap-1 pr-2.5 pl-2.5",
        "[&_a]:app-no-drag [&_button]:app-no-drag",
        (cell?.last ?? true) && "pr-[max(10px,var(--vm-window-controls,10px))]",
        isAtStart && (isMacDesktop ? "pl-[112px]" : "pl-11"),
      )}
    >
      {children}
    </header>
  );
}
