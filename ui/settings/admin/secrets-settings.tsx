/*
 * Renders the admin section that lists stored secrets and opens the dialog for adding one. The
 * list is read under a shared query key, which adding, rotating and deleting invalidate so that
 * the table reloads. Provider settings are read alongside it, only to turn raw paths of use into
 * names people recognise. While the list is still undefined, neither the empty message nor the
 * table shows.
 */
import { useQuery } from "@tanstack/react-query";
import { Plus } from "lucide-react";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SettingsTable } from "../settings-table.tsx";
import { AddSecretDialog } from "./secrets/add-secret-dialog.tsx";
import { SecretRow } from "./secrets/secret-row.tsx";
import { secretUseLabels } from "./secrets/secret-use-labels.ts";

const columns = [
  { label: "Secret" },
  { label: "Value" },
  { label: "Used by" },
  { label: "Created" },
  { label: "Last used" },
  { label: "Rotated" },
  { label: "Actions", hidden: true },
];

export function SecretsSettings() {
  const { label, description } = settingMeta("secrets.list");
  const { settings } = useSettings();
  // Mounting asks the server again even when the cache still counts as fresh; cached rows may show
  // first and are then replaced.
  const { data: secrets } = useQuery({
    queryKey: queryKeys.secrets,
    queryFn: () => rpcClient.call("secrets.list", {}),
    refetchOnMount: "always",
  });
  // The key becomes the dialog's React key, so a changed key mounts it anew with empty fields; the
  // rest carries its open state.
  const { key, show, ...adding } = useDialogState();
  return (
    <SettingsSection
      id="secrets.list"
      title={label}
      description={description}
      action={
        <Button size="sm" variant="primary" leadingIcon={Plus} onClick={show}>
          Add secret
        </Button>
      }
    >
      {secrets?.length === 0 && (
        <p className="text-muted">
          No secrets yet. Keys you enter for providers, web search and connectors are kept here.
        </p>
      )}
      {secrets && secrets.length > 0 && (
        <SettingsTable label={label} columns={columns}>
          {secrets.map((secret) => (
            <SecretRow
              key={secret.id}
              secret={secret}
              uses={secretUseLabels(secret.usedBy, settings?.providers ?? [])}
            />
          ))}
        </SettingsTable>
      )}
      <AddSecretDialog key={key} {...adding} taken={new Set(secrets?.map(({ id }) => id))} />
    </SettingsSection>
  );
}
