/*
 * Shows a move between folders as one line, with short names in the text and both full root paths
 * in the title.
 */
import type { Notice } from "@velmora/protocol/messages";
import { FolderInput } from "lucide-react";
import { workspaceLabel } from "../../client/workspace-label.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";
import { NoticeLine } from "./notice-line.tsx";

type MovedNotice = Extract<Notice, { kind: "moved" }>;

/** The conversation works in another folder from here on. */
export function FolderMovedNotice({ notice: { from, to } }: { notice: MovedNotice }) {
  const workspaces = useWorkspaces().data;
  const label = ({ workspaceId, root }: MovedNotice["from"]) => {
    const folder = workspaces?.find(({ id }) => id === workspaceId);
    // Falls back to the last part of the path while the list has not loaded or lacks the folder:
    // "/home/site" gives "site", and "/" splits into empty parts and stays "/".
    return folder ? workspaceLabel(folder) : root.split(/[/\\]/).at(-1) || root;
  };
  return (
    <NoticeLine icon={FolderInput} title={`${from.root} → ${to.root}`}>
      <span className="truncate">
        Moved from {label(from)} to <span className="text-secondary">{label(to)}</span>
      </span>
    </NoticeLine>
  );
}
