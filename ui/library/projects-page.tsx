/*
 * Shows all projects with search, sorting and a button for a new one. The search text and sort
 * order live in this page and are applied on each render to the list the query returned, so
 * neither causes a request of its own. The toolbar button and the empty state open the same
 * creation dialog.
 */
import { ArrowUpDown } from "lucide-react";
import { useState } from "react";
import { useProjects } from "../client/project-queries.ts";
import { ProjectDialog } from "../composer/projects/project-dialog.tsx";
import { Button } from "../kit/button.tsx";
import { IconButton } from "../kit/icon-button.tsx";
import { MenuContent, MenuRadioGroup, MenuRadioItem, MenuRoot, MenuTrigger } from "../kit/menu.tsx";
import { LibraryPage } from "./library-page.tsx";
import { LoadingLine } from "./loading-line.tsx";
import { ProjectCard } from "./projects/project-card.tsx";
import { filterProjects, type ListedProject, type ProjectSort } from "./projects/project-list.ts";
import { ProjectSearch } from "./projects/project-search.tsx";
import { ProjectsEmptyState } from "./projects/projects-empty-state.tsx";

export default function ProjectsPage() {
  const { data: projects } = useProjects();
  const [search, setSearch] = useState("");
  const [sort, setSort] = useState<ProjectSort>("updated");
  const [isCreating, setIsCreating] = useState(false);
  const create = () => setIsCreating(true);
  // True while the list is loading as well as when it is empty, since `undefined` has no length.
  // That suits the search and sort controls, which have nothing to work on in either case, but the
  // body has to test `!projects` first or it would show the empty state during loading.
  const hasNone = !projects?.length;
  return (
    <LibraryPage
      title="Projects"
      actions={
        <>
          <ProjectSearch value={search} onChange={setSearch} disabled={hasNone} />
          <MenuRoot>
            <MenuTrigger
              disabled={hasNone}
              render={<IconButton icon={ArrowUpDown} size="md" label="Sort" />}
            />
            <MenuContent align="end">
              <MenuRadioGroup value={sort} onValueChange={setSort}>
                <MenuRadioItem value="updated">Recently updated</MenuRadioItem>
                <MenuRadioItem value="name">Name</MenuRadioItem>
              </MenuRadioGroup>
            </MenuContent>
          </MenuRoot>
          <Button variant="primary" onClick={create}>
            New project
          </Button>
        </>
      }
    >
      {!projects ? (
        <LoadingLine label="Loading projects" />
      ) : hasNone ? (
        <ProjectsEmptyState onCreate={create} />
      ) : (
        <ProjectGrid projects={filterProjects(projects, search, sort)} search={search} />
      )}
      <ProjectDialog open={isCreating} onOpenChange={setIsCreating} />
    </LibraryPage>
  );
}

function ProjectGrid({ projects, search }: { projects: ListedProject[]; search: string }) {
  // The page shows its own empty state when there are no projects, so an empty list here means
  // that the search matched none. The text is trimmed in the message just as it is for the
  // matching.
  if (projects.length === 0) {
    return (
      <p className="py-10 text-center text-muted wrap-anywhere">
        No projects match “{search.trim()}”.
      </p>
    );
  }
  return (
    <div className="grid gap-3 @xl:grid-cols-2">
      {projects.map((project) => (
        <ProjectCard key={project.id} project={project} />
      ))}
    </div>
  );
}
