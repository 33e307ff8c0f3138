/*
 * Offers the groups that a session can move to, in a submenu that also takes digit keys. Clicks
 * and digits end in the same `move`, which sets the session's group id; null takes it out of its
 * group.
 */
import type { SessionGroup, SessionSummary } from "@velmora/protocol/domain";
import { Check, FolderInput } from "lucide-react";
import { Icon } from "../kit/icon.tsx";
import { MenuItem, MenuSeparator } from "../kit/menu.tsx";
import { Submenu } from "../kit/submenu.tsx";
import { MENU_DIGITS, runMenuKey } from "./menu-keys.ts";
import { changeSession } from "./session-changes.ts";

export interface MoveToGroupMenuProps {
  session: SessionSummary;
  groups: readonly SessionGroup[];
  onNewGroup: () => void;
  /**
   * Used for digit keys, which bypass the menu items; runMenuKey calls it just before the move.
   */
  close: () => void;
}

export function MoveToGroupMenu({ session, groups, onNewGroup, close }: MoveToGroupMenuProps) {
  const move = (groupId: string | null) => changeSession(session, { groupId });
  // Pairs digits with groups by position. Two groups give entries for 1 and 2 only, so runMenuKey
  // lets a 3 pass, and a tenth group can only be clicked.
  const digits = MENU_DIGITS.flatMap((digit, index) => {
    const group = groups[index];
    return group ? [[digit, () => move(group.id)] as const] : [];
  });
  return (
    <Submenu
      icon={FolderInput}
      label="Move to group"
      onKeyDown={(event) => runMenuKey(event, Object.fromEntries(digits), close)}
    >
      {groups.map(({ id, name }, index) => (
        <MenuItem
          key={id}
          shortcut={
            <span className="flex items-center gap-1.5">
              {id === session.groupId && <Icon icon={Check} label="In this group" />}
              {MENU_DIGITS[index]}
            </span>
          }
          onClick={() => move(id)}
        >
          {name}
        </MenuItem>
      ))}
      {groups.length > 0 && <MenuSeparator />}
      <MenuItem disabled={!session.groupId} onClick={() => move(null)}>
        Ungrouped
      </MenuItem>
      <MenuItem onClick={onNewGroup}>New group…</MenuItem>
    </Submenu>
  );
}
