/*
 * Draws the breadcrumb of a project page, whose last part is a menu for pinning, editing and
 * deleting the project. The menu items for editing and deleting merely open a dialog; the deletion
 * itself waits for the confirmation. Server errors from pinning and deleting end up as toasts.
 */
import { Link, useNavigate } from "@tanstack/react-router";
import type { Project } from "@velmora/protocol/workspaces";
import { ChevronDown, Pencil, Pin, PinOff, Trash2 } from "lucide-react";
import { useState } from "react";
import { queryClient } from "../../client/query-client.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { updateProject } from "../../client/update-project.ts";
import { ProjectDialog } from "../../composer/projects/project-dialog.tsx";
import { Button } from "../../kit/button.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { MenuContent, MenuItem, MenuRoot, MenuSeparator, MenuTrigger } from "../../kit/menu.tsx";
import { PageHeader } from "../../kit/page-header.tsx";

/** Where the person is, and what can be done with the project as a whole. */
export function ProjectHeader({ project }: { project: Project | undefined }) {
  // While the project is undefined the link back to the list still works, and the menu is left out
  // because it needs a loaded project.
  return (
    <PageHeader>
      <nav
        aria-label="Breadcrumb"
        className="flex min-w-0 items-center gap-1.5 px-2 text-secondary"
      >
        <Link to="/projects" className="rounded-sm hover:text-primary">
          Projects
        </Link>
        <span aria-hidden className="text-muted">
          /
        </span>
        {project && <ProjectMenu project={project} />}
      </nav>
    </PageHeader>
  );
}

function ProjectMenu({ project }: { project: Project }) {
  const { id, name, pinnedAt } = project;
  const navigate = useNavigate();
  const [isEditing, setIsEditing] = useState(false);
  const [isDeleting, setIsDeleting] = useState(false);
  // The project stores a time or null, whereas the update takes a boolean, so pinning sends
  // `pinned: true` and unpinning `pinned: false`.
  const isPinned = pinnedAt !== null;

  // Nothing after the call runs unless the deletion succeeded: on failure the person stays on the
  // page and sees the error. The session key is a prefix, so it also marks longer keys that begin
  // with "sessions" as stale. Neither the refetch nor the navigation is awaited.
  const remove = async () => {
    try {
      await rpcClient.call("projects.delete", { id });
      // Its chats stand outside any project now.
      void queryClient.invalidateQueries({ queryKey: ["sessions"] });
      void navigate({ to: "/projects" });
    } catch (error) {
      toastError(error);
    }
  };

  // The dialogs sit beside the menu, not inside its content, so their being mounted doesn't depend
  // on the menu being open.
  return (
    <>
      <MenuRoot>
        <MenuTrigger
          render={
            <Button
              variant="ghost"
              size="sm"
              trailingIcon={ChevronDown}
              className="min-w-0 shrink text-primary"
            />
          }
        >
          <span className="truncate">{name}</span>
        </MenuTrigger>
        <MenuContent>
          <MenuItem
            icon={isPinned ? PinOff : Pin}
            onClick={() => updateProject(id, { pinned: !isPinned }).catch(toastError)}
          >
            {isPinned ? "Unpin" : "Pin"}
          </MenuItem>
          <MenuItem icon={Pencil} onClick={() => setIsEditing(true)}>
            Edit details
          </MenuItem>
          <MenuSeparator />
          <MenuItem icon={Trash2} danger onClick={() => setIsDeleting(true)}>
            Delete project
          </MenuItem>
        </MenuContent>
      </MenuRoot>
      <ProjectDialog project={project} open={isEditing} onOpenChange={setIsEditing} />
      <ConfirmDialog
        open={isDeleting}
        onOpenChange={setIsDeleting}
        title={`Delete “${name}”?`}
        description="Its instructions and files will be deleted. Its chats are kept, outside any project. This can’t be undone."
        onConfirm={remove}
      />
    </>
  );
}
