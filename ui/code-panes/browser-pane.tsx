/*
 * Draws a row of tabs, an address field with Back and Reload, and one section for each tab. The
 * tabs' state lives in `useBrowserTabs`: typing changes the active tab's `url`, submitting turns
 * that text into an address and sends the tab there, and each mounted BrowserWebview reports back
 * through `tabs.register` and `tabs.changeTab`. The sections of the other tabs are hidden by CSS
 * and stay mounted, because a BrowserWebview closes its page when it unmounts.
 */
import { ArrowLeft, Globe, Plus, RotateCw, X } from "lucide-react";
import { useEffect, useRef } from "react";
import { openExternal } from "../client/open-external.ts";
import { classNames } from "../kit/class-names.ts";
import { EmptyState } from "../kit/empty-state.tsx";
import { Icon } from "../kit/icon.tsx";
import { IconButton } from "../kit/icon-button.tsx";
import { MenuItem } from "../kit/menu.tsx";
import { TextInput } from "../kit/text-input.tsx";
import { BrowserWebview } from "./browser/browser-webview.tsx";
import { filesSchemePrefix, normalizeAddress } from "./browser/normalize-address.ts";
import { useBrowserTabs } from "./browser/use-browser-tabs.ts";
import { PaneFrame } from "./dock/pane-frame.tsx";
import type { PaneContentProps } from "./pane-files.ts";

/** Web pages beside the conversation, in a browser that shares nothing with the app. */
export default function BrowserPane({ frame, browserPages }: PaneContentProps) {
  const tabs = useBrowserTabs(browserPages, frame.close);
  // A tab may have no entry in `guests`, as while its page is still being created, hence the
  // optional calls at Back and Reload.
  const { list, active, guests } = tabs;
  const field = useRef<HTMLInputElement>(null);
  // A ref and not state, as changing it needn't draw the pane again.
  const isFirst = useRef(true);

  // Holds the id and not just a flag, so that going from one blank tab to another changes the
  // value and runs the effect again. A tab with a page gives null.
  const blankTab = active.page === null ? active.id : null;
  useEffect(() => {
    // The pane's own first tab leaves the focus where the person works.
    if (blankTab !== null && !isFirst.current) requestAnimationFrame(() => field.current?.focus());
    // Cleared on the first run even if that tab has a page, so that a blank tab opened later does
    // take the focus.
    isFirst.current = false;
  }, [blankTab]);

  const submit = () => {
    const address = normalizeAddress(active.url);
    if (address) tabs.go(active.id, address);
    else tabs.changeTab(active.id, { error: "Enter a web address, such as localhost:3000." });
  };
  // Where the page is now; `url` may hold a half-typed text.
  const { location } = active;
  // Null for a blank tab and for pages under `filesSchemePrefix`, which disables "Open in your
  // browser" for both.
  const outside = location?.startsWith(filesSchemePrefix) ? null : location;
  // An error stands above the page and not in its place, so the BrowserWebview stays mounted and a
  // mistyped address doesn't cost the person the open page.
  return (
    <PaneFrame
      frame={frame}
      title="Browser"
      start={
        <>
          <nav aria-label="Browser tabs" className="flex min-w-0 gap-0.5 overflow-x-auto text-sm">
            {list.map(({ id, title, favicon }) => (
              <span
                key={id}
                className={classNames(
                  "flex min-w-0 shrink-0 items-center rounded-sm",
                  id === active.id && "bg-fill-ghost-hover",
                )}
              >
                <button
                  type="button"
                  title={title}
                  aria-current={id === active.id || undefined}
                  onClick={() => tabs.activate(id)}
                  className="flex h-6 max-w-36 items-center gap-1.5 px-2"
                >
                  {favicon ? (
                    <img src={favicon} alt="" className="size-3.5 shrink-0" />
                  ) : (
                    <Icon icon={Globe} className="shrink-0 text-muted" />
                  )}
                  <span className="truncate">{title}</span>
                </button>
                {id === active.id && (
                  <IconButton
                    size="xs"
                    icon={X}
                    label={`Close ${title}`}
                    onClick={() => tabs.close(id)}
                  />
                )}
              </span>
            ))}
          </nav>
          <IconButton size="xs" icon={Plus} label="New tab" onClick={() => tabs.open()} />
        </>
      }
      menu={
        <>
          <MenuItem onClick={() => tabs.open()}>New tab</MenuItem>
          <MenuItem disabled={!outside} onClick={() => outside && openExternal(outside)}>
            Open in your browser
          </MenuItem>
        </>
      }
    >
      <form
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load the app's own document
          // anew.
          event.preventDefault();
          submit();
        }}
        className="flex shrink-0 items-center gap-1 border-b border-subtle p-1.5"
      >
        <IconButton
          size="sm"
          icon={ArrowLeft}
          label="Back"
          disabled={!active.canGoBack}
          onClick={() => guests.get(active.id)?.goBack()}
        />
        <IconButton
          size="sm"
          icon={RotateCw}
          label="Reload"
          disabled={active.page === null}
          onClick={() => guests.get(active.id)?.reload()}
        />
        <TextInput
          ref={field}
          aria-label="Address"
          placeholder="localhost:3000"
          maxLength={2048}
          spellCheck={false}
          autoComplete="off"
          value={active.url}
          onChange={(event) => tabs.changeTab(active.id, { url: event.target.value })}
          onFocus={(event) => event.target.select()}
          className="flex-1"
        />
      </form>
      {list.map(({ id, title, page, error, loading }) => (
        <section
          key={id}
          aria-label={title}
          aria-busy={loading}
          className={classNames("min-h-0 flex-1 flex-col", id === active.id ? "flex" : "hidden")}
        >
          {error && (
            <p role="alert" className="border-b border-subtle px-3 py-2 text-danger text-sm">
              {error}
            </p>
          )}
          {page === null ? (
            <EmptyState
              className="m-auto"
              icon={Globe}
              title="Open a page beside the conversation"
              description="Type an address above: a local dev server such as localhost:3000, or documentation."
            />
          ) : (
            <div className="min-h-0 flex-1">
              <BrowserWebview
                id={id}
                address={page}
                title={title}
                onGuest={tabs.register}
                onChange={tabs.changeTab}
              />
            </div>
          )}
        </section>
      ))}
    </PaneFrame>
  );
}
