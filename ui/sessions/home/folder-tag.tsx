import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { Folder, ListTodo, X } from "lucide-react";
import { workspaceLabel } from "../../client/workspace-label.ts";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";

export interface FolderTagProps {
  folder: WorkspaceSummary;
  /** Chats and tasks are one: a folder makes no other kind of session. */
  unified: boolean;
  onRemove: () => void;
}

/** Where the first message will set to work. */
export function FolderTag({ folder, unified, onRemove }: FolderTagProps) {
  return (
    <span className="flex h-7 min-w-0 items-center gap-1.5 rounded-md bg-fill-ghost-hover pl-2 text-secondary text-sm">
      <Icon icon={unified ? Folder : ListTodo} />
      <span className="truncate">
        {unified ? "In " : "Cowork in "}
        {workspaceLabel(folder)}
      </span>
      <IconButton size="xs" icon={X} label="Remove folder" onClick={onRemove} />
    </span>
  );
}
