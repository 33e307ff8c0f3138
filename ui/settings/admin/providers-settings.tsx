/*
 * Brings together the servers and keys that were detected, the providers that are set up, and the
 * shares. All ways of adding or editing a provider lead to the one ProviderDialog at the end, told
 * apart by the request given to show. Each row is joined here from three queries: its config from
 * the settings, its status by provider id and a hint from the stored secrets.
 */
import type { DetectedProvider } from "@velmora/protocol/rpc/contract/providers";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { Plus } from "lucide-react";
import { useProvidersStatus } from "../../client/model-queries.ts";
import { useSecrets } from "../../client/secret-queries.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { storedKeyHint } from "../../client/stored-key-hint.ts";
import { Button } from "../../kit/button.tsx";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { DetectedProviders } from "./providers/detected-providers.tsx";
import { ProviderDialog } from "./providers/provider-dialog.tsx";
import { ProviderRow } from "./providers/provider-row.tsx";
import { SharesList } from "./providers/shares/shares-list.tsx";
import { useDialogRequest } from "./providers/use-dialog-request.ts";

/**
 * At most one of the two is set here: existing to edit a provider, detected to start from one that
 * was found. "Add provider" gives neither.
 */
interface ProviderRequest {
  existing?: ProviderConfig;
  detected?: DetectedProvider;
}

/** Where the models of text come from, for everybody. */
export function ProvidersSettings() {
  const { settings } = useSettings();
  // Loads separately from the settings, so rows may be drawn before it arrives and then have no
  // status.
  const { data: statuses } = useProvidersStatus();
  const { data: secrets } = useSecrets();
  // The key is taken out by name because React wants it passed directly, not within spread
  // properties. When it changes, the dialog is mounted anew and loses the state of its last use.
  const { key, request, show, ...dialog } = useDialogRequest<ProviderRequest>();
  return (
    <>
      <DetectedProviders onSetUp={(detected) => show({ detected })} />
      <SettingsSection title="Providers">
        {settings?.providers.map((config) => (
          <ProviderRow
            key={config.id}
            config={config}
            status={statuses?.find(({ providerId }) => providerId === config.id)}
            keyHint={storedKeyHint(config.apiKey, secrets)}
            onEdit={() => show({ existing: config })}
          />
        ))}
        <SettingRow id="providers.add">
          <Button leadingIcon={Plus} onClick={() => show()}>
            Add provider
          </Button>
        </SettingRow>
      </SettingsSection>
      <SharesList />
      <ProviderDialog key={key} {...dialog} {...request} />
    </>
  );
}
