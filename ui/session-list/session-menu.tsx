/*
 * Chooses a row's menu by the session's mode: chats get `ChatMenu`, other modes the folder
 * session's menu. Entries that need a dialog report its kind through `ask`, so the dialog belongs
 * to whoever draws the row and not to the menu.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import type { ComponentProps } from "react";
import { useGroups } from "../client/session-queries.ts";
import { useWorkspaces } from "../client/workspace-queries.ts";
import { MenuContent, MenuRoot } from "../kit/menu.tsx";
import { ChatMenu } from "./chat-menu.tsx";
import { SessionContextMenu } from "./session-context-menu.tsx";
import type { SessionDialog } from "./session-dialogs.tsx";

export interface SessionMenuProps
  extends Pick<ComponentProps<typeof MenuContent>, "anchor" | "finalFocus"> {
  session: SessionSummary;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  ask: (dialog: SessionDialog) => void;
}

/** A row's menu. It is only there once it was opened: lists have hundreds of rows. */
export function SessionMenu({ open, onOpenChange, ...menu }: SessionMenuProps) {
  // `menu` stays whole for the folder branch, which needs `session` and `ask` too; the chat branch
  // passes the popup only what is left over.
  const { session, ask, ...popup } = menu;
  return (
    <MenuRoot open={open} onOpenChange={onOpenChange}>
      {session.mode === "chat" ? (
        <MenuContent {...popup}>
          <ChatMenu session={session} ask={ask} />
        </MenuContent>
      ) : (
        <FolderSessionMenu {...menu} close={() => onOpenChange(false)} />
      )}
    </MenuRoot>
  );
}

/**
 * A component of its own, so that its two queries are used only when a folder session's menu is
 * drawn. Until the workspaces have arrived, or if none has the session's id, `workspace` is
 * undefined.
 */
function FolderSessionMenu({
  session,
  ask,
  ...rest
}: Omit<SessionMenuProps, "open" | "onOpenChange"> & { close: () => void }) {
  const { data: workspaces } = useWorkspaces();
  const { data: groups = [] } = useGroups();
  return (
    <SessionContextMenu
      {...rest}
      session={session}
      workspace={workspaces?.find(({ id }) => id === session.workspaceId)}
      groups={groups}
      onRename={() => ask("rename")}
      onDelete={() => ask("delete")}
      onNewGroup={() => ask("group")}
      onLeave={() => ask("leave")}
    />
  );
}
