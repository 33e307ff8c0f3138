/*
 * Asks for a name and checks out a new branch under it. It uses a git action of its own, so a
 * failure appears at the name field and not in the bar behind the dialog.
 */
import { useState } from "react";
import { rpcClient } from "../../client/rpc-client.ts";
import { Field } from "../../kit/field.tsx";
import { FormDialog } from "../../kit/form-dialog.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { useGitAction } from "./use-git-action.ts";

/**
 * Also the base of the pull request dialog's props.
 */
export interface GitDialogProps {
  workspaceId: string;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function NewBranchDialog({ workspaceId, open, onOpenChange }: GitDialogProps) {
  const git = useGitAction(workspaceId);
  const [name, setName] = useState("");
  const create = async () => {
    // Trimmed as in `canSubmit`, so a name of spaces cannot be submitted and stray spaces do not
    // reach git.
    const branch = name.trim();
    const done = await git.run("create", () =>
      rpcClient.call("git.checkout", { workspaceId, branch, create: true }),
    );
    // After a failure the dialog stays open with the typed name and the error.
    if (done) onOpenChange(false);
  };
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title="New branch"
      description="Starts from what is checked out now, and keeps your changes."
      submitLabel="Create branch"
      canSubmit={name.trim() !== ""}
      pending={git.pending !== null}
      onSubmit={create}
    >
      <Field label="Name" error={git.error ?? undefined}>
        <TextInput
          autoFocus
          maxLength={250}
          placeholder="feature/my-change"
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      </Field>
    </FormDialog>
  );
}
