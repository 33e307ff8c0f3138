/*
 * Lists the folders to which a session could go from the one it is in, as menu items. Scratch
 * folders and the current one are left out, and the rest must match in kind, host and device.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { byLastUsed } from "../../client/by-last-used.ts";
import { workspaceLabel } from "../../client/workspace-label.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";
import { WorkspaceKindBadge } from "../../composer/workspaces/workspace-badges.tsx";
import { MenuItem } from "../../kit/menu.tsx";

export interface OtherFoldersProps {
  beside: WorkspaceSummary;
  canAdd: boolean;
  onChoose: (folder: WorkspaceSummary) => void;
}

/** The other folders of the same computer, the one that was used last first. */
export function OtherFolders({ beside, canAdd, onChoose }: OtherFoldersProps) {
  // Until the folders have loaded the list is empty, so the item for "none" shows in the meantime
  // too.
  const { data: all = [] } = useWorkspaces();
  const { id, kind, host, deviceId } = beside;
  const others = all.filter(
    (one) =>
      one.id !== id &&
      !one.scratch &&
      one.kind === kind &&
      one.host === host &&
      one.deviceId === deviceId,
  );
  // The hint is given only where there is no action for adding a folder.
  if (others.length === 0) {
    return (
      <MenuItem disabled description={!canAdd && "Folders on this computer show here"}>
        No other folders here
      </MenuItem>
    );
  }
  // Folders that aren't available stay in the list, disabled and with the reason, rather than
  // disappearing.
  return byLastUsed(others).map((folder) => (
    <MenuItem
      key={folder.id}
      disabled={!folder.available}
      description={!folder.available && "Its computer is offline"}
      title={folder.kind === "ssh" ? workspaceLabel(folder) : folder.root}
      onClick={() => onChoose(folder)}
    >
      {workspaceLabel(folder)} <WorkspaceKindBadge kind={folder.kind} />
    </MenuItem>
  ));
}
