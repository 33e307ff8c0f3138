/*
 * Shows the session sidebar as a panel that slides in from the left over the page. Whether it is
 * open lives in the UI store, not here, so code elsewhere can open it, and the drawer's own ways
 * of closing report back through the same setter. A router subscription adds one more way: a
 * navigation within one side of the sidebar closes it.
 */
import { Drawer } from "@base-ui/react/drawer";
import { useRouter } from "@tanstack/react-router";
import { useEffect } from "react";
import { tabOfLocation } from "../../client/tab-routes.ts";
import { useUiStore } from "../../client/ui-store.ts";
import { classNames } from "../../kit/class-names.ts";
import { backdropClass } from "../../kit/popup-rules.ts";
import { SessionSidebar } from "./session-sidebar.tsx";
import { sidebarTab } from "./sidebar-tab.ts";

/** The sidebar over the page, for windows that have no room beside it. */
export function MobileSidebarDrawer() {
  const isOpen = useUiStore((state) => state.drawerOpen);
  const setOpen = useUiStore((state) => state.setDrawerOpen);
  useCloseOnNavigation();
  return (
    <Drawer.Root open={isOpen} onOpenChange={(open) => setOpen(open)} swipeDirection="left">
      <Drawer.Portal>
        <Drawer.Backdrop className={classNames(backdropClass)} />
        <Drawer.Viewport className="fixed inset-0 z-(--vm-layout-z-modal)">
          <Drawer.Popup
            aria-label="Sidebar"
            className={classNames(
              "h-full w-[min(var(--vm-layout-sidebar-width),100vw-48px)] bg-sidebar pt-[env(safe-area-inset-top)] pb-[env(safe-area-inset-bottom)] shadow-popover outline-none",
              "translate-x-(--drawer-swipe-movement-x) transition-transform duration-(--vm-duration-sheet) ease-out",
              "data-ending-style:-translate-x-full data-starting-style:-translate-x-full data-swiping:transition-none",
            )}
          >
            <SessionSidebar className="w-full border-r-0" />
          </Drawer.Popup>
        </Drawer.Viewport>
      </Drawer.Portal>
    </Drawer.Root>
  );
}

/** It stays open while the person only changes between chats and code. */
function useCloseOnNavigation(): void {
  const router = useRouter();
  useEffect(() => {
    // Reduces a location to "chat" or "code". Every tab but code counts as chat, so going from a
    // chat to a task is no change of side and closes the drawer.
    const sideOf = ({ pathname, search }: { pathname: string; search: object }) =>
      sidebarTab(tabOfLocation(pathname, { ...search }));
    // The effect returns the unsubscribe function as its cleanup, so no listener outlives the
    // component or a replaced router.
    return router.subscribe("onBeforeNavigate", ({ fromLocation, toLocation }) => {
      // From a chat to a code page the sides differ and the drawer stays. From one chat to another
      // it closes, as it does when there is no earlier location to compare.
      if (fromLocation && sideOf(fromLocation) !== sideOf(toLocation)) return;
      useUiStore.getState().setDrawerOpen(false);
    });
  }, [router]);
}
