/*
 * Shows a project's stored files, followed by the uploads still under way, or a hint when there
 * are neither. The budget is worked out here from the whole list and feeds both the meter and the
 * mark on each row, so the two agree.
 */
import type { FileRef, Project } from "@velmora/protocol/workspaces";
import { Spinner } from "../../kit/spinner.tsx";
import { ProjectFileRow } from "./project-file-row.tsx";
import { projectBudget } from "./project-files.ts";
import { PromptBudgetMeter } from "./prompt-budget-meter.tsx";
import type { ProjectUpload } from "./use-project-upload.ts";

export interface ProjectFilesListProps {
  project: Project & { files: readonly FileRef[] };
  uploads: readonly ProjectUpload[];
}

export function ProjectFilesList({ project, uploads }: ProjectFilesListProps) {
  const { id: projectId, files } = project;
  // Both lists must be empty: with no files and one upload, the spinner row has to show, though
  // the meter stays away until a file is stored.
  if (files.length === 0 && uploads.length === 0) {
    return (
      <p className="text-muted">
        Drop files here or use Add. Their text is included in every new chat in this project.
      </p>
    );
  }
  const budget = projectBudget(files);
  return (
    <>
      {files.length > 0 && <PromptBudgetMeter {...budget} />}
      <ul className="flex flex-col gap-2.5">
        {files.map((file) => (
          <ProjectFileRow
            key={file.id}
            file={file}
            projectId={projectId}
            overBudget={budget.overBudget.has(file.id)}
          />
        ))}
        {uploads.map(({ key, name }) => (
          <li key={key} className="flex items-center gap-2 text-muted">
            <Spinner label="Uploading" />
            <span className="truncate">{name}</span>
          </li>
        ))}
      </ul>
    </>
  );
}
