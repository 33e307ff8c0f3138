/*
 * Draws one session as a link with an options button over its end, and owns the state of its menu
 * and dialog. A right click opens the menu at the pointer, the button opens it at itself. A choice
 * that needs a question comes back through `ask` and sets the dialog, which stands beside the menu
 * and so doesn't depend on it staying open.
 */
import { useRouter } from "@tanstack/react-router";
import type { SessionSummary } from "@velmora/protocol/domain";
import { type MouseEvent, type ReactNode, useRef, useState } from "react";
import { sessionTitle } from "../client/session-names.ts";
import { tabSessionRoutes } from "../client/tab-routes.ts";
import { formatRelativeTime } from "../client/time-format.ts";
import { Tooltip } from "../kit/tooltip.tsx";
import { coopBadge } from "./coop-badge.ts";
import { RowLead } from "./row-lead.tsx";
import { RowOptionsButton } from "./row-options-button.tsx";
import { SessionBadges } from "./session-badges.tsx";
import { type SessionDialog, SessionDialogs } from "./session-dialogs.tsx";
import { SessionMenu } from "./session-menu.tsx";
import { sidebarRowClass } from "./sidebar-row-class.ts";
import { useSplitActions } from "./split-view.ts";
import { useIsShown } from "./use-is-shown.ts";

export interface SessionRowProps {
  session: SessionSummary;
  lead: ReactNode;
  /** The lead tells how the session stands. */
  showsStatus?: boolean;
}

/** Where the menu opens: at the pointer, or at its button. */
type MenuAnchor = Element | { getBoundingClientRect: () => DOMRect };

/** A session in a list: a link to it, and a menu with what can be done with it. */
export function SessionRow({ session, lead, showsStatus = false }: SessionRowProps) {
  const { id, mode } = session;
  const router = useRouter();
  const { open: openInSplit } = useSplitActions();
  const isShown = useIsShown(id);
  const button = useRef<HTMLButtonElement>(null);
  // Undefined until the menu is first opened, which keeps it out of the tree. Closing only turns
  // `open` off and keeps the anchor, so the menu still knows its place while it closes.
  const [menu, setMenu] = useState<{ anchor: MenuAnchor | null; open: boolean }>();
  // Works like the menu's state: the kind outlives the closing, so the dialog doesn't lose its
  // content on the way out.
  const [dialog, setDialog] = useState<{ kind: SessionDialog; open: boolean }>();
  const isMenuOpen = menu?.open ?? false;
  const title = sessionTitle(session);
  // The hint is undefined for a session without a co-op badge. It is filtered out before joining,
  // so the tooltip then reads title and time with a single dot between them.
  const about = [title, coopBadge(session)?.hint, formatRelativeTime(session.updatedAt)];

  const follow = (event: MouseEvent) => {
    // The browser knows what the others mean: a new tab, a download.
    if (event.metaKey || event.ctrlKey || event.altKey || event.shiftKey) return;
    // This must come after the check for modifier keys: those clicks need the link's own `href`,
    // while a plain click is handled by the split view or the router.
    event.preventDefault();
    // A truthy answer means the split view has taken the session, and navigating as well would
    // open it twice. Other modes skip the split view.
    if (mode === "code" && openInSplit(id)) return;
    void router.navigate({ to: tabSessionRoutes[mode], params: { sessionId: id } as never });
  };
  const openMenuHere = (event: MouseEvent) => {
    // Keeps the browser's own context menu from opening on top of this one.
    event.preventDefault();
    // A rectangle without width or height, so the menu is placed against a point. It is made once
    // from the event, and every later measurement gives the same spot.
    const place = new DOMRect(event.clientX, event.clientY);
    setMenu({ anchor: { getBoundingClientRect: () => place }, open: true });
  };

  return (
    <div className="group/row relative" data-menu={isMenuOpen || undefined}>
      <Tooltip side="right" disabled={isMenuOpen} content={about.filter(Boolean).join(" · ")}>
        <a
          href={`#/${mode}/${id}`}
          aria-current={isShown ? "page" : undefined}
          onClick={follow}
          onContextMenu={openMenuHere}
          className={sidebarRowClass(
            isShown,
            "group-has-focus-visible/row:pr-9 group-hover/row:pr-9 group-data-menu/row:pr-9",
          )}
        >
          <RowLead>{lead}</RowLead>
          <span className="min-w-0 flex-1 truncate">{title}</span>
          <SessionBadges session={session} showsRunning={!showsStatus} />
        </a>
      </Tooltip>
      <RowOptionsButton
        ref={button}
        label={`Options for ${title}`}
        open={isMenuOpen}
        onClick={() => setMenu({ anchor: button.current, open: !isMenuOpen })}
      />
      {menu && (
        <SessionMenu
          session={session}
          open={menu.open}
          onOpenChange={(open) => setMenu({ ...menu, open })}
          anchor={menu.anchor}
          finalFocus={button}
          ask={(kind) => setDialog({ kind, open: true })}
        />
      )}
      {dialog && (
        <SessionDialogs
          session={session}
          dialog={dialog.kind}
          open={dialog.open}
          onOpenChange={(open) => setDialog({ ...dialog, open })}
        />
      )}
    </div>
  );
}
