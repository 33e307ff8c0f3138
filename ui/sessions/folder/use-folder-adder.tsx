/*
 * Offers at most one action for adding a folder on the computer of a given one, along with a busy
 * flag and a dialog that the caller must render. A local folder is added straight through
 * addTrustedFolder. For SSH, the action opens a remote browser, and the path picked there is what
 * gets added. Either way the result reaches the caller through onAdded.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useState } from "react";
import { lendSshHost } from "../../client/lend-ssh-host.ts";
import { desktopBridge } from "../../client/platform.ts";
import { toastError } from "../../client/toast-error.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { useSshHosts } from "../../client/use-ssh-hosts.ts";
import { workspaceEnvironmentHere } from "../../client/workspace-environment.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";
import { addTrustedFolder } from "../../client/workspace-trust.ts";
import { addSshFolder } from "../../composer/workspaces/add-ssh-folder.ts";
import { folderActions } from "../../composer/workspaces/folder-actions.ts";
import { RemoteFolderBrowser } from "../../composer/workspaces/remote-folder-browser.tsx";

/** The way to a folder that isn't listed yet, on the computer of one that is; only the desktop app has any. */
export function useFolderAdder(
  folder: WorkspaceSummary,
  onAdded: (added: WorkspaceSummary) => void,
) {
  const { data: folders = [] } = useWorkspaces();
  const connections = useSshHosts();
  const [adding, setAdding] = useState(false);
  const browser = useDialogState();
  // Undefined without the desktop bridge, which leads to the null action below.
  const environment = desktopBridge ? workspaceEnvironmentHere(folder) : undefined;

  // Shared by both ways. A null result adds nothing and isn't an error. A failure is caught here,
  // so the flag is reset after it as well and the spinner ends.
  const add = async (action: () => Promise<WorkspaceSummary | null>) => {
    setAdding(true);
    try {
      const added = await action();
      if (added) onAdded(added);
    } catch (error) {
      toastError(error);
    }
    setAdding(false);
  };
  if (environment === "local") {
    const action = { ...folderActions.local, run: () => add(addTrustedFolder) };
    return { adding, action, dialog: null };
  }
  const { host } = folder;
  // The early returns come after all the hooks, so their order stays the same whichever
  // environment applies.
  if (environment !== "ssh" || !host) return { adding, action: null, dialog: null };

  // The browser opens only once the host has been lent; if that fails, the person gets a toast and
  // no dialog.
  const browse = () => lendSshHost(host).then(browser.show, toastError);
  return {
    adding,
    action: { ...folderActions.ssh, run: browse },
    dialog: (
      <RemoteFolderBrowser
        key={browser.key}
        open={browser.open}
        onOpenChange={browser.onOpenChange}
        host={host}
        start={connections.find((one) => one.host === host)?.folder ?? undefined}
        onSelect={(path) => {
          // Closes the browser first, so the wait for the new folder shows in the caller through
          // the adding flag.
          browser.onOpenChange(false);
          void add(() => addSshFolder(host, path, folders));
        }}
      />
    ),
  };
}
