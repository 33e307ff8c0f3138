/*
 * Lists the saved SSH connections and lets the person add, edit or remove one, or forget its
 * password. The section takes the connections from `useSshHosts` and passes each to a row, which
 * keeps its own dialog state. Forgetting a password and removing a connection are sent from the
 * row through `act`, which then invalidates the queries under `queryKeys.ssh`. Adding and editing
 * share one dialog component: with a `connection` it edits, without one it adds.
 */
import type { SshConnectionView } from "@velmora/protocol/ssh";
import { KeyRound, Pencil, Trash2 } from "lucide-react";
import { useState } from "react";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { useSshHosts } from "../../client/use-ssh-hosts.ts";
import { Badge } from "../../kit/badge.tsx";
import { Button } from "../../kit/button.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { SshConnectionDialog } from "../../kit/ssh-connection-dialog.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable, SettingsTableCell, SettingsTableRow } from "../settings-table.tsx";

/**
 * One entry per cell of `SshConnectionRow`, in the same order, so adding or moving a cell there
 * means changing this list too.
 */
const columns = [{ label: "Connection" }, { label: "Host" }, { label: "Actions", hidden: true }];

export function SshSection() {
  const { label, description } = settingMeta("folders.ssh");
  // The length is read without a loading check, so the hook has to return an array on every
  // render. An empty array shows the "No SSH connections yet" text in place of the table.
  const connections = useSshHosts();
  // `adding.key` becomes the React key of the dialog: when it changes, React mounts a new dialog
  // and drops whatever was typed into the earlier one.
  const adding = useDialogState();
  return (
    <SettingsSection
      id="folders.ssh"
      title={label}
      description={description}
      action={
        <Button size="sm" onClick={adding.show}>
          Add SSH connection…
        </Button>
      }
    >
      {connections.length === 0 ? (
        <p className="text-muted">
          No SSH connections yet. Add one to work in a remote machine's folders.
        </p>
      ) : (
        <SettingsTable label={label} columns={columns}>
          {connections.map((connection) => (
            <SshConnectionRow key={connection.id} connection={connection} />
          ))}
        </SettingsTable>
      )}
      <SshConnectionDialog key={adding.key} open={adding.open} onOpenChange={adding.onOpenChange} />
    </SettingsSection>
  );
}

/**
 * Dialog state lives in the row, so opening a dialog for one connection leaves the others alone.
 * The parent keys rows by `connection.id`, which keeps that state with its connection when the
 * list is reordered.
 */
function SshConnectionRow({ connection }: { connection: SshConnectionView }) {
  // `port` and `folder` may be missing. Host `devbox` with port 2222 is shown as `devbox:2222`,
  // and without a port as plain `devbox`. `passwordSaved` decides both the badge and the button
  // that forgets the password.
  const { id, name, host, port, folder, passwordSaved } = connection;
  const { run } = useActionError({ toast: true });
  const editing = useDialogState();
  // The bin button only sets this to true. `ssh.remove` is called from the dialog's `onConfirm`,
  // so cancelling sends nothing.
  const [removing, setRemoving] = useState(false);
  // Takes a function and not a promise, so that the request is started by `run`, whose errors are
  // set up above to appear as toasts.
  const act = async (action: () => Promise<unknown>) => {
    await run(action);
    // Has to come after the awaited `run`: invalidating earlier could refetch the list before the
    // server has made the change and leave the old row on screen.
    await queryClient.invalidateQueries({ queryKey: queryKeys.ssh });
  };

  return (
    <SettingsTableRow>
      <SettingsTableCell>
        <span className="flex items-center gap-2 font-name">
          {name}
          {passwordSaved && <Badge>Password saved</Badge>}
        </span>
        {folder && <span className="block font-mono text-xs text-muted">{folder}</span>}
      </SettingsTableCell>
      <SettingsTableCell className="font-mono text-sm text-secondary">
        {port ? `${host}:${port}` : host}
      </SettingsTableCell>
      <SettingsTableCell className="text-right whitespace-nowrap">
        {passwordSaved && (
          <IconButton
            icon={KeyRound}
            label={`Forget the saved password of ${name}`}
            onClick={() => act(() => rpcClient.call("ssh.forgetPassword", { id }))}
          />
        )}
        <IconButton icon={Pencil} label={`Edit ${name}`} onClick={editing.show} />
        <IconButton icon={Trash2} label={`Remove ${name}`} onClick={() => setRemoving(true)} />
        <SshConnectionDialog
          key={editing.key}
          open={editing.open}
          onOpenChange={editing.onOpenChange}
          connection={connection}
        />
        <ConfirmDialog
          open={removing}
          onOpenChange={setRemoving}
          title={`Remove ${name}?`}
          description="Velmora forgets this connection and its saved password. Folders you opened there stay in your list, and the machine itself is untouched."
          confirmLabel="Remove"
          onConfirm={() => act(() => rpcClient.call("ssh.remove", { id }))}
        />
      </SettingsTableCell>
    </SettingsTableRow>
  );
}
