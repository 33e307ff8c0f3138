/*
 * Shows one file in a side panel, with a header of actions above its content. The file's name
 * decides how it is displayed: as an image, as rendered markdown or as text. An unavailable folder
 * replaces the content with a notice, so none of the components that read the file are mounted
 * then. The copy button reads the file through its own hook call, apart from the view below it.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { Download, FolderOpen, X } from "lucide-react";
import { fileViewKind } from "../../client/file-view-kind.ts";
import {
  downloadWorkspaceFile,
  isOnThisComputer,
  revealLabel,
  type WorkspaceFileName,
} from "../../client/workspace-files.ts";
import { useWorkspaceFile } from "../../client/workspace-queries.ts";
import { ArtifactSidePanel } from "../../conversation/artifacts/artifact-side-panel.tsx";
import { CopyButton } from "../../kit/copy-button.tsx";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { fileIcon } from "./file-icon.ts";
import { FileView } from "./file-view.tsx";
import { WorkspaceImagePreview } from "./workspace-image-preview.tsx";

interface Props {
  folder: WorkspaceSummary;
  file: WorkspaceFileName;
  onClose: () => void;
}

/** A file of the session's folder, beside the conversation. */
export function FilePreviewPanel({ folder, file, onClose }: Props) {
  // Judged from the name alone, before any content has arrived. A binary file that isn't taken for
  // an image goes to FileView, which has its own notice for it.
  const kind = fileViewKind(file.name);
  // Changes only the button's icon and label; either way the click calls downloadWorkspaceFile.
  const isHere = isOnThisComputer(folder);
  return (
    <ArtifactSidePanel label="File preview" className="w-1/2">
      <header className="flex h-[41px] shrink-0 items-center gap-1 border-b border-subtle pr-1.5 pl-3.5">
        <Icon icon={fileIcon(file.name)} className="mr-1 text-muted" />
        <h2 title={file.path} className="min-w-0 flex-1 truncate font-semibold">
          {file.path}
        </h2>
        {folder.available && kind !== "image" && (
          <CopyFileContents workspaceId={folder.id} path={file.path} />
        )}
        <IconButton
          icon={isHere ? FolderOpen : Download}
          label={isHere ? revealLabel : "Download"}
          onClick={() => void downloadWorkspaceFile(folder, file)}
        />
        <IconButton icon={X} label="Close preview" onClick={onClose} />
      </header>
      <div className="flex min-h-0 flex-1 flex-col overflow-auto">
        {!folder.available ? (
          <p className="m-auto p-6 text-muted">This folder’s computer is offline.</p>
        ) : kind === "image" ? (
          <WorkspaceImagePreview workspaceId={folder.id} file={file} />
        ) : (
          <FileView workspaceId={folder.id} path={file.path} markdown={kind === "markdown"} />
        )}
      </div>
    </ArtifactSidePanel>
  );
}

/** Nothing for files without text. */
function CopyFileContents({ workspaceId, path }: { workspaceId: string; path: string }) {
  // Asks for the same workspace and path as FileView, so a markdown file is copied as its source
  // text and not as rendered.
  const { data } = useWorkspaceFile(workspaceId, path);
  // The comparison with null, rather than a truth test, keeps the button for a file that is empty
  // but does have text.
  return data && data.content !== null && <CopyButton text={data.content} label="Copy contents" />;
}
