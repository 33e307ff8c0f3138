/*
 * A button that reads whether the sidebar is shown from the UI store and flips it with the store's
 * own action. The window's width decides which flag counts, and the label follows that flag.
 */
import { PanelLeft } from "lucide-react";
import { useIsNarrow } from "../client/narrow-window.ts";
import { useUiStore } from "../client/ui-store.ts";
import { classNames } from "./class-names.ts";
import { IconButton } from "./icon-button.tsx";

/** Shows or hides the sidebar; in a narrow window, its drawer. */
export function SidebarToggleButton({ className }: { className?: string }) {
  const isNarrow = useIsNarrow();
  // `drawerOpen` says shown and `sidebarCollapsed` says hidden, so only the second is negated: in
  // a wide window, `sidebarCollapsed` false gives "Close sidebar".
  const isShown = useUiStore((state) => (isNarrow ? state.drawerOpen : !state.sidebarCollapsed));
  const toggle = useUiStore((state) => state.toggleSidebar);
  return (
    <IconButton
      icon={PanelLeft}
      size="xs"
      label={isShown ? "Close sidebar" : "Open sidebar"}
      onClick={toggle}
      className={classNames("app-no-drag", className)}
    />
  );
}
