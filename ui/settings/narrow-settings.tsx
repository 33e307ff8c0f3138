/*
 * Shows the settings on a narrow screen as either the list of pages or a single page, with a
 * header that changes to match. Opening a page records the list's place in the history, which
 * `backToList` uses to decide between a real step back and replacing the current address. An
 * effect moves the keyboard focus whenever the view switches between the two.
 */
import { useNavigate, useRouter } from "@tanstack/react-router";
import { ChevronLeft, X } from "lucide-react";
import { useEffect, useRef } from "react";
import { Button } from "../kit/button.tsx";
import { IconButton } from "../kit/icon-button.tsx";
import { SettingsNav } from "./settings-nav.tsx";
import type { SettingsLayoutProps } from "./wide-settings.tsx";

/** The list of pages, or one page with the way back to the list. */
export function NarrowSettings({ page, list, admin, onClose, children }: SettingsLayoutProps) {
  const navigate = useNavigate();
  const { history } = useRouter();
  const nav = useRef<HTMLElement>(null);
  const backButton = useRef<HTMLButtonElement>(null);
  /** Where in the history the list was when a page was opened from it. */
  const listPosition = useRef<number | null>(null);
  // The index that TanStack Router keeps in the history state; it grows by one with each pushed
  // step.
  const position = () => history.location.state.__TSR_index;

  const backToList = () => {
    // Steps back only if the list is directly before this page. With the list at 4 and the page at
    // 5 that holds; at 6, or when the page was opened without the list, the current step is
    // replaced by the list instead, so the history doesn't grow.
    if (listPosition.current !== null && position() === listPosition.current + 1) history.back();
    else
      void navigate({
        to: ".",
        search: ((before: object) => ({ ...before, settings: "", row: undefined })) as never,
        replace: true,
      });
  };

  // Holds the view of the previous render, for the effect to compare with the current one.
  const shown = useRef({ list, pageId: page.id });
  useEffect(() => {
    const before = shown.current;
    shown.current = { list, pageId: page.id };
    // Also true on the first run, so opening the settings doesn't move the focus, and neither does
    // a change of page alone.
    if (before.list === list) return;
    // Uses the page that was left, not `page.id`, which may already be another one once the list
    // shows.
    if (list) nav.current?.querySelector<HTMLElement>(`[data-page="${before.pageId}"]`)?.focus();
    else backButton.current?.focus();
  }, [list, page.id]);

  return (
    <div className="flex h-full flex-col pt-[env(safe-area-inset-top)]">
      <header className="grid h-12 shrink-0 grid-cols-[1fr_auto_1fr] items-center border-b border-subtle px-2">
        {list ? (
          <span />
        ) : (
          <Button
            ref={backButton}
            variant="ghost"
            leadingIcon={ChevronLeft}
            className="justify-self-start pl-1.5"
            onClick={backToList}
          >
            Settings
          </Button>
        )}
        <h2 className="truncate font-semibold">{list ? "Settings" : page.label}</h2>
        <IconButton
          icon={X}
          label="Close"
          iconSize="md"
          size="md"
          tooltip="none"
          className="justify-self-end"
          onClick={onClose}
        />
      </header>
      {list ? (
        <SettingsNav
          ref={nav}
          admin={admin}
          onOpen={() => {
            // Read while the list is still the current step; after the move, the `+ 1` comparison
            // in `backToList` would no longer fit.
            listPosition.current = position();
          }}
          className="flex-1 px-3 pt-3 pb-8"
        />
      ) : (
        <div className="flex min-h-0 flex-1 flex-col pt-4">{children}</div>
      )}
    </div>
  );
}
