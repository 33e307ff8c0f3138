/*
 * Asks for a host and a folder on it, then adds that folder as a workspace. The fields live in
 * local state and are checked against the schema on submit; the handler then runs its remote steps
 * one after another and closes the dialog at the end. Hosts already saved or configured are
 * offered as suggestions.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useState } from "react";
import { z } from "zod";
import { lendSshHost } from "../client/lend-ssh-host.ts";
import { queryClient } from "../client/query-client.ts";
import { queryKeys } from "../client/query-keys.ts";
import { rpcClient } from "../client/rpc-client.ts";
import { useConfiguredSshHosts } from "../client/use-configured-ssh-hosts.ts";
import { useSshHosts } from "../client/use-ssh-hosts.ts";
import { useValidatedForm } from "../client/use-validated-form.ts";
import { askWorkspaceTrust } from "../client/workspace-trust.ts";
import { Field } from "./field.tsx";
import { FormDialog } from "./form-dialog.tsx";
import { SuggestingInput } from "./suggesting-input.tsx";
import { TextInput } from "./text-input.tsx";

/**
 * Trimming comes before the length check, so a field of nothing but spaces counts as empty and
 * gets its message.
 */
export const SSH_FOLDER_SCHEMA = z.object({
  host: z.string().trim().min(1, "Choose a host or enter user@host."),
  path: z.string().trim().min(1, "Enter a folder on the host, like ~/projects/app."),
});

export interface AddSshFolderDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  host?: string;
  onAdded?: (workspace: WorkspaceSummary) => void;
}

/**
 * Keeps the browser from correcting, capitalising or completing hosts and paths, which must stay
 * exactly as entered.
 */
const asTyped = { spellCheck: false, autoCapitalize: "off", autoComplete: "off" };

/** Adds a folder of another machine. Give it a new `key` for each opening. */
export function AddSshFolderDialog({
  open,
  onOpenChange,
  host: givenHost,
  onAdded,
}: AddSshFolderDialogProps) {
  const saved = useSshHosts();
  const configured = useConfiguredSshHosts(open);
  const [host, setHost] = useState(givenHost ?? "");
  // The initialiser runs on the first render alone, so hosts that load later, or a changed `host`
  // prop, do not refill the field; a new `key` does. Without a saved folder for the given host it
  // starts empty.
  const [path, setPath] = useState(() => saved.find((one) => one.host === givenHost)?.folder ?? "");

  // The order matters. Declining the trust question ends here, with the dialog still open and
  // nothing added. The host is lent before the call that adds the folder, and the workspace list
  // is refreshed before the dialog closes and `onAdded` runs. If a step throws, the later ones are
  // skipped, so the dialog is not closed from here.
  const { errors, pending, onSubmit } = useValidatedForm(SSH_FOLDER_SCHEMA, {}, async (folder) => {
    if (!(await askWorkspaceTrust(folder.path, folder.host))) return;
    await lendSshHost(folder.host);
    const workspace = await rpcClient.call("workspaces.addSsh", folder);
    await queryClient.invalidateQueries({ queryKey: queryKeys.workspaces });
    onOpenChange(false);
    onAdded?.(workspace);
  });

  // The set drops hosts known from both sources and keeps the first place: saved a, b and
  // configured b, c give a, b, c. Focus goes to the folder field when a host was given, otherwise
  // to the host field.
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Add SSH folder"
      description="Velmora connects with your ssh setup: ~/.ssh/config, your keys and agent. The first folder on a host takes a few seconds while Velmora copies its runner there."
      submitLabel="Add folder"
      pending={pending}
      onSubmit={onSubmit({ host, path })}
      error={errors.form}
    >
      <Field
        label="Host"
        description="A host from ~/.ssh/config, or user@host."
        error={errors.host}
      >
        <SuggestingInput
          {...asTyped}
          autoFocus={!givenHost}
          suggestions={[...new Set([...saved.map((one) => one.host), ...configured])]}
          value={host}
          onChange={(event) => setHost(event.target.value)}
          className="font-mono"
        />
      </Field>
      <Field
        label="Folder"
        description="An absolute path, or one in the home folder like ~/projects/app."
        error={errors.path}
      >
        <TextInput
          {...asTyped}
          autoFocus={Boolean(givenHost)}
          placeholder="~/projects/app"
          value={path}
          onChange={(event) => setPath(event.target.value)}
          className="font-mono"
        />
      </Field>
    </FormDialog>
  );
}
