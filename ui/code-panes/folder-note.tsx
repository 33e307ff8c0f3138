import type { WorkspaceSummary } from "@velmora/protocol/workspaces";

/** Why a pane that needs the session's folder has nothing to show. */
export function FolderNote({ folder }: { folder: WorkspaceSummary | undefined }) {
  return (
    <p className="m-auto p-6 text-center text-muted">
      {folder ? "This folder’s computer is offline." : "This session has no folder."}
    </p>
  );
}
