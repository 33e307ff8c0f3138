/*
 * Lists the passkeys of the account, opens a dialog to add one and removes one after a
 * confirmation. Adding and removing refresh by different routes: the add dialog gets refetch as
 * onAdded, while removal is wrapped in change from the same useAccountList hook. PasskeysSection
 * owns the list and the add dialog, and each PasskeyRow owns its confirmation.
 */
import type { PasskeySummary } from "@velmora/protocol/accounts";
import { Trash2 } from "lucide-react";
import { useState } from "react";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { formatDate, formatRelativeTime } from "../../client/time-format.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable, SettingsTableCell, SettingsTableRow } from "../settings-table.tsx";
import { AddPasskeyDialog } from "./add-passkey-dialog.tsx";
import { useAccountList } from "./use-account-list.ts";

/**
 * Has to follow the order of the cells in PasskeyRow. The last column holds the remove button.
 */
const columns = [
  { label: "Name" },
  { label: "Added" },
  { label: "Last used" },
  { label: "Actions", hidden: true },
];

export function PasskeysSection() {
  const { label: title, description } = settingMeta("account.passkeys");
  // passkeys is undefined until loaded, which renders the table without rows; "No passkeys yet."
  // needs a loaded list of length 0, so it doesn't flash up during loading.
  const {
    data: passkeys,
    change,
    refetch,
  } = useAccountList(queryKeys.passkeys, () => rpcClient.call("account.passkeys", {}));
  // Its key goes to AddPasskeyDialog as the React key. When that key changes, React builds the
  // dialog anew, and what was entered in the old one is gone.
  const adding = useDialogState();
  return (
    <SettingsSection
      id="account.passkeys"
      title={title}
      description={description}
      action={
        <Button size="sm" onClick={adding.show}>
          Add passkey
        </Button>
      }
    >
      {passkeys?.length === 0 ? (
        <p className="text-muted">No passkeys yet.</p>
      ) : (
        <SettingsTable label={title} columns={columns}>
          {passkeys?.map((passkey) => (
            <PasskeyRow
              key={passkey.id}
              passkey={passkey}
              onRemove={() =>
                change(() => rpcClient.call("account.removePasskey", { id: passkey.id }))
              }
            />
          ))}
        </SettingsTable>
      )}
      <AddPasskeyDialog
        key={adding.key}
        open={adding.open}
        onOpenChange={adding.onOpenChange}
        onAdded={refetch}
      />
    </SettingsSection>
  );
}

interface PasskeyRowProps {
  passkey: PasskeySummary;
  /**
   * Comes from the section with the passkey's id already bound, so the row never deals with the
   * call itself. The promise passes to the ConfirmDialog.
   */
  onRemove: () => Promise<void>;
}

/**
 * createdAt is formatted as it is, but lastUsedAt may be empty for a passkey that hasn't been
 * used, and the cell then says "Never".
 */
function PasskeyRow({ passkey: { name, createdAt, lastUsedAt }, onRemove }: PasskeyRowProps) {
  // Whether this row's confirmation is open. The trash button only sets it; onRemove runs from the
  // dialog's confirm button.
  const [removing, setRemoving] = useState(false);
  return (
    <SettingsTableRow>
      <SettingsTableCell>{name}</SettingsTableCell>
      <SettingsTableCell className="text-secondary">{formatDate(createdAt)}</SettingsTableCell>
      <SettingsTableCell className="text-secondary">
        {lastUsedAt ? formatRelativeTime(lastUsedAt) : "Never"}
      </SettingsTableCell>
      <SettingsTableCell className="text-right">
        <IconButton icon={Trash2} label={`Remove ${name}`} onClick={() => setRemoving(true)} />
        <ConfirmDialog
          open={removing}
          onOpenChange={setRemoving}
          title={`Remove “${name}”?`}
          description="It no longer signs you in here. Delete it from your device or password manager too."
          confirmLabel="Remove"
          onConfirm={onRemove}
        />
      </SettingsTableCell>
    </SettingsTableRow>
  );
}
