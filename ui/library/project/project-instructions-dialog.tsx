/*
 * Edits a project's instructions in a dialog that the parent opens and closes. The outer component
 * supplies the frame, while the inner form holds the unsaved text and does the saving. A
 * successful save and the Cancel button both end in the same `onOpenChange(false)`.
 */
import type { Project } from "@velmora/protocol/workspaces";
import { type FormEvent, useState } from "react";
import { toastError } from "../../client/toast-error.ts";
import { updateProject } from "../../client/update-project.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";
import { TextArea } from "../../kit/text-area.tsx";

export interface ProjectInstructionsDialogProps {
  project: Project;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function ProjectInstructionsDialog(props: ProjectInstructionsDialogProps) {
  const { project, open, onOpenChange } = props;
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        width={640}
        title="Project instructions"
        description="Every new chat in this project starts with these instructions."
      >
        <ProjectInstructionsForm project={project} onDone={() => onOpenChange(false)} />
      </Dialog>
    </DialogRoot>
  );
}

function ProjectInstructionsForm({ project, onDone }: { project: Project; onDone: () => void }) {
  // The stored text is only the starting value. If the project is read again while the form is
  // mounted, what has been typed isn't overwritten.
  const [text, setText] = useState(project.instructions);
  const [isSaving, setIsSaving] = useState(false);
  // `preventDefault` stops the browser from submitting the form itself and reloading the page.
  // Outer whitespace is trimmed, so a text of nothing but spaces is saved as empty. `onDone` comes
  // after the awaited save: when that fails, the dialog stays open with the text intact.
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    setIsSaving(true);
    try {
      await updateProject(project.id, { instructions: text.trim() });
      onDone();
    } catch (error) {
      toastError(error);
    } finally {
      setIsSaving(false);
    }
  };
  return (
    <form onSubmit={submit}>
      <TextArea
        autoFocus
        aria-label="Instructions"
        rows={14}
        maxLength={100_000}
        placeholder="How should chats in this project respond? For example: tone, audience, format, or what to keep in mind."
        value={text}
        onChange={({ target }) => setText(target.value)}
        className="min-h-80 w-full"
      />
      <DialogFooter>
        <Button onClick={onDone}>Cancel</Button>
        <Button type="submit" variant="primary" loading={isSaving}>
          Save instructions
        </Button>
      </DialogFooter>
    </form>
  );
}
