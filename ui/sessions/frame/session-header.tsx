/*
 * Builds the top bar of a session: the title, the page's own controls, the coop button and, in a
 * split view, a close button. A guest gets a plain heading with the host's name, and everyone else
 * gets a title that opens a menu. That menu changes the session through server calls and opens the
 * dialogs for renaming and deleting. Nothing is updated locally: labels change when a new session
 * summary arrives.
 */
import { useNavigate } from "@tanstack/react-router";
import type { SessionSummary } from "@velmora/protocol/domain";
import { ChevronDown, X } from "lucide-react";
import { type ReactNode, useState } from "react";
import { isLocalMode } from "../../client/auth-flags.ts";
import { usePrefs } from "../../client/prefs-queries.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { sessionNoun, sessionTitle } from "../../client/session-names.ts";
import { useSplitCell } from "../../client/split-cell.ts";
import { tabHomeRoutes } from "../../client/tab-routes.ts";
import { toastError } from "../../client/toast-error.ts";
import { useCoop } from "../../conversation/coop/coop-context.ts";
import { RenameSessionDialog } from "../../conversation/rename-session-dialog.tsx";
import { CoopButton } from "../../coop/coop-button.tsx";
import { Button } from "../../kit/button.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { MenuContent, MenuItem, MenuRoot, MenuSeparator, MenuTrigger } from "../../kit/menu.tsx";
import { PageHeader } from "../../kit/page-header.tsx";

export interface SessionHeaderProps {
  session: SessionSummary | null;
  /** The page's own chips and buttons, after the title. */
  children?: ReactNode;
}

/**
 * The children render even while the session is null, so a page's own controls don't wait for it
 * to load; the title and the coop button do.
 */
export function SessionHeader({ session, children }: SessionHeaderProps) {
  const cell = useSplitCell();
  const coop = useCoop();
  // An unshared session has no guests, whatever isHost says, so its owner keeps the menu.
  const isGuest = coop.shared && !coop.isHost;
  return (
    <PageHeader>
      {session &&
        (isGuest ? (
          <h1 className="truncate px-2 font-semibold">
            {sessionTitle(session)}{" "}
            <span className="font-normal text-muted">· {coop.hostName}</span>
          </h1>
        ) : (
          <TitleMenu session={session} />
        ))}
      <div className="flex min-w-min flex-1 items-center gap-1">{children}</div>
      {session && <CoopButton session={session} />}
      {cell && <IconButton icon={X} label="Close split view" onClick={cell.close} />}
    </PageHeader>
  );
}

function TitleMenu({ session }: { session: SessionSummary }) {
  const { prefs } = usePrefs();
  const navigate = useNavigate();
  // One value for both dialogs, so at most one is open. Either dialog's open change sets it to
  // null, since the dialogs are opened from the menu alone.
  const [dialog, setDialog] = useState<"rename" | "delete" | null>(null);
  // A null pinnedAt means not pinned. The menu derives both the label and the value it sends from
  // that, so Pin sends true and Unpin sends false.
  const { id, pinnedAt } = session;
  const title = sessionTitle(session);
  // Only an explicit false turns this off; a session without the field counts as on.
  const isRemote = session.remoteControl !== false;
  // Preferences that are still loading count as allowed. When the account forbids it, the menu
  // item is disabled and says so, whatever the session's own setting is.
  const isRemoteAllowed = prefs?.remoteControl !== false;

  // Sends the opposite of what is shown: from On it sends false. A failure shows a toast and the
  // label stays as it was.
  const setRemote = () =>
    rpcClient.call("sessions.update", { id, remoteControl: !isRemote }).catch(toastError);
  const remove = async () => {
    // Deleting comes first. If it fails, the error goes on to the confirm dialog, which called
    // this, and the person stays on the page.
    await rpcClient.call("sessions.delete", { id });
    // The session's page has nothing left to show, so this leads to the home of the tab that fits
    // its mode.
    await navigate({ to: tabHomeRoutes[session.mode] });
  };

  // The dialogs are siblings of the menu and not children of its content, so they don't depend on
  // the menu staying open. In local mode the item for remote control is left out altogether.
  return (
    <>
      <MenuRoot>
        <MenuTrigger
          render={
            <Button
              variant="ghost"
              size="sm"
              trailingIcon={ChevronDown}
              className="min-w-0 shrink font-semibold"
            />
          }
        >
          <span className="truncate">{title}</span>
        </MenuTrigger>
        <MenuContent>
          <MenuItem
            onClick={() =>
              // The list shows soon enough whether it worked.
              rpcClient.call("sessions.update", { id, pinned: pinnedAt === null }).catch(() => {})
            }
          >
            {pinnedAt === null ? "Pin" : "Unpin"}
          </MenuItem>
          <MenuItem onClick={() => setDialog("rename")}>Rename</MenuItem>
          {!isLocalMode() && (
            <MenuItem disabled={!isRemoteAllowed} onClick={setRemote}>
              {isRemoteAllowed
                ? `Remote control: ${isRemote ? "On" : "Off"}`
                : "Remote control disabled in account"}
            </MenuItem>
          )}
          <MenuSeparator />
          <MenuItem danger onClick={() => setDialog("delete")}>
            Delete
          </MenuItem>
        </MenuContent>
      </MenuRoot>
      <RenameSessionDialog
        session={session}
        open={dialog === "rename"}
        onOpenChange={() => setDialog(null)}
      />
      <ConfirmDialog
        open={dialog === "delete"}
        onOpenChange={() => setDialog(null)}
        title={`Delete ${sessionNoun(session)}?`}
        description={`“${title}” and its artifacts will be deleted. This can’t be undone.`}
        onConfirm={remove}
      />
    </>
  );
}
