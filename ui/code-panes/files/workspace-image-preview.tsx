/*
 * Loads an image's bytes and shows it scaled down to fit the pane, in its own proportions.
 */
import type { WorkspaceFileName } from "../../client/workspace-files.ts";
import { useWorkspaceFileBytes } from "../../client/workspace-queries.ts";
import { PaneError, PaneLoading } from "../pane-note.tsx";

interface Props {
  workspaceId: string;
  file: WorkspaceFileName;
}

export function WorkspaceImagePreview({ workspaceId, file }: Props) {
  // The bytes arrive as base64 with their MIME type and go straight into a data URL, so the img
  // element needs no address to fetch from.
  const { data, error } = useWorkspaceFileBytes(workspaceId, file.path);
  if (error) return <PaneError error={error} />;
  if (!data) return <PaneLoading label="Loading image" />;
  return (
    <div className="grid min-h-0 flex-1 place-items-center bg-background p-6">
      <img
        src={`data:${data.mime};base64,${data.dataBase64}`}
        alt={file.name}
        className="max-h-full max-w-full object-contain"
      />
    </div>
  );
}
