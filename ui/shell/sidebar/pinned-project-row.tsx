/*
 * One pinned project in the sidebar: a link to its page with an options menu laid beside it. The
 * menu is a sibling of the link, not inside it, so a click on the options doesn't navigate.
 * Unpinning goes to the server, and the row stays until its parent stops rendering it.
 */
import { Link, useLocation } from "@tanstack/react-router";
import type { Project } from "@velmora/protocol/workspaces";
import { PinOff } from "lucide-react";
import { useState } from "react";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { Icon } from "../../kit/icon.tsx";
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from "../../kit/menu.tsx";
import { RowLead } from "../../session-list/row-lead.tsx";
import { RowOptionsButton } from "../../session-list/row-options-button.tsx";
import { sidebarRowClass } from "../../session-list/sidebar-row-class.ts";
import { ProjectIcon } from "./nav-icons.ts";

export function PinnedProjectRow({ project: { id, name } }: { project: Project }) {
  // Held here because the wrapper needs it too, for its `data-menu` attribute, which is left out
  // while the menu is closed.
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  // Only the project's own page counts: `/projects/7` marks project 7, a path below it doesn't.
  const isCurrent = useLocation({ select: ({ pathname }) => pathname === `/projects/${id}` });
  // A failure ends in a toast, so the promise can be dropped by the click handler.
  const unpin = () => rpcClient.call("projects.update", { id, pinned: false }).catch(toastError);
  return (
    <div className="group/row relative" data-menu={isMenuOpen || undefined}>
      <Link
        to="/projects/$projectId"
        params={{ projectId: id } as never}
        aria-current={isCurrent ? "page" : undefined}
        className={sidebarRowClass(isCurrent, "group-hover/row:pr-9")}
      >
        <RowLead>
          <Icon icon={ProjectIcon} label="Project" />
        </RowLead>
        <span className="truncate">{name}</span>
      </Link>
      <MenuRoot open={isMenuOpen} onOpenChange={setIsMenuOpen}>
        <MenuTrigger render={<RowOptionsButton label={`Options for ${name}`} />} />
        <MenuContent>
          <MenuItem icon={PinOff} onClick={() => void unpin()}>
            Unpin
          </MenuItem>
        </MenuContent>
      </MenuRoot>
    </div>
  );
}
