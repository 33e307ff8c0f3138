/*
 * Renders the row of controls that sets where a new session works, and turns each pick into one
 * call to the parent. The current choice comes in through `value` and goes out through
 * `onEnvironmentChange` or `onChange`; the only state kept here is the busy flag and the state of
 * three dialogs. Folders that must first be registered go through `add`, which reports the new
 * workspace's id together with its environment. Picking an SSH host can settle on a known
 * workspace or on no folder at all, while browsing for a folder needs a host to be chosen first.
 */
import type { CodespaceSummary } from "@velmora/protocol/codespaces";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useState } from "react";
import { toast } from "sonner";
import { byLastUsed } from "../../client/by-last-used.ts";
import { lendSshHost } from "../../client/lend-ssh-host.ts";
import { desktopBridge } from "../../client/platform.ts";
import type { FolderChoice } from "../../client/resolve-folder-choice.ts";
import { toastError } from "../../client/toast-error.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { useSshHosts } from "../../client/use-ssh-hosts.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";
import { addTrustedCodespace, addTrustedFolder } from "../../client/workspace-trust.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import { SshConnectionDialog } from "../../kit/ssh-connection-dialog.tsx";
import { addSshFolder } from "./add-ssh-folder.ts";
import { EnvironmentMenu } from "./environment-menu.tsx";
import type { Environment } from "./environments.ts";
import { folderActions } from "./folder-actions.ts";
import { FolderMenu } from "./folder-menu.tsx";
import { RemoteFolderBrowser } from "./remote-folder-browser.tsx";
import { RepositoryPicker } from "./repository-picker.tsx";
import { noFolder } from "./use-environment-choice.ts";

export interface EnvironmentPickerProps {
  environment: Environment;
  /** Those of the environment. */
  folders: readonly WorkspaceSummary[];
  value: FolderChoice | undefined;
  /** Whether a session can do without a folder. */
  noFolder: boolean;
  /**
   * `folder` is a workspace id or the `noFolder` marker. `host` is passed along only with that
   * marker, for an SSH host without a folder, since a workspace already carries its own host.
   */
  onEnvironmentChange: (environment: Environment, folder?: string, host?: string) => void;
  onChange: (folder: string) => void;
}

/** Where a new session works: which computer, and which folder of it. */
export function EnvironmentPicker(props: EnvironmentPickerProps) {
  const { environment, value, onEnvironmentChange } = props;
  const { data: all = [] } = useWorkspaces();
  const connections = useSshHosts();
  const [adding, setAdding] = useState(false);
  const repositories = useDialogState();
  const newConnection = useDialogState();
  const browser = useDialogState();
  const folder = value?.kind === "folder" ? value.workspace : undefined;
  // The host survives the choice of no folder, because that choice carries one itself. With
  // nothing chosen yet this is null.
  const host = value?.kind === "none" ? value.host : (folder?.host ?? null);
  const sshHost = environment === "ssh" ? host : null;

  // Shared by all ways to add a folder. A null result changes nothing, so the previous choice
  // stays, and a failure ends in a toast instead of reaching the caller.
  const add = async (where: Environment, action: () => Promise<WorkspaceSummary | null>) => {
    setAdding(true);
    try {
      const added = await action();
      if (added) onEnvironmentChange(where, added.id);
    } catch (error) {
      toastError(error);
    }
    // Reached after a failure too, as the catch swallows the error; otherwise the folder menu
    // would keep its loading state.
    setAdding(false);
  };

  const openLocal = () => add("local", addTrustedFolder);
  const pickCodespace = (codespace: CodespaceSummary) => {
    const known = all.find((one) => one.kind === "codespace" && one.host === codespace.name);
    // A codespace that already has a workspace is selected at once, without being added a second
    // time.
    if (known) return onEnvironmentChange("cloud", known.id);
    return add("cloud", () => addTrustedCodespace(codespace));
  };
  const pickSshHost = (chosen: string) => {
    // Lending starts in the background and its failure is dropped here, so the pick goes through
    // even when the host can't be reached. `browse` lends again and does show the error.
    lendSshHost(chosen).catch(() => {});
    const [newest] = byLastUsed(all.filter((one) => one.kind === "ssh" && one.host === chosen));
    // With `/srv/app` used last on the host, that folder is selected. If the newest workspace is a
    // scratch one, or there is none, the host is chosen without a folder.
    if (newest && !newest.scratch) onEnvironmentChange("ssh", newest.id);
    else onEnvironmentChange("ssh", noFolder, chosen);
  };
  const browse = async () => {
    if (!sshHost) return toast.error("Choose an SSH connection first.");
    try {
      // The dialog opens only once lending has succeeded, since its listing comes from that host.
      await lendSshHost(sshHost);
      browser.show();
    } catch (error) {
      toastError(error);
    }
  };

  // An entry without a handler hides both the button beside the menu and the action inside it.
  // That holds for `local` without the desktop bridge, and for `remote` everywhere.
  const run = {
    local: desktopBridge && openLocal,
    cloud: repositories.show,
    ssh: browse,
    remote: undefined,
  };
  const action = run[environment] && folderActions[environment];
  return (
    <div className="flex min-w-0 items-center gap-1">
      <EnvironmentMenu
        environment={environment}
        folder={folder}
        sshHost={sshHost}
        onEnvironmentChange={onEnvironmentChange}
        onPickCodespace={pickCodespace}
        onOpenRepository={repositories.show}
        onPickSshHost={pickSshHost}
        onAddSshConnection={newConnection.show}
      />
      <FolderMenu {...props} adding={adding} onAction={run[environment]} />
      {action && (
        <IconButton
          size="sm"
          icon={action.icon}
          label={action.label}
          onClick={() => run[environment]?.()}
        />
      )}
      <RepositoryPicker
        key={`repositories-${repositories.key}`}
        open={repositories.open}
        onOpenChange={repositories.onOpenChange}
        onOpened={(opened) => onEnvironmentChange("cloud", opened.id)}
      />
      {desktopBridge && (
        <SshConnectionDialog
          key={`connection-${newConnection.key}`}
          open={newConnection.open}
          onOpenChange={newConnection.onOpenChange}
          onSaved={(saved) => pickSshHost(saved.host)}
        />
      )}
      {desktopBridge && sshHost && (
        <RemoteFolderBrowser
          key={`browser-${browser.key}`}
          open={browser.open}
          onOpenChange={browser.onOpenChange}
          host={sshHost}
          start={connections.find((one) => one.host === sshHost)?.folder ?? undefined}
          onSelect={(path) => {
            // Closed before the folder is added, so progress shows on the folder menu and an error
            // as a toast.
            browser.onOpenChange(false);
            void add("ssh", () => addSshFolder(sshHost, path, all));
          }}
        />
      )}
    </div>
  );
}
