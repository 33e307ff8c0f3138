/*
 * Lays out the sidebar from top to bottom: a header with the mode switch, the navigation, the
 * scrolling list of sessions, then banners and the account menu. The current tab decides which
 * navigation and which list are shown; the rest is the same on both sides. Only the list scrolls,
 * because it alone may grow and shrink, so the header and the account menu stay in view however
 * many sessions there are. On a Mac desktop the header has a wider left padding and a shorter
 * title.
 */
import { useCurrentTab } from "../../client/tab-routes.ts";
import { isMacDesktop } from "../../client/window-kind.ts";
import { classNames } from "../../kit/class-names.ts";
import { SidebarToggleButton } from "../../kit/sidebar-toggle-button.tsx";
import { CodeSessionList } from "../../session-list/code-session-list.tsx";
import { AccountMenu } from "./account-menu.tsx";
import { ChatRecents } from "./chat-recents.tsx";
import { ModeSwitch } from "./mode-switch.tsx";
import { ServerVersionBanner } from "./server-version-banner.tsx";
import { SidebarMoreMenu } from "./sidebar-more-menu.tsx";
import { ChatNavigation, CodeNavigation } from "./sidebar-navigation.tsx";
import { SidebarSearchButton } from "./sidebar-search-button.tsx";
import { sidebarTab } from "./sidebar-tab.ts";
import { UpdateBanner } from "./update-banner.tsx";

/** The left column of the window: where one can go, and what there is. */
export function SessionSidebar({ className }: { className?: string }) {
  // The tab follows from the current page and isn't stored here, so the switch, the navigation and
  // the list can't disagree. A task page gives "chat".
  const tab = sidebarTab(useCurrentTab());
  const isCode = tab === "code";
  return (
    <nav
      aria-label="Sidebar"
      className={classNames(
        "flex h-full w-(--vm-layout-sidebar-width) shrink-0 flex-col border-r border-subtle bg-sidebar",
        className,
      )}
    >
      <header
        className={classNames(
          "app-drag flex h-(--vm-layout-header-height) shrink-0 items-center gap-2 pr-2.5",
          isMacDesktop ? "pl-19.5" : "pl-3",
        )}
      >
        <SidebarToggleButton className="-ml-1" />
        <span className="min-w-0 flex-1 truncate text-lg font-semibold tracking-[-0.01em]">
          {isCode && !isMacDesktop ? "Velmora Code" : "Velmora"}
        </span>
        <div className="app-no-drag">
          <ModeSwitch tab={tab} />
        </div>
      </header>
      <div className="flex shrink-0 flex-col gap-px px-2">
        <SidebarSearchButton />
        {isCode ? <CodeNavigation /> : <ChatNavigation />}
        <SidebarMoreMenu />
      </div>
      <div
        data-session-scroller=""
        className="mt-2 min-h-0 flex-1 overflow-y-auto overscroll-contain px-2 pb-3"
      >
        {isCode ? <CodeSessionList mode="code" /> : <ChatRecents />}
      </div>
      <ServerVersionBanner />
      <UpdateBanner />
      <AccountMenu />
    </nav>
  );
}
