/*
 * Holds the menu for editing, signing out of and removing a connector, each of which opens its own
 * dialog. Editing turns the saved config into form values and hands it to the shared server form.
 * Signing out and removing wait for a confirmation and then call the backend; a removal also
 * clears the tool rules and the settings query before it tells the parent.
 */
import type { McpServerConfig } from "@velmora/protocol/mcp";
import { LogOut, Pencil, Trash2 } from "lucide-react";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { ConfirmDialog } from "../../../kit/confirm-dialog.tsx";
import { Dialog, DialogRoot } from "../../../kit/dialog.tsx";
import { MenuItem, MenuSeparator } from "../../../kit/menu.tsx";
import { OptionsMenu } from "../../../kit/options-menu.tsx";
import { connectorFormFromConfig } from "./connector-form.ts";
import { ServerConnectorForm } from "./server-connector-form.tsx";

interface ConnectorOptionsProps {
  name: string;
  config: McpServerConfig;
  desktop: boolean;
  /**
   * Decided by the parent, and only hides the menu item; signOut itself checks nothing.
   */
  canSignOut: boolean;
  /**
   * Must reject when it fails, since remove relies on that to stop and show the error.
   */
  forgetRules: () => Promise<void>;
  onRemoved: () => void;
}

/** The menu of one connector, with the dialogs that it opens. */
export function ConnectorOptions(props: ConnectorOptionsProps) {
  const { name, config, desktop, canSignOut, forgetRules, onRemoved } = props;
  // Its key goes to the form: when the key changes, React mounts the form anew and it starts from
  // the current config instead of from abandoned edits.
  const editing = useDialogState();
  const signingOut = useDialogState();
  const removing = useDialogState();

  // The catch shows the error and settles the promise, so onConfirm doesn't get a rejection.
  const signOut = () => rpcClient.call("mcp.signOut", { name }).catch(toastError);
  // The steps run in order, and a failure skips the rest. The entry goes first, so when the
  // backend refuses that, the tool rules are still there and the detail stays open.
  const remove = async () => {
    try {
      // The name is an element of its own, so it is one key whatever characters it has.
      const path = ["mcpServers", name];
      await rpcClient.call("settings.reset", { layer: "global", path });
      await forgetRules();
      // Awaited so that active settings queries have fetched again before the parent leaves this
      // connector; otherwise it could still be listed for a moment.
      await queryClient.invalidateQueries({ queryKey: queryKeys.settings });
      onRemoved();
    } catch (error) {
      toastError(error);
    }
  };
  return (
    <>
      <OptionsMenu label={`${name} options`}>
        <MenuItem icon={Pencil} onClick={editing.show}>
          Edit
        </MenuItem>
        {canSignOut && (
          <MenuItem icon={LogOut} onClick={signingOut.show}>
            Sign out
          </MenuItem>
        )}
        <MenuSeparator />
        <MenuItem icon={Trash2} danger onClick={removing.show}>
          Remove
        </MenuItem>
      </OptionsMenu>
      <DialogRoot open={editing.open} onOpenChange={editing.onOpenChange}>
        <Dialog title={`Edit ${name}`}>
          <ServerConnectorForm
            key={editing.key}
            initial={connectorFormFromConfig(name, config)}
            existing={config}
            desktop={desktop}
            taken={new Set()}
            onSaved={() => editing.onOpenChange(false)}
          />
        </Dialog>
      </DialogRoot>
      <ConfirmDialog
        open={signingOut.open}
        onOpenChange={signingOut.onOpenChange}
        title={`Sign out of ${name}?`}
        description="Velmora forgets what the sign-in gave it. Its tools stop working in every session until an admin signs in again."
        confirmLabel="Sign out"
        onConfirm={signOut}
      />
      <ConfirmDialog
        open={removing.open}
        onOpenChange={removing.onOpenChange}
        title={`Remove ${name}?`}
        description={
          config.auth
            ? "Its tools leave every session, its tool permissions are removed and Velmora forgets its sign-in."
            : "Its tools leave every session and its tool permissions are removed. Its stored keys stay in Keys & secrets, where you can delete them once nothing uses them."
        }
        confirmLabel="Remove"
        onConfirm={remove}
      />
    </>
  );
}
