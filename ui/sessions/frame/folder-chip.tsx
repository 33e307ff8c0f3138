/*
 * Shows a workspace's label with its kind and warnings. A scratch folder gets the crossed icon and
 * no tooltip, while others reveal their root path on hover.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { Folder, FolderX } from "lucide-react";
import { workspaceLabel } from "../../client/workspace-label.ts";
import {
  WorkspaceKindBadge,
  WorkspaceWarnings,
} from "../../composer/workspaces/workspace-badges.tsx";
import { Icon } from "../../kit/icon.tsx";

/** The folder in which a session works. */
export function FolderChip({ folder }: { folder: WorkspaceSummary }) {
  // The min-w-0 on both spans lets the label shrink and truncate; without it a long name would
  // push the badges out.
  return (
    <span className="flex min-w-0 items-center gap-1.5 text-secondary text-sm">
      <span
        title={folder.scratch ? undefined : folder.root}
        className="flex min-w-0 items-center gap-1.5 rounded-sm px-1.5 py-0.5"
      >
        <Icon icon={folder.scratch ? FolderX : Folder} className="size-3.5" />
        <span className="truncate">{workspaceLabel(folder)}</span>
      </span>
      <WorkspaceKindBadge kind={folder.kind} />
      <WorkspaceWarnings {...folder} />
    </span>
  );
}
