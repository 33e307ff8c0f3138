/*
 * Lays out the settings for wide windows: the navigation on the left, and on the right a header
 * above the page. The header shows its lower border only while the page is scrolled, which it
 * learns from scroll events of the pane inside it.
 */
import { X } from "lucide-react";
import { type ReactNode, useState } from "react";
import type { SettingsPageInfo } from "../client/settings-sections.ts";
import { classNames } from "../kit/class-names.ts";
import { IconButton } from "../kit/icon-button.tsx";
import { SettingsNav } from "./settings-nav.tsx";

export interface SettingsLayoutProps {
  page: SettingsPageInfo;
  list: boolean;
  admin: boolean;
  onClose: () => void;
  /** The page, in its pane. */
  children: ReactNode;
}

/** The list of pages beside the page. */
export function WideSettings({ page, admin, onClose, children }: SettingsLayoutProps) {
  // Holds the page's id rather than a yes or no. After a switch to another page the ids differ, so
  // the border goes without a reset.
  const [scrolledPage, setScrolledPage] = useState<string | null>(null);
  return (
    <div className="flex h-full">
      <SettingsNav
        current={page.id}
        admin={admin}
        className="w-56 shrink-0 border-r border-subtle bg-sidebar px-2 py-3"
      />
      <div
        className="flex min-w-0 flex-1 flex-col"
        onScrollCapture={({ target }) => {
          // Scroll events don't bubble, hence the capture handler. It also hears other scrolling
          // elements inside the page, which this check ignores.
          if (target instanceof HTMLElement && target.matches("[data-settings-pane]"))
            setScrolledPage(target.scrollTop > 0 ? page.id : null);
        }}
      >
        <header
          className={classNames(
            "flex h-14 shrink-0 items-center border-b pr-4 pl-7 transition-colors",
            scrolledPage === page.id ? "border-subtle" : "border-transparent",
          )}
        >
          <h2 className="flex-1 text-lg font-semibold tracking-[-0.01em]">{page.label}</h2>
          <IconButton icon={X} label="Close" iconSize="md" tooltip="none" onClick={onClose} />
        </header>
        {children}
      </div>
    </div>
  );
}
