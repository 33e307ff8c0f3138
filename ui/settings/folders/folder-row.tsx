/*
 * Shows one workspace as a table row, with its location, its last use and the actions to trust or
 * remove it. Both actions run through `act`, which makes the call and then invalidates the
 * workspaces query. The row changes nothing by itself: its new state, or its absence, comes with
 * the refetched list. Removal waits for a confirmation.
 */
import type { DeviceSummary } from "@velmora/protocol/accounts";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { ShieldCheck, Trash2 } from "lucide-react";
import { useState } from "react";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { formatRelativeTime } from "../../client/time-format.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { workspaceLocationLabel, workspacePathLabel } from "../../client/workspace-location.ts";
import { ensureWorkspaceTrusted } from "../../client/workspace-trust.ts";
import { Badge } from "../../kit/badge.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { SettingsTableCell, SettingsTableRow } from "../settings-table.tsx";

interface FolderRowProps {
  folder: WorkspaceSummary;
  /**
   * Only used to work out the location's label; the list is empty until the devices have loaded.
   */
  devices: readonly DeviceSummary[];
}

export function FolderRow({ folder, devices }: FolderRowProps) {
  // `trusted` and `available` are compared with `false` below and not just tested for being falsy.
  // Where one is undefined, the row shows no badge and no trust button, so an unknown state is not
  // presented as a bad one.
  const { id, name, kind, trusted, available, lastUsedAt } = folder;
  // Repeated as the cell's title, since the visible line is cut off when it is too long.
  const path = workspacePathLabel(folder);
  const { run } = useActionError({ toast: true });
  // Only opens the dialog; the call is made in `onConfirm`.
  const [removing, setRemoving] = useState(false);
  // The promise lasts until the workspaces in use have been refetched, and `onConfirm` hands that
  // same promise to the dialog.
  const act = async (action: () => Promise<unknown>) => {
    await run(action);
    // Must wait for the action, or the refetch could read the list as it was before.
    await queryClient.invalidateQueries({ queryKey: queryKeys.workspaces });
  };

  return (
    <SettingsTableRow>
      <SettingsTableCell title={path} className="max-w-72">
        <span className="flex min-w-0 items-center gap-2">
          <span className="truncate font-name">{name}</span>
          {kind === "ssh" && <Badge>SSH</Badge>}
          {kind === "codespace" && <Badge>Codespace</Badge>}
          {trusted === false && (
            <Badge
              tone="warning"
              title="Its own settings, hooks and instruction files are ignored until you trust it."
            >
              Not trusted
            </Badge>
          )}
        </span>
        <span className="block truncate font-mono text-xs text-muted">{path}</span>
      </SettingsTableCell>
      <SettingsTableCell className="text-secondary">
        <span className="flex items-center gap-2">
          {workspaceLocationLabel(folder, devices)}
          {available === false && <Badge>Offline</Badge>}
        </span>
      </SettingsTableCell>
      <SettingsTableCell className="text-secondary">
        {formatRelativeTime(lastUsedAt)}
      </SettingsTableCell>
      <SettingsTableCell className="text-right whitespace-nowrap">
        {trusted === false && (
          <IconButton
            icon={ShieldCheck}
            label={`Trust ${name}`}
            onClick={() => act(() => ensureWorkspaceTrusted(folder))}
          />
        )}
        <IconButton icon={Trash2} label={`Remove ${name}`} onClick={() => setRemoving(true)} />
        <ConfirmDialog
          open={removing}
          onOpenChange={setRemoving}
          title={`Remove ${name}?`}
          description="Velmora only forgets this folder. Nothing in it is deleted, and you can open it again any time."
          confirmLabel="Remove"
          onConfirm={() => act(() => rpcClient.call("workspaces.remove", { id }))}
        />
      </SettingsTableCell>
    </SettingsTableRow>
  );
}
