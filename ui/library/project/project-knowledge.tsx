/*
 * Shows the project's instructions and files in one panel and takes in new files. Dropped files
 * and those chosen through the hidden input run through the same `upload`, whose pending entries
 * are passed down to the file list. The instructions are edited in a dialog that is opened from
 * here.
 */
import type { FileRef, Project } from "@velmora/protocol/workspaces";
import { Files, ScrollText } from "lucide-react";
import { useRef, useState } from "react";
import { FileDropZone } from "../../kit/file-drop-zone.tsx";
import { KnowledgeSection } from "./knowledge-section.tsx";
import { ProjectFilesList } from "./project-files-list.tsx";
import { ProjectInstructionsDialog } from "./project-instructions-dialog.tsx";
import { useProjectUpload } from "./use-project-upload.ts";

export interface ProjectKnowledgeProps {
  project: Project & { files: readonly FileRef[] };
}

/** What every new chat of the project begins with. */
export function ProjectKnowledge({ project }: ProjectKnowledgeProps) {
  // Empty instructions change the section twice over: its button reads "Add" instead of "Edit",
  // and the clickable preview is left out.
  const { instructions } = project;
  const [isEditing, setIsEditing] = useState(false);
  // The input is hidden, so the "Add" button of the files section reaches it through this ref and
  // opens the browser's file picker with `click()`.
  const fileInput = useRef<HTMLInputElement>(null);
  const { uploads, upload } = useProjectUpload(project.id);
  const edit = () => setIsEditing(true);
  return (
    <aside aria-label="Project knowledge">
      <FileDropZone
        label="Drop files to add them to the project"
        onFiles={upload}
        className="rounded-lg border bg-surface"
      >
        <KnowledgeSection
          icon={ScrollText}
          label="Instructions"
          action={instructions ? "Edit" : "Add"}
          onAction={edit}
        >
          {instructions && (
            <button
              type="button"
              onClick={edit}
              className="line-clamp-3 rounded-xs text-left whitespace-pre-line text-secondary wrap-anywhere hover:text-primary"
            >
              {instructions}
            </button>
          )}
        </KnowledgeSection>
        <KnowledgeSection
          icon={Files}
          label="Files"
          action="Add"
          onAction={() => fileInput.current?.click()}
        >
          <ProjectFilesList project={project} uploads={uploads} />
        </KnowledgeSection>
      </FileDropZone>
      <input
        ref={fileInput}
        type="file"
        multiple
        hidden
        onChange={({ target }) => {
          // The spread copies the files into an array of their own first, since clearing the
          // input's value below also empties its file list. The two steps can't be swapped.
          void upload([...(target.files ?? [])]);
          // The same file can be chosen again.
          target.value = "";
        }}
      />
      <ProjectInstructionsDialog project={project} open={isEditing} onOpenChange={setIsEditing} />
    </aside>
  );
}
