/*
 * Collects title, base branch and description and opens a pull request through the server.
 * Branches are loaded only while the dialog is open, and they supply both the suggested title and
 * the choices for the base. On success the dialog closes and hands the new address to its parent.
 */
import { useState } from "react";
import { rpcClient } from "../../client/rpc-client.ts";
import { Field } from "../../kit/field.tsx";
import { FormDialog } from "../../kit/form-dialog.tsx";
import { Select } from "../../kit/select.tsx";
import { TextArea } from "../../kit/text-area.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import type { GitDialogProps } from "./new-branch-dialog.tsx";
import { useBranches } from "./use-branches.ts";
import { useGitAction } from "./use-git-action.ts";

export interface PullRequestDialogProps extends GitDialogProps {
  /** Gets the address of the new pull request. */
  onOpened: (url: string) => void;
}

/**
 * Both the first state of the base and the value of the list's first choice, so it must differ
 * from every branch name.
 */
const repositoryDefault = "";

export function PullRequestDialog(props: PullRequestDialogProps) {
  const { workspaceId, open, onOpenChange, onOpened } = props;
  const git = useGitAction(workspaceId);
  const { data } = useBranches(workspaceId, open);
  // Null until the person types, which lets the last commit's message fill in as soon as the
  // branches arrive.
  const [typedTitle, setTitle] = useState<string | null>(null);
  const [base, setBase] = useState(repositoryDefault);
  const [body, setBody] = useState("");
  // Once typed, the title wins even when it is emptied; it does not jump back to the suggestion.
  const title = typedTitle ?? data?.lastCommit ?? "";
  // The current branch is left out, as it is the one the pull request is for.
  const others = data?.branches.filter((branch) => branch !== data.current) ?? [];

  const submit = () =>
    git.run("open", async () => {
      // If this call throws, the two lines after it are skipped: the dialog stays open with what
      // was typed, and `run` turns the failure into the error shown below.
      const { url } = await rpcClient.call("git.pullRequest", {
        workspaceId,
        title: title.trim(),
        body,
        ...(base && { base }),
      });
      onOpenChange(false);
      onOpened(url);
    });
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Open a pull request"
      description="For the current branch, with the GitHub CLI (gh) on this folder’s computer."
      submitLabel="Open pull request"
      canSubmit={title.trim() !== ""}
      pending={git.pending !== null}
      onSubmit={submit}
      error={git.error && <span className="whitespace-pre-wrap">{git.error}</span>}
    >
      <Field label="Title">
        <TextInput
          autoFocus
          maxLength={256}
          value={title}
          onChange={(event) => setTitle(event.target.value)}
        />
      </Field>
      <Field label="Base branch">
        <Select
          variant="field"
          value={base}
          onValueChange={setBase}
          options={[
            { value: repositoryDefault, label: "Repository default" },
            ...others.map((branch) => ({ value: branch, label: branch })),
          ]}
        />
      </Field>
      <Field label="Description">
        <TextArea
          rows={6}
          maxLength={60_000}
          value={body}
          onChange={(event) => setBody(event.target.value)}
        />
      </Field>
    </FormDialog>
  );
}
