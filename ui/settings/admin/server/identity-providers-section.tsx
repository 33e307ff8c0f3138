/*
 * Lists the server's identity providers and opens the dialogs for adding, editing and removing
 * them. One query brings both the providers and the redirect base, which is passed down to the
 * dialogs for building redirect URIs. Saving, inside the dialog, and removing, inside the row,
 * invalidate that query's key, so changes reach the table by way of the server.
 */
import { useQuery } from "@tanstack/react-query";
import type { OidcProviderSummary } from "@velmora/protocol/ws-auth";
import { Pencil, Plus, Trash2 } from "lucide-react";
import { queryClient } from "../../../client/query-client.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { Button } from "../../../kit/button.tsx";
import { ConfirmDialog } from "../../../kit/confirm-dialog.tsx";
import { IconButton } from "../../../kit/icon-button.tsx";
import { settingMeta } from "../../setting-meta.ts";
import { SettingsSection } from "../../settings-section.tsx";
import { SettingsTable, SettingsTableCell, SettingsTableRow } from "../../settings-table.tsx";
import { IdentityProviderDialog } from "./identity-provider-dialog.tsx";
import { OIDC_PROVIDERS_KEY } from "./oidc-providers-key.ts";

const columns = [
  { label: "Name" },
  { label: "New people" },
  { label: "Accounts" },
  { label: "Actions", hidden: true },
];

/**
 * Needs an entry for each value the dialog's select offers. "none" turns newcomers away, hence
 * "Existing accounts only".
 */
const NEW_PEOPLE_LABELS = {
  pending: "With approval",
  user: "Right away",
  none: "Existing accounts only",
};

/** Accounts elsewhere that sign people in here. Only a server that browsers reach has any. */
export function IdentityProvidersSection() {
  const { label, description } = settingMeta("server.oidc");
  // Data counts as stale at once and is read again on each mount, because the account numbers can
  // change outside this window.
  const { data } = useQuery({
    queryKey: OIDC_PROVIDERS_KEY,
    queryFn: () => rpcClient.call("oidc.list", {}),
    staleTime: 0,
    refetchOnMount: "always",
  });
  // Has to stay above the early return: React needs the same hooks in the same order on each
  // render.
  const { key, show, ...adding } = useDialogState();
  // Hides the whole section, title and button included, while loading and after a first load that
  // failed. A null answer would do the same.
  if (!data) return null;
  const { redirectBase, providers } = data;
  return (
    <SettingsSection
      id="server.oidc"
      title={label}
      description={description}
      action={
        <Button size="sm" leadingIcon={Plus} onClick={show}>
          Add provider
        </Button>
      }
    >
      {providers.length === 0 ? (
        <p className="text-muted">No identity providers yet.</p>
      ) : (
        <SettingsTable label={label} columns={columns} fits>
          {providers.map((provider) => (
            <IdentityProviderRow
              key={provider.id}
              provider={provider}
              redirectBase={redirectBase}
            />
          ))}
        </SettingsTable>
      )}
      <IdentityProviderDialog key={key} {...adding} redirectBase={redirectBase} />
    </SettingsSection>
  );
}

/**
 * The redirect base is the same for each row; the row only passes it on to its edit dialog.
 */
interface IdentityProviderRowProps {
  provider: OidcProviderSummary;
  redirectBase: string;
}

function IdentityProviderRow({ provider, redirectBase }: IdentityProviderRowProps) {
  const { id, name, issuer, newAccounts, people } = provider;
  // Editing and removing have separate states, so each dialog opens by itself. The edit dialog
  // needs the key to take its fields from the current provider again; the confirmation holds no
  // typed text and goes without.
  const { key, show, ...editing } = useDialogState();
  const removing = useDialogState();
  // A failed removal shows a toast and isn't thrown, so the list is read again in either case and
  // the row goes only once the server no longer lists it.
  const remove = async () => {
    await rpcClient.call("oidc.remove", { id }).catch(toastError);
    void queryClient.invalidateQueries({ queryKey: OIDC_PROVIDERS_KEY });
  };
  return (
    <SettingsTableRow>
      <SettingsTableCell title={issuer} className="max-w-48 truncate">
        {name}
      </SettingsTableCell>
      <SettingsTableCell>{NEW_PEOPLE_LABELS[newAccounts]}</SettingsTableCell>
      <SettingsTableCell className="tabular-nums">{people}</SettingsTableCell>
      <SettingsTableCell className="pl-0 text-right whitespace-nowrap">
        <IconButton icon={Pencil} label={`Edit ${name}`} onClick={show} />
        <IconButton icon={Trash2} label={`Remove ${name}`} onClick={removing.show} />
        <IdentityProviderDialog
          key={key}
          {...editing}
          redirectBase={redirectBase}
          provider={provider}
        />
        <ConfirmDialog
          open={removing.open}
          onOpenChange={removing.onOpenChange}
          title={`Remove ${name}?`}
          description="It no longer signs anyone in. Their accounts stay; those who have no password or passkey need a password from an admin."
          confirmLabel="Remove"
          onConfirm={remove}
        />
      </SettingsTableCell>
    </SettingsTableRow>
  );
}
