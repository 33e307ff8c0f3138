/*
 * Fills the shared session header for a Code session: the folder's chip, the git branch, a count
 * of changed files and then the page's own buttons.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { GitBranch } from "lucide-react";
import type { ReactNode } from "react";
import { useGitStatus } from "../../client/workspace-queries.ts";
import { Icon } from "../../kit/icon.tsx";
import { FolderChip } from "../folder/folder-chip.tsx";
import { SessionHeader } from "../frame/session-header.tsx";
import type { SessionPage } from "../frame/use-session-page.ts";

export interface CodeSessionHeaderProps {
  session: SessionPage["session"];
  folder: WorkspaceSummary | undefined;
  /**
   * Called by the "changed" button, which is there only when git lists at least one file.
   */
  onShowChanges: () => void;
  /** The page's buttons. */
  children: ReactNode;
}

export function CodeSessionHeader(props: CodeSessionHeaderProps) {
  const { session, folder, onShowChanges, children } = props;
  // The id is passed only while the folder is available. Until a status arrives `git` is
  // undefined, so the branch and the count stay hidden, while the chip needs only the folder
  // itself.
  const { data: git } = useGitStatus(folder?.available ? folder.id : undefined);
  return (
    <SessionHeader session={session}>
      <div className="flex w-0 flex-1 items-center gap-1 overflow-hidden whitespace-nowrap">
        {folder && <FolderChip folder={folder} session={session} />}
        {git?.branch && (
          <span className="flex min-w-0 items-center gap-1 px-1 font-mono text-secondary text-xs">
            <Icon icon={GitBranch} className="size-3.5" />
            <span className="truncate">{git.branch}</span>
          </span>
        )}
        {git && git.files.length > 0 && (
          <button
            type="button"
            onClick={onShowChanges}
            className="rounded-sm px-1.5 text-secondary text-sm hover:bg-fill-ghost-hover"
          >
            {git.files.length} changed
          </button>
        )}
      </div>
      {children}
    </SessionHeader>
  );
}
