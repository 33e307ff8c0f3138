/*
 * Shows a workspace folder as a tree or as search results, next to the files opened from it. The
 * text in the filter field decides which: parseFilesFilter splits it into a kind and a query, and
 * one of three lists is drawn. Lists get the folder and the actions for a file through
 * FilesContext; opening one builds a new set of open files and hands it to onFiles. Filter and
 * expanded folders live here, while the open files belong to the caller.
 */
import { Search } from "lucide-react";
import { useDeferredValue, useRef, useState } from "react";
import { queryClient } from "../client/query-client.ts";
import { queryKeys } from "../client/query-keys.ts";
import { IconButton } from "../kit/icon-button.tsx";
import { MenuItem } from "../kit/menu.tsx";
import { SearchField } from "../kit/search-field.tsx";
import { PaneFrame, PaneTitle } from "./dock/pane-frame.tsx";
import { FileContentResults } from "./files/file-content-results.tsx";
import { FileNameResults } from "./files/file-name-results.tsx";
import { FileTree } from "./files/file-tree.tsx";
import { FilesContext } from "./files/files-context.ts";
import { OpenFiles } from "./files/open-file-tabs.tsx";
import { parseFilesFilter, withOpenFile } from "./files/open-files.ts";
import { FolderNote } from "./folder-note.tsx";
import type { PaneContentProps } from "./pane-files.ts";

export default function FilesPane(props: PaneContentProps) {
  const { frame, folder, files, onFiles, mention, openTerminal, openInBrowser } = props;
  const [filter, setFilter] = useState("");
  // Kept here and not in the tree, which is unmounted while results are shown, so folders are
  // still expanded once the filter is cleared.
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const field = useRef<HTMLInputElement>(null);
  // The field follows each key at once, while the lists may lag behind on the deferred value and
  // so don't hold up typing.
  const { kind, query } = parseFilesFilter(useDeferredValue(filter));
  // Stands below the hooks, as React needs the same hooks on each render, also when the folder
  // comes or goes.
  if (!folder?.available) {
    return (
      <PaneFrame frame={frame} title="Files">
        <FolderNote folder={folder} />
      </PaneFrame>
    );
  }

  const searchInFiles = () => {
    // Turns what is typed into a text search: "foo" becomes "?foo" and an empty filter "?". A
    // second click adds no further mark.
    if (!filter.startsWith("?")) setFilter(`?${filter}`);
    field.current?.focus();
  };
  const toggle = (path: string) => {
    // Works on a copy, since React skips the update when it is given the same Set.
    const next = new Set(expanded);
    // Set.delete tells whether the path was there: if so it is now collapsed, otherwise it gets
    // added.
    if (!next.delete(path)) next.add(path);
    setExpanded(next);
  };
  return (
    <PaneFrame
      frame={frame}
      title="Files"
      start={
        <>
          <PaneTitle>Files</PaneTitle>
          <IconButton size="xs" icon={Search} label="Search in files" onClick={searchInFiles} />
        </>
      }
      menu={
        <>
          <MenuItem
            onClick={() =>
              queryClient.invalidateQueries({ queryKey: queryKeys.workspace(folder.id) })
            }
          >
            Refresh
          </MenuItem>
          <MenuItem disabled={expanded.size === 0} onClick={() => setExpanded(new Set())}>
            Collapse folders
          </MenuItem>
        </>
      }
    >
      <FilesContext
        value={{
          folder,
          active: files.active,
          // Goes through the caller's state, so the file appears once new files come back as a
          // prop.
          open: (path, line) => onFiles(withOpenFile(files, path, line)),
          attach: mention,
          openTerminal,
          openInBrowser,
        }}
      >
        <div className="@container flex min-h-0 flex-1 flex-col">
          <div className="flex min-h-0 flex-1 flex-col @min-[34rem]:flex-row">
            <div className="flex h-[45%] shrink-0 flex-col border-b border-subtle @min-[34rem]:h-auto @min-[34rem]:w-[min(40%,280px)] @min-[34rem]:border-r @min-[34rem]:border-b-0">
              <SearchField
                ref={field}
                aria-label="Filter files"
                placeholder="Filter, or ? to search in files"
                maxLength={201}
                value={filter}
                onChange={(event) => setFilter(event.target.value)}
                onKeyDown={(event) => {
                  // With an empty filter Escape passes through to whatever listens further out.
                  if (event.key !== "Escape" || !filter) return;
                  // Keeps the key that clears the filter from also reaching handlers around the
                  // pane.
                  event.stopPropagation();
                  event.preventDefault();
                  setFilter("");
                }}
                className="m-2 shrink-0"
              />
              <div className="min-h-0 flex-1 overflow-y-auto px-1.5 pb-2">
                {kind === "tree" && <FileTree expanded={expanded} onToggle={toggle} />}
                {kind === "names" && <FileNameResults query={query} />}
                {kind === "text" && <FileContentResults query={query} />}
              </div>
            </div>
            <OpenFiles workspaceId={folder.id} files={files} onFiles={onFiles} />
          </div>
        </div>
      </FilesContext>
    </PaneFrame>
  );
}
