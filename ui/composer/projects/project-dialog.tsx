/*
 * Shows one dialog both for making a project and for editing one; whether a project is given
 * decides the title, the button text and what submitting does. The form keeps its own copy of the
 * fields and calls `onDone`, which closes the dialog, only after saving has succeeded. A failed
 * save therefore leaves the dialog open with the typed text still in it.
 */
import { useNavigate } from "@tanstack/react-router";
import type { Project } from "@velmora/protocol/workspaces";
import { type FormEvent, useState } from "react";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { updateProject } from "../../client/update-project.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";
import { Field } from "../../kit/field.tsx";
import { TextArea } from "../../kit/text-area.tsx";
import { TextInput } from "../../kit/text-input.tsx";

export interface ProjectDialogProps {
  /** Absent: a new one is made, and its page opens. */
  project?: Project;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function ProjectDialog({ project, open, onOpenChange }: ProjectDialogProps) {
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog title={project ? "Edit details" : "New project"}>
        <ProjectForm project={project} onDone={() => onOpenChange(false)} />
      </Dialog>
    </DialogRoot>
  );
}

interface ProjectFormProps {
  /**
   * Required although it may be undefined, so the dialog can't forget to pass it on.
   */
  project: Project | undefined;
  onDone: () => void;
}

function ProjectForm({ project, onDone }: ProjectFormProps) {
  const navigate = useNavigate();
  // The project is read only when the form mounts; if it changes while the form stays open, the
  // typed text isn't overwritten.
  const [name, setName] = useState(project?.name ?? "");
  const [description, setDescription] = useState(project?.description ?? "");
  const [isSaving, setIsSaving] = useState(false);

  const submit = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    const details = { name: name.trim(), description: description.trim() };
    // The check uses the trimmed name: " Atlas " is saved as "Atlas", and a name of spaces only is
    // turned away. A submit while another is being saved does nothing.
    if (!details.name || isSaving) return;
    setIsSaving(true);
    try {
      if (project) await updateProject(project.id, details);
      else {
        // The new id is needed for the route. The navigation is awaited before `onDone`, so the
        // dialog closes after the project's page has been opened.
        const { id } = await rpcClient.call("projects.create", details);
        await navigate({ to: "/projects/$projectId", params: { projectId: id } });
      }
      onDone();
    } catch (error) {
      toastError(error);
    } finally {
      // Runs after a failure too, so the person can try again.
      setIsSaving(false);
    }
  };

  return (
    <form onSubmit={submit} className="flex flex-col gap-4">
      <Field label="Name">
        <TextInput
          autoFocus
          maxLength={120}
          placeholder="Name your project"
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
      </Field>
      <Field label="Description">
        <TextArea
          rows={3}
          maxLength={2000}
          placeholder="What is this project about?"
          value={description}
          onChange={({ target }) => setDescription(target.value)}
        />
      </Field>
      <DialogFooter>
        <Button onClick={onDone}>Cancel</Button>
        <Button type="submit" variant="primary" disabled={!name.trim()} loading={isSaving}>
          {project ? "Save" : "Create project"}
        </Button>
      </DialogFooter>
    </form>
  );
}
