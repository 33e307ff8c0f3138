/*
 * Renders one directory's entries and mounts itself again for each expanded folder inside it.
 * Every level reads its own listing through useWorkspaceFiles, so a closed folder causes no read
 * from here. Which folders are open is decided by the caller, whose set and toggle callback are
 * passed down unchanged through all levels.
 */
import { Folder, FolderOpen } from "lucide-react";
import { useWorkspaceFiles } from "../../client/workspace-queries.ts";
import { DisclosureChevron } from "../../kit/disclosure-chevron.tsx";
import { Icon } from "../../kit/icon.tsx";
import { PaneError, PaneLoading } from "../pane-note.tsx";
import { fileIcon } from "./file-icon.ts";
import { FileRow } from "./file-row.tsx";
import { useFiles } from "./files-context.ts";

export interface FileTreeProps {
  dir?: string;
  depth?: number;
  /**
   * Holds folder paths from all depths, not just this directory's. Nothing here changes it.
   */
  expanded: ReadonlySet<string>;
  onToggle: (path: string) => void;
}

/** A folder's files; those of its folders are read once somebody looks into them. */
export function FileTree({ dir = "", depth = 0, expanded, onToggle }: FileTreeProps) {
  const { folder, active, open } = useFiles();
  const { data, error } = useWorkspaceFiles(folder.id, dir);
  if (error) return <PaneError error={error} />;
  if (!data) return <PaneLoading label="Loading files" />;
  // Only the root says that it is empty; an expanded subfolder without entries renders nothing
  // below its row.
  if (data.length === 0 && dir === "")
    return <p className="px-3 py-2 text-muted">This folder is empty.</p>;
  return data.map(({ path, name, kind }) => {
    // Any kind other than "dir" is treated as a file. The blank span in its row takes the place of
    // the chevron, to line names up with those of folders.
    if (kind !== "dir") {
      return (
        <FileRow
          key={path}
          path={path}
          depth={depth}
          current={path === active}
          onClick={() => open(path)}
        >
          <span className="w-4 shrink-0" />
          <Icon icon={fileIcon(name)} className="text-muted" />
          <span className="truncate">{name}</span>
        </FileRow>
      );
    }
    // Closing a folder unmounts its subtree. Nested paths still in the set are open again when it
    // is reopened.
    const isOpen = expanded.has(path);
    return (
      <div key={path}>
        <FileRow
          path={path}
          isFolder
          depth={depth}
          expanded={isOpen}
          onClick={() => onToggle(path)}
        >
          <DisclosureChevron open={isOpen} />
          <Icon icon={isOpen ? FolderOpen : Folder} className="text-muted" />
          <span className="truncate">{name}</span>
        </FileRow>
        {isOpen && (
          <FileTree dir={path} depth={depth + 1} expanded={expanded} onToggle={onToggle} />
        )}
      </div>
    );
  });
}
