/*
 * Shows the open files as a row of tabs with the active file's content beneath. The tab state
 * belongs to the caller: each click computes a complete new state and hands it to onFiles, and
 * nothing changes until that comes back as a prop. Closing a tab leaves the choice of the next
 * active one to withoutOpenFile.
 */
import { X } from "lucide-react";
import { useWorkspaceFile } from "../../client/workspace-queries.ts";
import { classNames } from "../../kit/class-names.ts";
import { CopyButton } from "../../kit/copy-button.tsx";
import { EmptyState } from "../../kit/empty-state.tsx";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { fileIcon } from "./file-icon.ts";
import { FileView } from "./file-view.tsx";
import { type OpenFilesState, withoutOpenFile } from "./open-files.ts";

export interface OpenFilesProps {
  workspaceId: string;
  files: OpenFilesState;
  onFiles: (files: OpenFilesState) => void;
}

/**
 * "src/app/main.ts" gives "main.ts". The tab's title keeps the full path, which tells files of the
 * same name apart.
 */
const baseName = (path: string) => path.split("/").at(-1) ?? path;

export function OpenFiles({ workspaceId, files, onFiles }: OpenFilesProps) {
  const { paths, active, line } = files;
  // A null active means there is no file to show, so neither tabs nor content are rendered.
  if (active === null) {
    return (
      <EmptyState
        className="m-auto"
        title="Open files appear here"
        description="Pick a file in the tree, or click a file path in the conversation."
      />
    );
  }
  // Selecting a tab sends a state without a line, so an earlier jump target isn't applied to the
  // newly chosen file. Closing a tab in the background keeps both the active file and its line.
  return (
    <div className="flex min-h-0 min-w-0 flex-1 flex-col">
      <nav
        aria-label="Open files"
        className="flex shrink-0 overflow-x-auto border-b border-subtle text-sm"
      >
        {paths.map((path) => (
          <div
            key={path}
            className={classNames(
              "flex shrink-0 items-center border-r border-subtle pr-1",
              path === active && "bg-fill-ghost-hover",
            )}
          >
            <button
              type="button"
              title={path}
              aria-current={path === active || undefined}
              onClick={() => onFiles({ paths, active: path })}
              className="flex h-7.5 items-center gap-1.5 pl-2.5"
            >
              <Icon icon={fileIcon(baseName(path))} className="text-muted" />
              {baseName(path)}
            </button>
            <IconButton
              size="xs"
              icon={X}
              label={`Close ${baseName(path)}`}
              onClick={() => onFiles(withoutOpenFile(files, path))}
            />
          </div>
        ))}
      </nav>
      <OpenFile key={active} workspaceId={workspaceId} path={active} line={line} />
    </div>
  );
}

interface OpenFileProps {
  workspaceId: string;
  path: string;
  /**
   * Belongs to the active file only; undefined means no particular place to scroll to.
   */
  line: number | undefined;
}

/**
 * Keyed by path in OpenFiles, so switching tabs mounts a new instance instead of reusing one.
 * Scroll position and other local state therefore don't carry over from one file to the next.
 */
function OpenFile({ workspaceId, path, line }: OpenFileProps) {
  // The loose != null test below covers both undefined data while loading and the null content of
  // a binary file.
  const { data } = useWorkspaceFile(workspaceId, path);
  return (
    <section aria-label={path} className="flex min-h-0 flex-1 flex-col">
      <header className="flex h-8 shrink-0 items-center gap-2 px-3 text-muted text-xs">
        <span className="min-w-0 flex-1 truncate font-mono">{path}</span>
        {data?.content != null && <CopyButton text={data.content} label="Copy contents" />}
      </header>
      <FileView workspaceId={workspaceId} path={path} line={line} />
    </section>
  );
}
