/*
 * Shows one project: its editable name and description, a composer, its chats and its knowledge.
 * The id comes from the route and the data from a query. The page settles between three states,
 * gone, loaded and loading, and only the loaded one mounts ProjectContent, which can therefore
 * rely on a project being there.
 */
import { Link, useParams } from "@tanstack/react-router";
import type { FileRef, Project } from "@velmora/protocol/workspaces";
import { errorCode } from "../client/describe-error.ts";
import { useProject } from "../client/project-queries.ts";
import { updateProject } from "../client/update-project.ts";
import { LoadingLine } from "./loading-line.tsx";
import { InlineEditableText } from "./project/inline-editable-text.tsx";
import { ProjectChats } from "./project/project-chats.tsx";
import { ProjectComposer } from "./project/project-composer.tsx";
import { ProjectHeader } from "./project/project-header.tsx";
import { ProjectKnowledge } from "./project/project-knowledge.tsx";

export default function ProjectPage() {
  // Params aren't tied to one route here, so the id may be missing for the type checker and falls
  // back to an empty string.
  const { projectId = "" } = useParams({ strict: false }) as { projectId?: string };
  // With a project in hand, only not_found turns the page into the notice below. Before the first
  // one has arrived, any error does.
  const { data: project, error } = useProject(projectId);
  // A line that breaks for a moment takes nothing away that is shown already.
  const isGone = error && (!project || errorCode(error) === "not_found");
  // A query can keep its last data beside an error, so the header is explicitly given nothing once
  // the project is gone. It also gets undefined while loading.
  return (
    <>
      <ProjectHeader project={isGone ? undefined : project} />
      <div className="min-h-0 flex-1 overflow-y-auto px-6 narrow:px-4">
        <div className="@container mx-auto flex min-h-full max-w-[1080px] flex-col pt-4 pb-12">
          {isGone ? (
            <div className="flex flex-col items-center gap-2 py-16 text-muted">
              <p>This project doesn’t exist anymore.</p>
              <Link to="/projects" className="text-interactive-text hover:underline">
                Show all projects
              </Link>
            </div>
          ) : project ? (
            <ProjectContent project={project} />
          ) : (
            <LoadingLine label="Loading the project" />
          )}
        </div>
      </div>
    </>
  );
}

/**
 * The type includes the files, which a plain Project doesn't promise.
 */
function ProjectContent({ project }: { project: Project & { files: FileRef[] } }) {
  const { id, name, description } = project;
  // The two texts differ in what they accept: an emptied name falls back to the old one, while the
  // description may be cleared and may hold line breaks. Both return the promise of their update,
  // which the field awaits before it drops its draft.
  return (
    <>
      <InlineEditableText
        label="Project name"
        value={name}
        maxLength={120}
        required
        onSave={(text) => updateProject(id, { name: text })}
        className="font-chat text-title"
      />
      <InlineEditableText
        label="Project description"
        value={description}
        placeholder="Add a description"
        maxLength={2000}
        multiline
        onSave={(text) => updateProject(id, { description: text })}
        className="text-secondary"
      />
      <div className="mt-5 grid items-start gap-6 @min-[880px]:grid-cols-[minmax(0,1fr)_310px]">
        <div className="flex min-w-0 flex-col gap-6">
          <ProjectComposer project={project} />
          <ProjectChats projectId={id} />
        </div>
        <ProjectKnowledge project={project} />
      </div>
    </>
  );
}
