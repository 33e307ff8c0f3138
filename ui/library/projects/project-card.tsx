/*
 * Draws one project of the list as a card that is a link as a whole.
 */
import { Link } from "@tanstack/react-router";
import { Pin } from "lucide-react";
import { Icon } from "../../kit/icon.tsx";
import { libraryCardClass } from "../library-card-class.ts";
import { type ListedProject, projectMeta } from "./project-list.ts";

export function ProjectCard({ project }: { project: ListedProject }) {
  const { id, name, description, pinnedAt } = project;
  // The height is fixed, so cards line up whether or not there is a description. The name is cut
  // to one line and the description to two, while `mt-auto` pushes the details to the bottom.
  return (
    <Link
      to="/projects/$projectId"
      params={{ projectId: id }}
      className={`${libraryCardClass} h-[142px]`}
    >
      <span className="flex items-center gap-1.5">
        <span className="truncate text-md font-name">{name}</span>
        {pinnedAt !== null && <Icon icon={Pin} label="Pinned" className="size-3.5 text-muted" />}
      </span>
      {description && <span className="mt-1 line-clamp-2 text-secondary">{description}</span>}
      <span className="mt-auto truncate pt-2 text-muted text-sm">{projectMeta(project)}</span>
    </Link>
  );
}
