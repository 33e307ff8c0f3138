import { useIsNarrow } from "./narrow-window.ts";
import { useUiStore } from "./ui-store.ts";
import { isSoloWindow } from "./window-kind.ts";

/** Whether the page has the whole width to itself. */
export function useSidebarHidden(): boolean {
  const isNarrow = useIsNarrow();
  const isCollapsed = useUiStore((state) => state.sidebarCollapsed);
  return isSoloWindow || isNarrow || isCollapsed;
}
