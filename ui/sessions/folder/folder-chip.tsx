/*
 * Shows a session's folder by icon and label, followed by its kind and any warnings. The same
 * content is either wrapped in the menu that moves the session or set in a plain span, depending
 * on whether a move is offered.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { Folder, FolderX } from "lucide-react";
import { workspaceLabel } from "../../client/workspace-label.ts";
import {
  WorkspaceKindBadge,
  WorkspaceWarnings,
} from "../../composer/workspaces/workspace-badges.tsx";
import { Icon } from "../../kit/icon.tsx";
import { MoveSessionMenu } from "./move-session-menu.tsx";

export interface FolderChipProps {
  folder: WorkspaceSummary;
  /**
   * Null gives the plain span, as there is nothing to move.
   */
  session: SessionSummary | null;
}

/** The folder in which a session works, with the way to another one. */
export function FolderChip({ folder, session }: FolderChipProps) {
  const content = (
    <>
      <Icon icon={folder.scratch ? FolderX : Folder} className="size-3.5" />
      <span className="truncate">{workspaceLabel(folder)}</span>
    </>
  );
  // The menu needs a session that isn't temporary and a folder that isn't a codespace. In the
  // plain form the root path is the title, except for a scratch folder, which gets none.
  return (
    <span className="flex min-w-0 items-center gap-1.5 text-secondary text-sm">
      {session && !session.temporary && folder.kind !== "codespace" ? (
        <MoveSessionMenu session={session} folder={folder}>
          {content}
        </MoveSessionMenu>
      ) : (
        <span
          title={folder.scratch ? undefined : folder.root}
          className="flex min-w-0 items-center gap-1.5 rounded-sm px-1.5 py-0.5"
        >
          {content}
        </span>
      )}
      <WorkspaceKindBadge kind={folder.kind} />
      <WorkspaceWarnings {...folder} />
    </span>
  );
}
