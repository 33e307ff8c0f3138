import { projectFilesInPrompt } from "@velmora/protocol/workspaces";
import type { FileRepo } from "../../files/file-repo.ts";
import type { ProjectRepo } from "../../projects/project-repo.ts";
import type { ProjectContext } from "../../prompts/prompt-context.ts";

export interface ProjectContextDeps {
  readonly projects: Pick<ProjectRepo, "get">;
  readonly files: Pick<FileRepo, "forProject" | "text">;
}

/** What a prompt tells about a project, with as many of its files as fit; null when it is gone. */
export async function projectContext(
  { projects, files }: ProjectContextDeps,
  projectId: string,
): Promise<ProjectContext | null> {
  const project = await projects.get(projectId);
  if (!project) return null;
  const listed = projectFilesInPrompt(await files.forProject(projectId));
  const texts = listed.map(async (file) => {
    const { text } = await files.text(file);
    return { name: file.name, text };
  });
  return {
    name: project.name,
    instructions: project.instructions,
    files: await Promise.all(texts),
  };
}
