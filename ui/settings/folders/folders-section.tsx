/*
 * Lists the workspaces that are not scratch ones and, in the desktop app, offers to open more.
 * Workspaces and devices come from separate queries, so rows can appear before the devices are
 * there. Outside the desktop app there are no buttons, and the text for an empty list says where
 * folders come from.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { desktopBridge } from "../../client/platform.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";
import { addTrustedFolder } from "../../client/workspace-trust.ts";
import { AddSshFolderDialog } from "../../kit/add-ssh-folder-dialog.tsx";
import { Button } from "../../kit/button.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable } from "../settings-table.tsx";
import { FolderRow } from "./folder-row.tsx";

/**
 * In the order of the cells in `FolderRow`; a change to one needs the same change in the other.
 */
const columns = [
  { label: "Folder" },
  { label: "Computer" },
  { label: "Last used" },
  { label: "Actions", hidden: true },
];

export function FoldersSection({ showSsh }: { showSsh: boolean }) {
  const { label, description } = settingMeta("folders.list");
  const { data: workspaces } = useWorkspaces();
  // The empty default lets rows render at once. With a `staleTime` of 0, cached devices are shown
  // but fetched anew on each mount.
  const { data: devices = [] } = useQuery({
    queryKey: queryKeys.devices,
    queryFn: () => rpcClient.call("account.devices", {}),
    staleTime: 0,
  });
  // Stays undefined while loading, so the message for an empty list, which needs a length of
  // exactly 0, doesn't appear too early. Someone with only scratch workspaces does see it.
  const folders = workspaces?.filter(({ scratch }) => !scratch);
  return (
    <SettingsSection
      id="folders.list"
      title={label}
      description={description}
      action={desktopBridge && <OpenFolderButtons showSsh={showSsh} />}
    >
      {folders?.length === 0 ? (
        <p className="text-muted">
          {desktopBridge
            ? "No folders yet. Open one to work in it in Code sessions."
            : "No folders yet. Folders come from the desktop app: open one there and it shows up here."}
        </p>
      ) : (
        <SettingsTable label={label} columns={columns}>
          {folders?.map((folder) => (
            <FolderRow key={folder.id} folder={folder} devices={devices} />
          ))}
        </SettingsTable>
      )}
    </SettingsSection>
  );
}

function OpenFolderButtons({ showSsh }: { showSsh: boolean }) {
  const { run } = useActionError({ toast: true });
  const [opening, setOpening] = useState(false);
  // Its `key` becomes the dialog's React key, so a new key mounts a fresh dialog without the state
  // of the former one.
  const ssh = useDialogState();

  const open = async () => {
    // The click alone doesn't start the loading state; `addTrustedFolder` does, by calling the
    // function it is given.
    await run(() => addTrustedFolder(() => setOpening(true)));
    setOpening(false);
  };

  return (
    <div className="flex gap-2">
      {showSsh && (
        <Button size="sm" onClick={ssh.show}>
          Add SSH folder…
        </Button>
      )}
      <Button size="sm" variant="primary" loading={opening} onClick={open}>
        Open folder…
      </Button>
      <AddSshFolderDialog key={ssh.key} open={ssh.open} onOpenChange={ssh.onOpenChange} />
    </div>
  );
}
