/*
 * Lays out the sidebar and the current page, and mounts the parts that draw nothing in the layout
 * but must live as long as it does: event sync, shortcuts, notifications and overlays. Which parts
 * appear depends on the kind of window, the window's width and whether the sidebar is hidden. A
 * solo window gets neither the drawer nor the floating toggle button, and a live view window
 * mounts no notifier.
 */
import { Outlet } from "@tanstack/react-router";
import { useEffect } from "react";
import { useIsNarrow } from "../client/narrow-window.ts";
import { usePrefs } from "../client/prefs-queries.ts";
import { ServerEventSync } from "../client/server-event-sync.tsx";
import { useCurrentTab } from "../client/tab-routes.ts";
import { useAppearance } from "../client/use-appearance.ts";
import { useSidebarHidden } from "../client/use-sidebar-hidden.ts";
import { isLiveViewWindow, isMacDesktop, isSoloWindow } from "../client/window-kind.ts";
import { SidebarToggleButton } from "../kit/sidebar-toggle-button.tsx";
import { lastTabOf, writeLastTab } from "./last-tab.ts";
import { SessionNotifier } from "./notifier/session-notifier.ts";
import { ShortcutRouter } from "./shortcut-router.ts";
import { MobileSidebarDrawer } from "./sidebar/mobile-sidebar-drawer.tsx";
import { SessionSidebar } from "./sidebar/session-sidebar.tsx";
import { WindowOverlays } from "./window-overlays.tsx";

/** Around every page of somebody who is signed in. */
export function AppLayout() {
  useAppearance(usePrefs().prefs);
  const isNarrow = useIsNarrow();
  const isHidden = useSidebarHidden();
  // Reduced to two values before the effect sees it, so going from chats to tasks stays "chat" and
  // writes nothing.
  const lastTab = lastTabOf(useCurrentTab());
  useEffect(() => {
    // A solo window leaves the stored tab alone, because that value decides where the app starts
    // next time.
    if (!isSoloWindow) writeLastTab(lastTab);
  }, [lastTab]);
  return (
    <>
      <ServerEventSync />
      <ShortcutRouter />
      {!isLiveViewWindow && <SessionNotifier />}
      <div className="flex h-dvh overflow-hidden bg-background text-primary">
        {!isSoloWindow && isNarrow && <MobileSidebarDrawer />}
        {!isHidden && <SessionSidebar />}
        <main className="relative flex min-w-0 flex-1 flex-col">
          <Outlet />
          {isHidden && !isSoloWindow && (
            <SidebarToggleButton
              className={`absolute top-3 z-10 ${isMacDesktop ? "left-[78px]" : "left-3"}`}
            />
          )}
        </main>
      </div>
      <WindowOverlays />
    </>
  );
}
