/*
 * Builds a chat's menu from the state of its session, so that one entry can stand for either of
 * two opposite actions. Pinning and moving between projects go straight to changeSession, while
 * renaming and leaving only ask the owner of the menu for a dialog. Guests in a co-op session get
 * no project entries.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import { Folder, FolderMinus, Pencil, Pin, PinOff } from "lucide-react";
import { useProjects } from "../client/project-queries.ts";
import { MenuItem, MenuSeparator } from "../kit/menu.tsx";
import { Submenu } from "../kit/submenu.tsx";
import { isCoopGuest } from "./coop-badge.ts";
import { leaveEntry } from "./leave-entry.ts";
import { changeSession } from "./session-changes.ts";
import type { SessionDialog } from "./session-dialogs.tsx";

export interface ChatMenuProps {
  session: SessionSummary;
  ask: (dialog: SessionDialog) => void;
}

/** The entries of a chat's menu. */
export function ChatMenu({ session, ask }: ChatMenuProps) {
  // Empty until the projects are loaded, which hides the submenu instead of opening it without
  // entries.
  const { data: projects = [] } = useProjects();
  const isPinned = session.pinnedAt !== null;
  // Label, icon and dialog come as one: Delete for the person's own session, Leave for a guest,
  // and Remove from sidebar once the co-op has ended.
  const leave = leaveEntry(session);
  return (
    <>
      <MenuItem
        icon={isPinned ? PinOff : Pin}
        onClick={() => changeSession(session, { pinned: !isPinned })}
      >
        {isPinned ? "Unpin" : "Pin"}
      </MenuItem>
      <MenuItem icon={Pencil} onClick={() => ask("rename")}>
        Rename
      </MenuItem>
      {!isCoopGuest(session) && projects.length > 0 && (
        <Submenu icon={Folder} label="Add to project">
          {projects.map(({ id, name }) => (
            <MenuItem
              key={id}
              disabled={id === session.projectId}
              onClick={() => changeSession(session, { projectId: id })}
            >
              {name}
            </MenuItem>
          ))}
        </Submenu>
      )}
      {!isCoopGuest(session) && session.projectId && (
        <MenuItem icon={FolderMinus} onClick={() => changeSession(session, { projectId: null })}>
          Remove from project
        </MenuItem>
      )}
      <MenuSeparator />
      <MenuItem icon={leave.icon} danger onClick={() => ask(leave.dialog)}>
        {leave.label}
      </MenuItem>
    </>
  );
}
